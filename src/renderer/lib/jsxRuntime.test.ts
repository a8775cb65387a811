/*
 * Renders an element made by `createElement` to markup, to compare its title and its text.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { createElement } from "#jsx";

test("an element whose key follows its properties shows names as all others do", () => {
  // So many blank signs would push the ending out of sight; one blank must remain.
  const name = `Счёт 3.pdf${"\u2800".repeat(150)}.exe`;
  const element = createElement("li", { title: name, key: 7 }, name, "\u202e 5 КБ");
  expect(element.key).toBe("7");
  expect(renderToStaticMarkup(element)).toBe('<li title="Счёт 3.pdf .exe">Счёт 3.pdf .exe 5 КБ</li>');
});
