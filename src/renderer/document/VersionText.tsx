import { useCallback } from "react";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { VersionTextModal } from "./VersionTextModal.tsx";

type Props = { docId: number; version: number; onClose: () => void };

/** Reads the text that a document had in one version, and shows it. */
export function VersionText({ docId, version, onClose }: Props) {
  const read = useCallback(() => callDomain("docs.versionText", { id: docId, version }), [docId, version]);
  const { data, error } = useLiveData(read);
  return <VersionTextModal version={version} text={data?.text ?? null} error={error} onClose={onClose} />;
}
