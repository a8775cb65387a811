import { type EmbeddedFont, type PDF, type PDFForm, PdfNumber } from "@libpdf/core";
import { embedSearchableFont, writableText } from "./searchableFont.ts";

const READ_ONLY = 1;

/**
 * Many programs fill in a form and leave it to the reader to draw what stands in its fields. A copied page belongs to no
 * form any more, so that nothing would be drawn there.
 */
export async function drawFormValues(document: PDF) {
  const form = document.getForm();
  if (!form?.properties.needAppearances) return;
  const font = await embedSearchableFont(document);
  if (!font) return;
  try {
    drawFields(form, font);
  } catch {
    // The pages are worth having without the values of a damaged form.
  }
  document.fonts.finalize(true);
}

function drawFields(form: PDFForm, font: EmbeddedFont) {
  const textFields = form.getTextFields();
  for (const field of [...textFields, ...form.getDropdowns(), ...form.getListBoxes()]) {
    // Fields that nobody may change would be passed over.
    field.getDict().set("Ff", PdfNumber.of(field.flags & ~READ_ONLY));
    field.setFont(font);
  }
  for (const field of textFields) {
    // The font has no line feed, but a carriage return, which begins a new line as well.
    field.setValue(writableText(font, field.getValue().replace(/\r?\n/g, "\r")));
  }
  form.acroForm().updateAppearances({ forceRegenerate: true });
}
