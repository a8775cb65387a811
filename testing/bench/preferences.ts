/*
 * Times 1,000 loads of the preferences, one after another. The service gets a secure store with
 * fake encryption and a mirror whose shared database refuses to open.
 */
import { CredentialsMirrorRepository } from "../../src/domain/repositories/CredentialsMirrorRepository.ts";
import { CredentialsCrypto } from "../../src/domain/repositories/credentialsCrypto.ts";
import { createPreferencesService } from "../../src/domain/services/preferences/PreferencesService.ts";
import { SecureStore } from "../../src/platform/SecureStore.ts";
import { fakeEncryption } from "../fakeEncryption.ts";

type Report = (name: string, value: number, unit: string, goal?: number) => void;

export async function bench(report: Report) {
  const secureStore = new SecureStore({ dataFolder: undefined, encryption: () => fakeEncryption() });
  const mirror = new CredentialsMirrorRepository({
    openSharedDb: () => Promise.reject(new Error("Only reads are measured")),
    crypto: new CredentialsCrypto({ secret: "bench", getInstallId: async () => "test" }),
    compactSharedDb: async () => {},
  });
  const preferences = createPreferencesService({ secureStore, mirror });
  // The result of a first load is written before the timing, so that the store is not empty when
  // the timed loads begin.
  await secureStore.setItemAsync("qel_preferences_v1", JSON.stringify(await preferences.load()));

  const startedAt = performance.now();
  for (let read = 0; read < 1000; read++) await preferences.load();
  // This is the sum of all loads: 50 ms would mean 0.05 ms each.
  report("Read the preferences 1,000 times", performance.now() - startedAt, "ms");
}
