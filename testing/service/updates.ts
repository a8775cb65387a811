import { createHash } from "node:crypto";
import type { UpdateManifest } from "../../src/domain/utils/bridgeEvents.ts";
import type { startService } from "./startService.ts";

type Service = Awaited<ReturnType<typeof startService>>;
type Offer = { channel?: string; content?: string | Buffer } & Partial<UpdateManifest>;

/**
 * Lets the service offer a build, whose file holds `content`. A later offer takes the place of an earlier one, and
 * switches that come before it make its requests fail: `service.switches.unshift({ match: "/updates/", … })`.
 */
export function offerUpdate(
  service: Service,
  { channel = "linux", content = "an installer", ...others }: Offer = {},
) {
  const version = others.version ?? "0.2.4";
  const path = `/updates/${version}-${others.build_number ?? 134}`;
  const manifest = {
    version,
    build_number: 134,
    url: path,
    sha256: createHash("sha256").update(content).digest("hex"),
    size: Buffer.byteLength(content),
    ...others,
  };
  const body = JSON.stringify(manifest);
  service.switches.unshift(
    { match: `GET /api/korvan-desktop/manifest/${channel}`, status: 200, body },
    { match: `GET ${path}`, status: 200, body: content },
  );
  return manifest;
}
