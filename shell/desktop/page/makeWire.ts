/**
 * The text form of messages between main process and pages: JSON in which 32-bit float arrays stay what they are.
 * Also runs in the page as text, so it uses nothing but what Node and pages share.
 */
export function makeWire() {
  // A text that begins like a mark carries a mark of its own.
  const markOfText = "\0text:";
  const markOfFloats = "\0float32:";

  function pack(value: unknown) {
    let hasMarks = false;
    const mark = (name: string, text: string) => {
      hasMarks = true;
      return name + text;
    };
    const text = JSON.stringify(value, (_key, member) => {
      if (typeof member === "string" && member[0] === "\0") return mark(markOfText, member);
      if (!(member instanceof Float32Array)) return member;
      return mark(
        markOfFloats,
        new Uint8Array(member.buffer, member.byteOffset, member.byteLength).toBase64(),
      );
    });
    return (hasMarks ? "m" : "j") + text;
  }

  // Only a text with marks pays for looking at every member.
  function unpack(text: string): unknown {
    const json = text.slice(1);
    if (text[0] === "j") return JSON.parse(json);
    return JSON.parse(json, (_key, member) => {
      if (typeof member !== "string" || member[0] !== "\0") return member;
      if (member.startsWith(markOfText)) return member.slice(markOfText.length);
      return new Float32Array(Uint8Array.fromBase64(member.slice(markOfFloats.length)).buffer);
    });
  }

  return { pack, unpack };
}
