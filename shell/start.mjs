// Plain JavaScript, because the cache saves even loading the translator of TypeScript, but only for what is loaded
// after this line. From the second start on nothing has to be compiled.
import { enableCompileCache } from "node:module";
import { homedir } from "node:os";
import { join } from "node:path";

// Companies add authorities of their own to the system's. The runtime reads those beside the start, where nobody has to
// wait for them, but only when it knows from the beginning that they count.
if (process.env.NODE_USE_SYSTEM_CA !== "1" && process.platform !== "win32") {
  process.env.NODE_USE_SYSTEM_CA = "1";
  process.execve(
    process.execPath,
    [process.execPath, ...process.execArgv, ...process.argv.slice(1)],
    process.env,
  );
}

// Every account of the computer can list the processes, and a link may invite whoever knows it.
process.title = "korvan";
// This signal would open a debugger to every account of the computer, and also the readers of foreign files can send it.
// The processes that are started from here get the same switches as this one.
process.on("SIGUSR1", () => {});
process.execArgv.push("--disable-sigusr1");
// Nothing may switch off the check of certificates, neither here nor in the processes that inherit these values.
delete process.env.NODE_TLS_REJECT_UNAUTHORIZED;
// The text recognition would otherwise leave an id of this computer on the disk, ready to send.
process.env.ORT_DISABLE_TELEMETRY = "1";
// Whoever reads the output may stop at any time, as `head` does; the application goes on without a reader.
for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});

const { LOCALAPPDATA, XDG_CACHE_HOME } = process.env;
enableCompileCache(join(LOCALAPPDATA || XDG_CACHE_HOME || join(homedir(), ".cache"), "korvan"));
await import("./launch.ts");
if (process.env.NODE_USE_SYSTEM_CA !== "1") {
  // Windows lets no process begin anew in its own place. To read the authorities holds this one up, but the browser is
  // starting meanwhile.
  const { getCACertificates, setDefaultCACertificates } = process.getBuiltinModule("node:tls");
  setDefaultCACertificates([...getCACertificates(), ...getCACertificates("system")]);
}
await import("./main.ts");
