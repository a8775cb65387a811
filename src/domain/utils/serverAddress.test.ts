/*
 * Checks which addresses may be used as a server and which two count as the same one, with the
 * service's hosts taken from the settings.
 */
import { expect, test } from "vitest";
import { isSameServer, isValidSavrionBaseUrl } from "./serverAddress.ts";
import { ALLOWED_HOSTS, DEFAULT_BASE_URL, SITE_ADDRESS } from "./settings.ts";

const [serviceHost] = ALLOWED_HOSTS;

test.each([
  `https://${serviceHost}`,
  `https://${serviceHost}:8443/some/path@x`,
  "  HTTPS://LocalHost:3000  ",
  "https://127.0.0.1:9000",
  "https://10.0.2.2",
])("%s is a server of the service", (address) => {
  expect(isValidSavrionBaseUrl(address)).toBe(true);
});

// URL parsing reads a backslash as a slash, so the third address would lead to elsewhere.example.
// The fourth needs hosts compared whole, not by their beginning.
test.each([
  `http://${serviceHost}`,
  `https://user@${serviceHost}`,
  `https://elsewhere.example\\@${serviceHost}`,
  `https://${serviceHost}.elsewhere.example`,
  "https://127.0.0.2",
  "https://10.0.0.1",
  "https://192.168.1.1",
  "https://169.254.169.254",
  "https://metadata",
  "https://[::1]",
  "https://",
  "",
  null,
])("%s is not", (address) => {
  expect(isValidSavrionBaseUrl(address)).toBe(false);
});

// The port is part of the comparison; a trailing slash isn't.
test.each([
  [SITE_ADDRESS, `${DEFAULT_BASE_URL}/`, true],
  // Invitations are copied from there.
  ["https://www.korvan.example", DEFAULT_BASE_URL, true],
  ["https://LOCALHOST:3000/", " https://WWW.localhost:3000", true],
  ["https://127.0.0.1:3000", "https://127.0.0.1:3001", false],
  [SITE_ADDRESS, "https://127.0.0.1", false],
])("%s and %s are one server: %s", (address, other, isSame) => {
  expect(isSameServer(address, other)).toBe(isSame);
});
