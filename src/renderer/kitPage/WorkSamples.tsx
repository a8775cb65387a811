/*
 * Shows controls for work that is under way, waiting or failed, frozen at chosen moments. There is
 * no state and no timer here: each amount is a constant, and the handlers that are passed do
 * nothing, so the picture is the same on each render.
 */
import { Badge } from "../kit/controls/Badge.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { FileQueue, FileRow } from "../kit/controls/FileRow.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { LineNote } from "../kit/controls/LineNote.tsx";
import { Package } from "../kit/controls/Package.tsx";
import { PlayerBar } from "../kit/controls/PlayerBar.tsx";
import { ProgressBar } from "../kit/controls/ProgressBar.tsx";
import { SyncLine } from "../kit/controls/SyncLine.tsx";
import { VoiceChip } from "../kit/controls/VoiceChip.tsx";
import { WaveLine } from "../kit/controls/Wave.tsx";
import { Sample } from "./Sample.tsx";

/**
 * Because this changes nothing, the note about the export stays after its close button is pressed,
 * and the players keep the state they were given.
 */
const nothing = () => {};

/**
 * The shares and the texts beside them are written separately and have to be kept in step by hand:
 * 6 of 14 MB is about 0.43, and 139 of 330 MB about 0.42. A `progress` or `value` of null goes
 * with a text that names no amount. `VoiceChip` likewise appears both with a length and with null,
 * and `PlayerBar` once for each of four states, whose names serve as React keys and therefore must
 * not repeat.
 */
export function Work() {
  return (
    <Sample title="Работа идёт">
      <div className="kit-row">
        <Badge tone="warning" busy>
          Анализируем документ…
        </Badge>
        <Badge tone="info">ИИ изучает документ</Badge>
        <SyncLine running>Синхронизация с сервером…</SyncLine>
        <SyncLine>Нет связи с сервером — показаны сохранённые данные</SyncLine>
      </div>
      <FileQueue title="Отправка документов">
        <FileRow name="Счёт № 2240 от 30 декабря" state="Отправляется…" progress={null} />
        <FileRow name="Презентация для клиентов: новинки 2027" state="6 МБ из 14 МБ" progress={0.43}>
          <Button tone="ghost" small>
            Отменить
          </Button>
        </FileRow>
        <FileRow name="Схема проезда на склад в Шушарах" state="не отправлен: файл больше не читается" failed>
          <Button tone="ghost" small>
            Повторить
          </Button>
          <Button tone="ghost-danger" small>
            Удалить
          </Button>
        </FileRow>
      </FileQueue>
      <LineNote icon="download" closeLabel="Скрыть статус экспорта" onClose={nothing}>
        Готовим архив — 12 из 40…
      </LineNote>
      <ProgressBar label="Загрузка обновления" value={0.62} />
      <ProgressBar label="Проверяем вход" value={null} />
      <Package
        title="Живые голоса (Светлана, Мария, Марина)"
        note="Не установлен · ≈330 МБ"
        progress={0.42}
        status="Скачиваем: 42% · 139 МБ из 330 МБ (файл 3/7)"
      >
        <Button>Отменить</Button>
      </Package>
      <Package icon="arrowDown" title="Доступна 0.2.3 (сборка 134)" note="У вас 0.2.3 (сборка 133)">
        <Button tone="accent">Обновить</Button>
        <IconButton icon="x" label="Скрыть" />
      </Package>
      <WaveLine>Глава 2 из 3</WaveLine>
      <div className="kit-row">
        <VoiceChip seconds={72} />
        <VoiceChip seconds={null} />
        {(["idle", "preparing", "loading", "playing"] as const).map((state) => (
          <PlayerBar key={state} state={state} onPress={nothing} />
        ))}
      </div>
    </Sample>
  );
}
