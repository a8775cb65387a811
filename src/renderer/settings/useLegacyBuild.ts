import { useUpdates } from "../updates/useUpdates.ts";

/** The update channels of the builds that run on old systems and lack a part of the functions. */
const LEGACY_CHANNELS = ["windows-win7-x64", "windows-win7-ia32", "windows-ia32"];

const OLD_WINDOWS = {
  note: "Эта версия приложения собрана для старых Windows (Windows 7 и 8.1). Часть функций в ней недоступна: голосовой ввод и озвучка, распознавание отсканированных документов. Обновления для неё приходят по отдельному каналу — приложение обновится само, когда выйдет новая версия для вашей системы.",
  notice:
    "Версия для старых Windows: голос и распознавание документов недоступны. Подробности — в Настройках.",
};

const BITS_32 = {
  note: "Эта версия приложения собрана для 32-битных систем. Часть функций в ней недоступна: голосовой ввод и озвучка, распознавание отсканированных документов. Обновления приходят по отдельному каналу для 32-битной версии.",
  notice: "32-битная версия: голос и распознавание документов недоступны. Подробности — в Настройках.",
};

/** What the running build lacks; null for a complete one, and while nobody can tell. */
export function useLegacyBuild() {
  const channel = useUpdates()?.channel;
  if (!isLegacyChannel(channel)) return null;
  return { channel, ...(channel.includes("win7") ? OLD_WINDOWS : BITS_32) };
}

function isLegacyChannel(channel: string | undefined): channel is string {
  return channel !== undefined && LEGACY_CHANNELS.includes(channel);
}
