/*
 * Answers what voices there are, which of them speaks, and whether a dialog is read aloud by
 * itself. There are two packages: "kokoro" with several voices and "irina" with a single one. A
 * voice is looked for first as asked, then as chosen in the preferences, and then among what is
 * installed. Downloads run on after their command has answered, and a new choice or a removed
 * package is announced as "voices-changed", so that listeners can ask again.
 */
import { readFile } from "node:fs/promises";
import { currentWindowGroup } from "../domain/services/groups/WindowGroupContext.ts";
import { makerAddress } from "../domain/services/makerAddress.ts";
import { VOICE_BUNDLES } from "../domain/services/voice/voiceBundles.ts";
import type { ResolvedVoiceEngine, VoiceEngineId } from "../domain/utils/voiceEngines.ts";
import { orEmpty } from "./orEmpty.ts";
import { preferences, voiceBundles, voiceDownloader } from "./services.ts";
import { emitVoiceEvent, isRoomOpen } from "./sinks.ts";

/** The voices on this computer. Speech itself belongs to the main process. */
export const VOICE_COMMANDS = {
  "voice.status": voiceStatus,
  "voice.resolveEngine": orEmpty(voiceResolveEngine),
  "voice.download": orEmpty(voiceDownload),
  "voice.cancelDownload": orEmpty(voiceCancelDownload),
  "voice.deleteBundle": orEmpty(voiceDeleteBundle),
  "voice.setVoice": orEmpty(voiceSetVoice),
  "voice.markSlowHint": voiceMarkSlowHint,
  "voice.isInMeeting": voiceIsInMeeting,
  "voice.readPreview": orEmpty(voiceReadPreview),
};

/** Whether the answers of a dialog are read aloud by themselves. */
export const DIALOG_VOICE_COMMANDS = {
  "voice.getAutoPlayDialog": orEmpty(voiceGetAutoPlayDialog),
  "voice.setAutoPlayDialog": orEmpty(voiceSetAutoPlayDialog),
};

type Bundle = { engineId: VoiceEngineId };
type DialogId = string | number;

const OK = { ok: true } as const;
const IRINA = { engineId: "irina", voiceId: "irina" } as const;
const kokoroWith = (voiceId: string) => ({ engineId: "kokoro", voiceId }) as const;
/** What the light package will bring. */
const LIGHT_VOICE = { id: "irina", label: "Ирина", sid: 0, preview: null };

/** Also brings an installed package up to date, which neither holds up nor spoils the answer. */
export async function voiceStatus() {
  // Deliberately not awaited. Without the `catch`, a failure would become an unhandled rejection.
  refreshKokoro().catch((error) => console.warn("[voice] refresh failed:", error));
  const bundles = { kokoro: await describeBundle("kokoro"), irina: await describeBundle("irina") };
  const prefs = {
    voice: await preferences.getTtsVoice(),
    slowHintShown: await preferences.getTtsSlowHintShown(),
  };
  const active = await resolveActiveEngine();
  // Last, since whoever asks hears only of what happens after the answer.
  const withDownload = <Info>(engineId: VoiceEngineId, info: Info) => ({
    ...info,
    downloading: voiceDownloader.status(engineId),
  });
  // Nothing is awaited from reading the download states to returning, so they are as fresh as the
  // answer can be.
  return {
    bundles: {
      kokoro: withDownload("kokoro", bundles.kokoro),
      irina: withDownload("irina", bundles.irina),
    },
    prefs,
    active,
  };
}

async function refreshKokoro() {
  // A package that is absent or already being fetched needs no mending.
  if (!voiceBundles.bundleReady("kokoro") || voiceDownloader.isDownloading("kokoro")) return;
  // A package without its dictionary still counts as ready, so this is asked separately and
  // answered with a download. Because of the `await`, two questions at once can both get here, and
  // `start` must bear being called twice for one package.
  if (await voiceBundles.stressDictMissing("kokoro")) await startDownload("kokoro");
  else await voiceDownloader.refresh("kokoro");
}

async function describeBundle(engineId: VoiceEngineId) {
  const { label, sizeNote } = VOICE_BUNDLES[engineId];
  const installed = voiceBundles.bundleReady(engineId);
  // The light package has one voice, known beforehand, and can show it before it is installed. The
  // voices of the other are learned from the package itself, so until then its list is empty.
  const known = engineId === "irina" ? [LIGHT_VOICE] : [];
  return {
    label,
    sizeNote,
    installed,
    sizeBytes: installed ? await voiceBundles.bundleSizeBytes(engineId) : 0,
    voices: installed ? await voiceBundles.bundleVoices(engineId) : known,
  };
}

