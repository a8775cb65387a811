/**
 * The text form of messages between main process and pages: JSON in which 32-bit float arrays stay what they are.
 * Also runs in the page as text, so it uses nothing but what Node and pages share.
 */
export function makeWire() {
  const mark = "\0float32:";

  function pack(value: unknown) {
    let hasArrays = false;
    const text = JSON.stringify(value, (_key, member) => {
      if (!(member instanceof Float32Array)) return member;
      hasArrays = true;
      return mark + new Uint8Array(member.buffer, member.byteOffset, member.byteLength).toBase64();
    });
    return (hasArrays ? "a" : "j") + text;
  }

  // Only a text that holds arrays pays for looking at every member.
  function unpack(text: string): unknown {
    const json = text.slice(1);
    if (text[0] === "j") return JSON.parse(json);
    return JSON.parse(json, (_key, member) =>
      typeof member === "string" && member.startsWith(mark)
        ? new Float32Array(Uint8Array.fromBase64(member.slice(mark.length)).buffer)
        : member,
    );
  }

  return { pack, unpack };
}
