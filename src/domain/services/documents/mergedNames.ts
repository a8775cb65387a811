/** Documents put together on different days often have one title, which the service would refuse. */
export function withDateSuffix(title: string) {
  if (/\d{2}\.\d{2}\.\d{4}\s*$/.test(title)) return title;
  const now = new Date();
  const [day, month] = [now.getDate(), now.getMonth() + 1].map((part) => String(part).padStart(2, "0"));
  return `${title} · ${day}.${month}.${now.getFullYear()}`;
}

/** The name under which a PDF with this title is sent. */
export function pdfNameOf(title: string) {
  return `${title
    .replace(/[\\/:*?"<>|]+/g, " ")
    .replace(/\s+/g, " ")
    .trim()}.pdf`;
}
