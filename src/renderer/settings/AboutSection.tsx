/*
 * Shows the version, build date and platform of the application, read once through `about.get` by
 * way of `useLiveData`. Until there is data the section stands in its loading state, which also
 * carries the error and the way to try again. Facts that have no value are left out instead of
 * being shown empty.
 */
import { formatUpdateVersion } from "../../domain/utils/appVersions.ts";
import { Badge } from "../kit/controls/Badge.tsx";
import { Fact, Facts } from "../kit/Facts.tsx";
import { SettingsSection } from "../kit/SettingsSection.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { formatRuDateTime } from "../lib/format.ts";
import { PLATFORM_NAMES } from "../lib/platformNames.ts";

const ARCH_LABELS: Record<string, string> = { x64: "64-бит", ia32: "32-бит", arm64: "ARM64" };

/**
 * Kept outside the component, so that every render hands `useLiveData` the same function.
 */
const readAbout = () => callDomain("about.get", {});

export function AboutSection() {
  const { data: about, error, reload } = useLiveData(readAbout);
  if (!about) return <SettingsSection label="О программе" {...{ error, reload }} loading />;

  const builtAt = formatRuDateTime(about.builtAt);
  const platform = PLATFORM_NAMES[about.platform] ?? about.platform;
  // An unknown or missing architecture gives undefined, and then the platform stands alone; an
  // unknown platform is shown under its raw name instead. With "x64" the line ends in "· 64-бит".
  const arch = ARCH_LABELS[about.arch ?? ""];
  return (
    <SettingsSection label="О программе">
      <p>
        <b>Korvan Desktop</b>
      </p>
      <Facts>
        <Fact name="Версия:">
          <Badge>{formatUpdateVersion(about.version, about.build)}</Badge>
        </Fact>
        {builtAt && <Fact name="Собрана:">{builtAt}</Fact>}
        <Fact name="Платформа:">{arch ? `${platform} · ${arch}` : platform}</Fact>
        {about.shellVersion && <Fact name="Chromium:">{about.shellVersion}</Fact>}
      </Facts>
      <p className="note">
        Настольное приложение информационной системы на основе искусственного интеллекта Korvan.
      </p>
    </SettingsSection>
  );
}
