type FormFile = {
  /** For readers that know nothing of `filename*`. */
  plainName?: string;
  name: string;
  type: string;
  content: Uint8Array | Blob;
};

const NAME_LENGTH = 255;

/**
 * A form with text fields and one file. It is put together by hand because the service reads the file's real name
 * from `filename*`, which the platform's own forms do not write.
 */
export function multipart(boundaryStart: string, fields: [name: string, value: string][], file: FormFile) {
  const boundary = boundaryStart + Date.now().toString(16) + Math.random().toString(16).slice(2);
  const texts = fields.map(
    ([name, value]) => `--${boundary}\r\nContent-Disposition: form-data; name="${name}"\r\n\r\n${value}\r\n`,
  );
  const plainName = file.plainName ? `; filename="${file.plainName}"` : "";
  const encodedName = encodeURIComponent(file.name.replaceAll("/", "_").toWellFormed());
  const head =
    `--${boundary}\r\n` +
    `Content-Disposition: form-data; name="file"${plainName}; filename*=UTF-8''${encodedName}\r\n` +
    `Content-Type: ${file.type}\r\n\r\n`;
  return {
    headers: { Accept: "application/json", "Content-Type": `multipart/form-data; boundary=${boundary}` },
    // A file on disk stays there until its turn to be sent comes.
    body: new Blob([
      ...texts,
      head,
      file.content as Uint8Array<ArrayBuffer> | Blob,
      `\r\n--${boundary}--\r\n`,
    ]),
  };
}

/** The longest name that the service takes, with its extension when that is a short one. */
export function cutFileName(name: string) {
  if (name.length <= NAME_LENGTH) return name;
  const dot = name.lastIndexOf(".");
  const extension = dot > 0 && name.length - dot < 20 ? name.slice(dot) : "";
  return `${cutText(name, NAME_LENGTH - extension.length - 1)}…${extension}`;
}

/** At most `length` units, without half a character at the end. */
export function cutText(text: string, length = NAME_LENGTH) {
  return text.slice(0, length).replace(/[\uD800-\uDBFF]$/, "");
}