/** Who speaks when no voice is asked for; null when nobody can. */
async function resolveActiveEngine() {
  const voiceId = await preferences.getTtsVoice();
  // Whoever chose "irina" never gets a heavy voice instead: without the light package the result
  // is null, even if "kokoro" is installed.
  if (voiceId !== "irina" && voiceBundles.bundleReady("kokoro")) {
    const ids = (await voiceBundles.bundleVoices("kokoro")).map(({ id }) => id);
    // A chosen voice that the package lacks gives way to the first one it has; "sveta" is the last
    // resort for an empty list.
    return kokoroWith(ids.includes(voiceId) ? voiceId : (ids[0] ?? "sveta"));
  }
  // Also reached with a heavy voice chosen but its package missing: "marina" then becomes "irina".
  return voiceBundles.bundleReady("irina") ? IRINA : null;
}

export async function voiceResolveEngine(request: {
  text?: string;
  voiceId?: string;
}): Promise<ResolvedVoiceEngine> {
  const { text = "", voiceId } = request;
  // An unknown or missing `voiceId` is no error, it just leads to the active voice: asked for
  // "anna" with "marina" chosen, this gives "marina".
  const engine = (await findEngineOf(voiceId)) ?? (await resolveActiveEngine());
  const paths = engine && (await voiceBundles.enginePaths(engine.engineId));
  // An engine whose paths cannot be given is reported in the same way as no engine at all.
  return paths ? { ...OK, ...engine, paths, text } : { ok: false, reason: "no_bundle" };
}

/** Null when no installed package has this voice. */
async function findEngineOf(voiceId: string | undefined) {
  if (voiceId === "irina" && voiceBundles.bundleReady("irina")) return IRINA;
  // The voices are asked for only when the package is ready; otherwise the answer is null and the
  // caller falls back.
  const isKnown = voiceBundles.bundleReady("kokoro") && (await isKokoroVoice(voiceId));
  return voiceId && isKnown ? kokoroWith(voiceId) : null;
}

async function isKokoroVoice(voiceId: string | undefined) {
  return (await voiceBundles.bundleVoices("kokoro")).some(({ id }) => id === voiceId);
}

/** Answers at once: how the download fares is told by its events. */
export async function voiceDownload({ engineId }: Bundle) {
  requireBundle(engineId);
  await startDownload(engineId);
  return OK;
}

async function startDownload(engineId: VoiceEngineId) {
  // The address is looked up first, so a failure there rejects the command. The download itself is
  // not awaited.
  voiceDownloader.start(engineId, await makerAddress(preferences));
}

export async function voiceCancelDownload({ engineId }: Bundle) {
  return { ok: voiceDownloader.cancel(engineId) };
}

export async function voiceDeleteBundle({ engineId }: Bundle) {
  requireBundle(engineId);
  // The removal must be over before the event goes out, or a listener that asks at once could
  // still find the package.
  await voiceDownloader.remove(engineId);
  emitVoiceEvent("voices-changed", {});
  return OK;
}

function requireBundle(engineId: string) {
  // `Object.hasOwn` and not `in`, which would also let inherited names such as "toString" pass.
  if (!Object.hasOwn(VOICE_BUNDLES, engineId)) throw new Error("Неизвестный голосовой пакет");
}

export async function voiceSetVoice({ voiceId }: { voiceId: string }) {
  // " marina " becomes "marina"; null and undefined become an empty string and are refused by the
  // next check.
  const voice = String(voiceId ?? "").trim();
  if (!voice) throw new Error("Не указан голос");
  // "irina" may be chosen before its package is installed; any other voice must be among those of
  // "kokoro". Nothing is stored when a check fails.
  if (voice !== "irina" && !(await isKokoroVoice(voice))) throw new Error("Неизвестный голос");
  await preferences.setTtsVoice(voice);
  emitVoiceEvent("voices-changed", {});
  return { ...OK, voice };
}

export async function voiceGetAutoPlayDialog({ dialogId }: { dialogId?: DialogId }) {
  return { enabled: await preferences.getAutoPlayTtsForDialog(keyOf(dialogId)) };
}

export async function voiceSetAutoPlayDialog(change: { dialogId?: DialogId; enabled: boolean }) {
  // Strictly true switches reading on; a value like 1 or "true" is stored as off.
  await preferences.setAutoPlayTtsForDialog(keyOf(change.dialogId), change.enabled === true);
  return OK;
}

/** The dialogs of every group bear the same small numbers. */
function keyOf(dialogId: DialogId | undefined) {
  // Dialog 1 of the sales group becomes "sales:1". The group is that of the current call, so
  // reading and setting must run in the same window group to meet the same key. A missing id, 0 or
  // an empty string gives null instead of a key.
  return dialogId ? `${currentWindowGroup()}:${dialogId}` : null;
}

export async function voiceMarkSlowHint() {
  // Goes one way: no command here sets it back.
  await preferences.setTtsSlowHintShown(true);
  return OK;
}

/** Everybody there would hear what is read aloud. */
export async function voiceIsInMeeting() {
  return isRoomOpen(null, null);
}

/** A short sample as a WAV file. */
export async function voiceReadPreview({ engineId, voiceId }: Bundle & { voiceId: string }) {
  const path = await voiceBundles.previewPath(engineId, voiceId);
  // The sample has to be on the disk already; asking for it starts no download.
  if (!path) throw new Error("Пример голоса не скачан");
  return { base64: await readFile(path, "base64") };
}
