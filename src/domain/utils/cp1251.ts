/** The characters that the bytes 128 to 255 stand for in windows-1251. */
export const CP1251_HIGH = new TextDecoder("windows-1251").decode(
  Uint8Array.from({ length: 128 }, (_, index) => 128 + index),
);
