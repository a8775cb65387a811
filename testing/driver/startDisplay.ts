import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";

export type VirtualDisplay = {
  readonly name: string;
  /** Plays the user with mouse and keyboard, in the words of xdotool; answers what that prints. */
  hand(...action: string[]): string;
  stop(): Promise<void>;
};

/** A screen that nobody sees, with a window manager, so that windows behave as on a desktop. */
export async function startDisplay({ width = 1600, height = 1000 } = {}): Promise<VirtualDisplay> {
  const server = spawn(
    "Xvfb",
    ["-displayfd", "3", "-screen", "0", `${width}x${height}x24`, "-nolisten", "tcp"],
    { stdio: ["ignore", "ignore", "ignore", "pipe"] },
  );
  const numberPipe = server.stdio[3];
  if (!numberPipe) throw new Error("Xvfb has no pipe for its number");
  const [number] = await Promise.race([
    once(numberPipe, "data"),
    once(server, "exit").then(() => Promise.reject(new Error("Xvfb has ended during its start"))),
  ]);
  const name = `:${String(number).trim()}`;
  const manager = spawn("openbox", [], { env: { ...process.env, DISPLAY: name }, stdio: "ignore" });
  const kill = () => {
    manager.kill();
    server.kill();
  };
  process.once("exit", kill);
  return {
    name,
    hand: (...action) =>
      execFileSync("xdotool", action, { encoding: "utf8", env: { ...process.env, DISPLAY: name } }).trim(),
    async stop() {
      const ended = once(server, "exit");
      kill();
      await ended;
      process.off("exit", kill);
    },
  };
}
