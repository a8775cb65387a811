import { win32 } from "node:path";

export type BundleFile = {
  /** Relative to the folder of the package, with "/" between its parts. */
  file: string;
  bytes: number;
  /** In lower-case hexadecimal; null when the server gives none. */
  sha256: string | null;
};

type BundleVoice = { id: string; label: string; file: BundleFile | null; preview: BundleFile | null };

/** What a package consists of. Whatever it lacks makes the step fail that needs it. */
export type VoiceBundleManifest = {
  model: BundleFile | null;
  config: BundleFile | null;
  tokens: BundleFile | null;
  espeakData: BundleFile | null;
  stressDict: BundleFile[];
  voices: BundleVoice[];
};

/** Reads a manifest as it was parsed. Fails when a file of it would land outside the folder of the package. */
export function readManifest(json: unknown): VoiceBundleManifest {
  const { model, config, tokens, espeakData, stressDict, voices } = fieldsOf(json);
  return {
    model: fileOf(model),
    config: fileOf(config),
    tokens: fileOf(tokens),
    espeakData: fileOf(espeakData),
    stressDict: Object.values(fieldsOf(stressDict))
      .map(fileOf)
      .filter((file) => file !== null),
    voices: (Array.isArray(voices) ? voices : []).map(voiceOf),
  };
}

/** Every file of a package, in the order in which they are downloaded. */
export function fileListFromManifest(manifest: VoiceBundleManifest) {
  const { model, config, tokens, espeakData, stressDict, voices } = manifest;
  const ofVoices = voices.flatMap(({ file, preview }) => [file, preview]);
  return [model, config, tokens, espeakData, ...stressDict, ...ofVoices].filter((file) => file !== null);
}

function voiceOf(json: unknown): BundleVoice {
  const voice = fieldsOf(json);
  const id = String(voice.id ?? "");
  const { preview: file, previewBytes: bytes, previewSha256: sha256 } = voice;
  return {
    id,
    label: String(voice.label ?? id),
    file: fileOf(voice),
    preview: fileOf({ file, bytes, sha256 }),
  };
}

function fileOf(json: unknown): BundleFile | null {
  const { file, bytes, sha256 } = fieldsOf(json);
  if (typeof file !== "string") return null;
  const leavesFolder = file.split(/[\\/]/).some((segment) => ["", ".", ".."].includes(segment));
  // Of Windows, because its rules include those of the other systems.
  if (leavesFolder || win32.isAbsolute(file)) throw new Error(`Недопустимое имя файла в пакете: ${file}`);
  return {
    file,
    bytes: typeof bytes === "number" ? bytes : 0,
    sha256: typeof sha256 === "string" ? sha256 : null,
  };
}

function fieldsOf(json: unknown): Record<string, unknown> {
  return typeof json === "object" && json !== null ? { ...json } : {};
}
