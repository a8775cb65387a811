/*
 * Checks both address guards table by table: the first turns a server's address into its origin or
 * null, the second resolves a file's reference on such an origin and gives null once the result
 * leaves it.
 */
import { expect, test } from "vitest";
import { resolveUpdateFileUrl, validateUpdateHost } from "./updateHostGuard.ts";

test.each([
  ["https://maker.example/static?beta=1", "https://maker.example"],
  ["http://LOCALHOST:8080/", "http://localhost:8080"],
  ["http://127.0.0.1", "http://127.0.0.1"],
  ["http://[::1]:9000", "http://[::1]:9000"],
  ["http://192.168.0.7", null],
  ["http://localhost.maker.example", null],
  ["http://127.0.0.1.maker.example", null],
  ["maker.example", null],
  ["localhost:8080", null],
  ["file:///etc/passwd", null],
  ["", null],
  [undefined, null],
])("the server %s counts as %s", (candidate, origin) => {
  expect(validateUpdateHost(candidate)).toBe(origin);
});

// Whole origins are compared, so another port or scheme is enough for null.
test.each([
  ["files/korvan.deb", "https://maker.example", "https://maker.example/files/korvan.deb"],
  ["/files/korvan.deb", "https://maker.example", "https://maker.example/files/korvan.deb"],
  ["https://maker.example/korvan.deb", "https://maker.example", "https://maker.example/korvan.deb"],
  ["https://maker.example.evil.example/korvan.deb", "https://maker.example", null],
  ["//evil.example/korvan.deb", "https://maker.example", null],
  ["https://maker.example:444/korvan.deb", "https://maker.example", null],
  ["http://maker.example/korvan.deb", "https://maker.example", null],
  ["  ", "https://maker.example", null],
  [null, "https://maker.example", null],
  ["korvan.deb", null, null],
])("the file %s of %s lies at %s", (file, host, address) => {
  expect(resolveUpdateFileUrl(file, host)).toBe(address);
});
