/**
 * The text of a file in the encoding that it is most likely written in: UTF-8, else windows-1251. A byte-order mark
 * stays at its beginning. `isHead` says that the bytes may end in the midst of a character.
 */
export function decodeText(bytes: Uint8Array, { isHead = false } = {}) {
  // The editor of Windows writes UTF-16 when asked for "Unicode"; its mark is never valid UTF-8.
  const encoding = bytes[0] === 0xff && bytes[1] === 0xfe ? "utf-16le" : "utf-8";
  try {
    const decoder = new TextDecoder(encoding, { fatal: true, ignoreBOM: true });
    return decoder.decode(bytes, { stream: isHead });
  } catch {
    return new TextDecoder("windows-1251").decode(bytes);
  }
}
