/*
 * Turns a request body into fields and at most one file. Without a multipart boundary the content
 * is parsed as JSON, or gives no fields when empty; otherwise the parts are cut out between
 * separators.
 */
import type { RootCall } from "./Route.ts";

/** The fields of a JSON or form body, and the file that came with them. */
export function readForm(content: Buffer, contentType: string): Pick<RootCall, "body" | "file"> {
  const boundary = contentType.match(/^multipart\/form-data; boundary=(.+)$/)?.[1];
  if (!boundary) return { body: content.length ? JSON.parse(content.toString()) : {}, file: null };

  const form: Pick<RootCall, "body" | "file"> = { body: {}, file: null };
  const separator = Buffer.from(`\r\n--${boundary}`);
  // The first boundary has no line break before it, so it is two bytes shorter than the separator.
  let start = separator.length - 2;
  for (;;) {
    const end = content.indexOf(separator, start);
    // After the closing boundary no separator follows, which ends the loop.
    if (end < 0) return form;
    const headEnd = content.indexOf("\r\n\r\n", start);
    const head = content.toString("utf8", start, headEnd);
    // A view into `content`, not a copy.
    const bytes = content.subarray(headEnd + 4, end);
    const field = head.match(/[; ]name="([^"]*)"/)?.[1] ?? "";
    const encodedName = head.match(/filename\*=UTF-8''([^\r;]*)/)?.[1];
    if (encodedName !== undefined) {
      const type = head.match(/Content-Type: (.*)/i)?.[1] ?? "";
      form.file = { filename: decodeURIComponent(encodedName), type, bytes };
    } else if (field in form.body) {
      // A field that is sent several times is a list.
      form.body[field] = [form.body[field], bytes.toString()].flat();
    } else {
      form.body[field] = bytes.toString();
    }
    start = end + separator.length;
  }
}
