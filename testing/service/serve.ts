// Runs the service on its own and tells where it is, in one line of JSON.
import { officeGroup } from "./officeGroup.ts";
import { addManyDocuments } from "./sampleContent.ts";
import { startProcessing } from "./startProcessing.ts";
import { startService } from "./startService.ts";

const [documents = 0] = process.argv.slice(2).map(Number);
const service = await startService();
const office = officeGroup();
service.groups.set(office.short_name, office);
const sales = service.groups.get("sales");
if (sales) addManyDocuments(sales, documents);
startProcessing(service);
const { origin, caFile, browserSwitch } = service;
console.log(JSON.stringify({ origin, caFile, browserSwitch }));

for (const signal of ["SIGINT", "SIGTERM"] as const) {
  process.once(signal, async () => {
    await service.stop();
    process.exit(0);
  });
}
