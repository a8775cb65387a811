/*
 * Checks pluralRu around the teens, where the last digit alone misleads.
 */
import { expect, test } from "vitest";
import { pluralRu } from "./pluralRu.ts";

// 1014 ends in 4 but goes by its 14.
test.each([
  { word: "документ", counts: [1, 21, 101, 1001] },
  { word: "документа", counts: [2, 4, 22, 103] },
  { word: "документов", counts: [0, 5, 11, 12, 14, 20, 111, 112, 1014] },
])("$counts take «$word»", ({ word, counts }) => {
  for (const count of counts) {
    // The second argument names the count that failed.
    expect(pluralRu(count, "документ", "документа", "документов"), `${count}`).toBe(word);
  }
});
