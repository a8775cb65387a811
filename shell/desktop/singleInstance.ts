import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { createServer, type Server } from "node:net";
import { join } from "node:path";
import { text } from "node:stream/consumers";

type Options = {
  /** Applications with different folders run side by side. */
  userDataFolder: string;
  /** Only who knows it can report a second start. */
  secret: () => string;
  onSecondStart: (commandLine: string[]) => void;
};

export type HandOver = { address: string; message: { secret: string; commandLine: string[] } };

const HAND_OVER_LIMIT_MS = 5000;

/**
 * One running application per user-data folder. The lock is an address on which the holder listens: the system gives
 * it to one process only, and takes it back when that process ends in whatever way.
 */
export function createSingleInstanceLock({ userDataFolder, secret, onSecondStart }: Options) {
  const name = createHash("sha256").update(userDataFolder).digest("hex").slice(0, 32);
  const address = process.platform === "win32" ? `\\\\.\\pipe\\korvan-${name}` : `\0korvan-${name}`;
  let server: Server | null = null;
  let hasHandedOver = false;

  return {
    /** A refused process reports its command line to the holder, once. */
    request() {
      if (server) return true;
      const listener = createServer(async (socket) => {
        try {
          const message = JSON.parse(await text(socket)) as HandOver["message"];
          if (message.secret === secret()) onSecondStart(message.commandLine);
        } catch (error) {
          console.error("[desktop] unreadable report of a second start:", error);
        }
      });
      // That the address is taken shows in `listening` already.
      listener.on("error", () => {});
      listener.listen(address);
      if (listener.listening) {
        server = listener.unref();
        return true;
      }
      if (!hasHandedOver) handOver({ address, message: { secret: secret(), commandLine: process.argv } });
      hasHandedOver = true;
      return false;
    },
    release() {
      server?.close();
      server = null;
    },
  };
}

/** This process may end at any moment after the refusal, so the report is made before it. */
function handOver(report: HandOver) {
  const { status, stderr } = spawnSync(process.execPath, [join(import.meta.dirname, "handOver.ts")], {
    input: JSON.stringify(report),
    timeout: HAND_OVER_LIMIT_MS,
  });
  if (status !== 0)
    console.error("[desktop] the running application did not take the report:", String(stderr));
}
