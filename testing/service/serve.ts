// Runs the service on its own and tells where it is, in one line of JSON.
import { startService } from "./startService.ts";

const service = await startService();
console.log(JSON.stringify({ origin: service.origin, caFile: service.caFile }));

for (const signal of ["SIGINT", "SIGTERM"] as const) {
  process.once(signal, async () => {
    await service.stop();
    process.exit(0);
  });
}
