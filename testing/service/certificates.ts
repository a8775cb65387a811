import { generateKeyPairSync, hash, type KeyObject, randomBytes, sign } from "node:crypto";
import { MAKER_ADDRESS, PUSH_ADDRESS } from "../../src/domain/utils/settings.ts";

const DAY_MS = 24 * 60 * 60 * 1000;
/** A proxy may lead here in place of the real servers. */
const HOSTS = ["localhost", ...[MAKER_ADDRESS, PUSH_ADDRESS].map((address) => new URL(address).hostname)];

/**
 * A certificate authority of its own and a server certificate for this machine, made anew at every start:
 * no key lies in the repository, and clients trust the authority instead of switching their check off.
 */
export function createCertificates() {
  const authority = generateKeyPairSync("ec", { namedCurve: "P-256" });
  const server = generateKeyPairSync("ec", { namedCurve: "P-256" });
  // Clients look an authority up by its name, so those of two services must not share one.
  const issuer = name(`Korvan stand-in authority ${randomBytes(8).toString("hex")}`);

  const caPem = certificate({
    subject: issuer,
    issuer,
    publicKey: authority.publicKey,
    signingKey: authority.privateKey,
    extensions: [
      extension("551d13", sequence(boolean(true)), { critical: true }), // basic constraints: an authority
      extension("551d0f", bytes(0x03, hex("0106")), { critical: true }), // key usage: signs certificates
    ],
  });
  const certPem = certificate({
    subject: name("127.0.0.1"),
    issuer,
    publicKey: server.publicKey,
    signingKey: authority.privateKey,
    extensions: [
      // Subject alternative names: clients look at these only, never at the subject.
      extension(
        "551d11",
        sequence(bytes(0x87, hex("7f000001")), ...HOSTS.map((host) => bytes(0x82, Buffer.from(host)))),
      ),
      extension("551d25", sequence(oid("2b06010505070301"))), // extended key usage: server
    ],
  });
  // Browsers know no authorities but those of the system. This makes one trust the certificate by its key.
  const keyHash = hash("sha256", server.publicKey.export({ type: "spki", format: "der" }), "base64");
  const browserSwitch = `--ignore-certificate-errors-spki-list=${keyHash}`;
  return {
    browserSwitch,
    caPem,
    certPem,
    keyPem: server.privateKey.export({ type: "pkcs8", format: "pem" }),
  };
}

type CertificateParts = {
  subject: Buffer;
  issuer: Buffer;
  publicKey: KeyObject;
  signingKey: KeyObject;
  extensions: Buffer[];
};

function certificate({ subject, issuer, publicKey, signingKey, extensions }: CertificateParts) {
  const ecdsaWithSha256 = sequence(oid("2a8648ce3d040302"));
  const signedPart = sequence(
    bytes(0xa0, integer(hex("02"))), // version 3
    integer(Buffer.concat([hex("01"), randomBytes(15)])),
    ecdsaWithSha256,
    issuer,
    sequence(time(Date.now() - DAY_MS), time(Date.now() + 365 * DAY_MS)),
    subject,
    publicKey.export({ type: "spki", format: "der" }),
    bytes(0xa3, sequence(...extensions)),
  );
  const signature = sign("sha256", signedPart, signingKey);
  const der = sequence(signedPart, ecdsaWithSha256, bytes(0x03, hex("00"), signature));
  const lines = der.toString("base64").match(/.{1,64}/g) ?? [];
  return ["-----BEGIN CERTIFICATE-----", ...lines, "-----END CERTIFICATE-----", ""].join("\n");
}

function extension(id: string, value: Buffer, { critical = false } = {}) {
  return sequence(oid(id), ...(critical ? [boolean(true)] : []), bytes(0x04, value));
}

const hex = (text: string) => Buffer.from(text, "hex");
const sequence = (...parts: Buffer[]) => bytes(0x30, ...parts);
const integer = (value: Buffer) => bytes(0x02, value);
const boolean = (value: boolean) => bytes(0x01, hex(value ? "ff" : "00"));
const oid = (encoded: string) => bytes(0x06, hex(encoded));
const name = (text: string) => sequence(bytes(0x31, sequence(oid("550403"), bytes(0x0c, Buffer.from(text)))));
const time = (ms: number) =>
  bytes(
    0x17,
    Buffer.from(
      new Date(ms)
        .toISOString()
        .slice(2)
        .replace(/[-:T]|\.\d+/g, ""),
    ),
  );

/** One DER element: tag, length, content. */
function bytes(tag: number, ...parts: Buffer[]) {
  const content = Buffer.concat(parts);
  const { length } = content;
  const size =
    length < 0x80 ? [length] : length < 0x100 ? [0x81, length] : [0x82, length >> 8, length & 0xff];
  return Buffer.concat([Buffer.from([tag, ...size]), content]);
}
