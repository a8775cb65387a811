/*
 * Lays out a labelled section: a heading with an optional notice, then an error if there is one,
 * then the content or a loading note.
 */
import type { ReactNode } from "react";
import { ErrorLine } from "./controls/ErrorLine.tsx";
import { LoadFailure } from "./LoadFailure.tsx";
import "./SettingsSection.css";

type Props = {
  label: string;
  /** How the last action went. */
  notice?: string | null;
  error?: string | null;
  /** Tries again what the error is about. */
  reload?: () => Promise<void>;
  /** Nothing has arrived yet. */
  loading?: boolean;
  children?: ReactNode;
};

/** One subject of the settings. */
export function SettingsSection({ label, notice, error, reload, loading = false, children }: Props) {
  // An error suppresses the loading note: with both set, the children are drawn below the error.
  // Whether the error offers another try depends on the caller passing a reload.
  return (
    <section className="settings-section" aria-label={label}>
      <header className="settings-head">
        <h3>{label}</h3>
        {notice && <SettingsNotice>{notice}</SettingsNotice>}
      </header>
      {error &&
        (reload ? <LoadFailure error={error} reload={reload} inline /> : <ErrorLine>{error}</ErrorLine>)}
      {loading && !error ? <p className="note">Загрузка…</p> : children}
    </section>
  );
}

/**
 * The status role lets screen readers announce the text without moving the focus.
 */
export function SettingsNotice({ children }: { children: ReactNode }) {
  return (
    <p className="settings-notice" role="status">
      {children}
    </p>
  );
}
