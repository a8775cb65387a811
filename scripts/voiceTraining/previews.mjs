// Records the short sample of each voice. node previews.mjs PACKAGES WORK
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { light, main, wav } from "./engines.mjs";

const [packages, work] = process.argv.slice(2),
  kokoro = join(packages, "kokoro-ru-v1.0"),
  irina = join(packages, "irina-v1.0");
const greeting = (name) => `Здравствуйте! Меня зовут ${name}. Я прочитаю вам ответ.`;
for (const folder of [kokoro, irina]) mkdirSync(join(folder, "previews"), { recursive: true });
const { speak } = await main(kokoro, join(work, "main"));
for (const [id, name] of Object.entries({ sveta: "Светлана", maria: "Мария", marina: "Марина" }))
  wav(join(kokoro, "previews", `${id}.wav`), await speak(greeting(name), id), 24000);
wav(join(irina, "previews/irina.wav"), light(irina, join(work, "light"))(greeting("Ирина")), 22050);
