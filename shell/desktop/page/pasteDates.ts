import type { PageTools } from "../pageScripts.ts";

/**
 * Makes fields for dates take pasted text, "12.03.2026" and "12.03.2026, 10:30", which the browser leaves to the page.
 * Answers the check for such a field. Runs in the page as text.
 */
export function pasteDates({ afterPage }: Pick<PageTools, "afterPage">) {
  const isDateField = (field: HTMLInputElement) => ["date", "datetime-local"].includes(field.type);

  afterPage("paste", (event) => {
    const [field] = event.composedPath();
    if (!(field instanceof HTMLInputElement) || !isDateField(field) || field.readOnly) return;
    const [date, time = field.value.slice(11) || "00:00"] = (event.clipboardData?.getData("text") ?? "")
      .trim()
      .replace(/^(\d\d)\.(\d\d)\.(\d{4}),?/, "$3-$2-$1")
      .split(/\s+/);
    // Such a field empties itself when it is given what is no date.
    const trial = document.createElement("input");
    trial.type = field.type;
    trial.value = field.type === "date" ? `${date}` : `${date}T${time.padStart(5, "0")}`;
    if (!trial.value) return;
    field.value = trial.value;
    field.dispatchEvent(new Event("input", { bubbles: true }));
  });

  return isDateField;
}
