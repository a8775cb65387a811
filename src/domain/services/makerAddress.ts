import { MAKER_ADDRESS } from "../utils/settings.ts";
import { validateUpdateHost } from "../utils/updateHostGuard.ts";
import type { PreferencesService } from "./preferences/PreferencesService.ts";

/** The server that voices and notifications come from. A setting may name another one, if that may send them. */
export async function makerAddress(preferences: Pick<PreferencesService, "getUpdateHostOverride">) {
  const override = await preferences.getUpdateHostOverride().catch(() => null);
  return validateUpdateHost(override) ?? MAKER_ADDRESS;
}
