/*
 * Builds small JPEGs from hex strings and checks the orientation that jpegExifOrientation reads
 * from them, or the null it returns when the EXIF data is late, cut or out of reach.
 */
import { expect, test } from "vitest";
import { jpegExifOrientation } from "./exifOrientation.ts";

const START = "ffd8";
const EXIF = "457869660000";
/**
 * The header puts the directory at offset 8; its single entry has tag 0x0112, type 3, count 1 and
 * value 6.
 */
const BIG_ENDIAN = "4d4d002a00000008" + "0001" + "011200030000000100060000";
const LITTLE_ENDIAN = "49492a0008000000" + "0100" + "120103000100000008000000";
const DIRECTORY_FAR_AWAY = "4d4d002afffffff0" + "0001" + "011200030000000100060000";

/**
 * The length counts its own two bytes but not the marker: the 5 bytes of "4a46494600" give "0007".
 */
const segment = (marker: string, data: string) =>
  marker + (data.length / 2 + 2).toString(16).padStart(4, "0") + data;

test.each([
  { jpeg: "big-endian", hex: START + segment("ffe1", EXIF + BIG_ENDIAN), orientation: 6 },
  {
    jpeg: "little-endian behind another segment",
    hex: START + segment("ffe0", "4a46494600") + segment("ffe1", EXIF + LITTLE_ENDIAN),
    orientation: 8,
  },
  {
    jpeg: "with EXIF only after the pixels begin",
    hex: START + segment("ffda", "00") + segment("ffe1", EXIF + BIG_ENDIAN),
    orientation: null,
  },
  {
    jpeg: "cut within its directory",
    hex: (START + segment("ffe1", EXIF + BIG_ENDIAN)).slice(0, -8),
    orientation: null,
  },
  {
    jpeg: "whose directory lies outside",
    hex: START + segment("ffe1", EXIF + DIRECTORY_FAR_AWAY),
    orientation: null,
  },
])("a JPEG $jpeg", ({ hex, orientation }) => {
  expect(jpegExifOrientation(Buffer.from(hex, "hex"))).toBe(orientation);
});
