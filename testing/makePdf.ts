type PdfText = { text: string; x?: number; y: number };

/** A PDF whose pages show these texts in 12 points; texts may hold Latin-1 characters only. */
export function makePdf(pages: PdfText[][], { title = "" } = {}) {
  const pageId = (index: number) => 5 + 2 * index;
  const objects = [
    "<</Type/Catalog/Pages 2 0 R>>",
    // Like office programs do, the pages leave their fonts to the chapter around them.
    `<</Type/Pages/Count ${pages.length}/Resources<</Font<</F 3 0 R>>>>/Kids[${pages.map((_, index) => `${pageId(index)} 0 R`).join(" ")}]>>`,
    "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>",
    `<</Title<feff${Buffer.from(title, "utf16le").swap16().toString("hex")}>>>`,
    ...pages.flatMap((texts, index) => {
      const content = texts
        .map(({ text, x = 50, y }) => `BT /F 12 Tf ${x} ${y} Td (${text}) Tj ET\n`)
        .join("");
      return [
        `<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents ${pageId(index) + 1} 0 R>>`,
        `<</Length ${content.length}>>stream\n${content}endstream`,
      ];
    }),
  ];

  let file = "%PDF-1.4\n";
  let references = "0000000000 65535 f \n";
  for (const [index, object] of objects.entries()) {
    references += `${String(file.length).padStart(10, "0")} 00000 n \n`;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
  }
  const size = objects.length + 1;
  const end = `trailer<</Root 1 0 R/Info 4 0 R/Size ${size}>>\nstartxref\n${file.length}\n%%EOF`;
  return Buffer.from(`${file}xref\n0 ${size}\n${references}${end}`, "latin1");
}
