/*
 * Shows what a legacy build lacks as a section of the settings, and nothing while `useLegacyBuild`
 * returns null.
 */
import { SettingsSection } from "../kit/SettingsSection.tsx";
import { useLegacyBuild } from "./useLegacyBuild.ts";
import "./CompatibilitySection.css";

export function CompatibilitySection() {
  const legacy = useLegacyBuild();
  return (
    legacy && (
      <SettingsSection label="Совместимость">
        <p className="compatibility-note">{legacy.note}</p>
      </SettingsSection>
    )
  );
}
