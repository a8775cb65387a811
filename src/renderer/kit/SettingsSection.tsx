import type { ReactNode } from "react";
import { ErrorLine } from "./controls/ErrorLine.tsx";
import "./SettingsSection.css";

type Props = {
  label: string;
  /** How the last action went. */
  notice?: string | null;
  error?: string | null;
  /** Nothing has arrived yet. */
  loading?: boolean;
  children?: ReactNode;
};

/** One subject of the settings. */
export function SettingsSection({ label, notice, error, loading = false, children }: Props) {
  return (
    <section className="settings-section" aria-label={label}>
      <header className="settings-head">
        <h3>{label}</h3>
        {notice && <SettingsNotice>{notice}</SettingsNotice>}
      </header>
      {error && <ErrorLine>{error}</ErrorLine>}
      {loading ? <p className="note">Загрузка…</p> : children}
    </section>
  );
}

export function SettingsNotice({ children }: { children: ReactNode }) {
  return (
    <p className="settings-notice" role="status">
      {children}
    </p>
  );
}
