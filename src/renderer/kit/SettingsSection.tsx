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
      <h3>{label}</h3>
      {notice && (
        <p className="settings-notice" role="status">
          {notice}
        </p>
      )}
      {error && <ErrorLine>{error}</ErrorLine>}
      {loading ? <p className="note">Загрузка…</p> : children}
    </section>
  );
}
