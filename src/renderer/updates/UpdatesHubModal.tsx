/*
 * Gathers everything about updates in one modal: the running version, the settings section, the
 * notes of this build and of a newer one, and a history that unfolds on demand. It only reads the
 * shared state; checking and downloading are left to the settings section inside it. Notes come
 * from the bundled table, and for a newer build the text sent with the offer can stand in.
 */
import { type ReactNode, useState } from "react";
import { formatUpdateVersion, toBuildNumber } from "../../domain/utils/appVersions.ts";
import { Badge } from "../kit/controls/Badge.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { PLATFORM_NAMES } from "../lib/platformNames.ts";
import { ChangeList } from "./ChangeList.tsx";
import { findReleaseNotes, formatReleaseDate } from "./findReleaseNotes.ts";
import { ReleaseNotes } from "./ReleaseNotes.ts";
import { UpdateNotesBlock } from "./UpdateNotesBlock.tsx";
import { UpdateSettingsSection } from "./UpdateSettingsSection.tsx";
import { useUpdates } from "./useUpdates.ts";
import "./UpdatesHubModal.css";

/** All about updates: what runs, what comes, and what every build has brought. */
export function UpdatesHubModal({ onClose }: { onClose: () => void }) {
  const updates = useUpdates();
  const [isHistoryOpen, setIsHistoryOpen] = useState(false);

  // Nothing is drawn, not even the frame, until the state has been loaded.
  if (!updates) return null;
  const { currentVersion, currentBuild, platform, lastCheckError } = updates;
  // After a failed check the stored offer is not announced here. The settings section reads the
  // state for itself and is not affected by this.
  const offer = lastCheckError ? null : updates.offer;
  // Only a strictly higher build counts: 121 over 120 does, 120 over 120 does not. A missing
  // number on either side counts as 0, so an offer without a usable build is never taken as newer.
  const newer = (toBuildNumber(offer?.build) ?? 0) > (currentBuild ?? 0) ? offer : null;
  const ownNotes = findReleaseNotes(currentBuild);
  // A platform without a name in the table is simply left out of the line.
  const platformName = PLATFORM_NAMES[platform];

  // The history is drawn only while open. Its badges go by build number: one marks the running
  // build, the other the newer one, if there is any.
  return (
    <ModalFrame
      title="Обновления"
      label="Обновления Korvan"
      layer="upper"
      grows
      width={620}
      onClose={onClose}
      actions={<Button onClick={onClose}>Закрыть</Button>}
    >
      <div className="updates-dialog">
        <p>
          Korvan Desktop · <Badge>{formatUpdateVersion(currentVersion, currentBuild)}</Badge>
          {platformName && ` · ${platformName}`}
        </p>
        <UpdateSettingsSection />
        <Build title={<h3>В этой сборке</h3>}>
          {ownNotes ? (
            <ChangeList items={ownNotes.items} />
          ) : (
            <p className="note">Описание этой сборки не сохранено.</p>
          )}
        </Build>
        {newer && (
          <Build
            title={<h3>Что будет в новой сборке — {formatUpdateVersion(newer.version, newer.build)}</h3>}
          >
            <NotesOf offer={newer} />
            <p className="note">Кнопка «Обновить» — вверху окна, в блоке «Обновления».</p>
          </Build>
        )}
        <div className="updates-history">
          <Button
            tone="ghost"
            icon="history"
            aria-expanded={isHistoryOpen}
            onClick={() => setIsHistoryOpen(!isHistoryOpen)}
          >
            {isHistoryOpen ? "Скрыть историю" : "История обновлений"}
          </Button>
        </div>
        {isHistoryOpen &&
          ReleaseNotes.map(({ build, date, items }) => (
            <Build
              key={build}
              title={
                <>
                  <h3>Сборка {build}</h3>
                  <span className="note tabular">· {formatReleaseDate(date)}</span>
                  {build === currentBuild && <Badge tone="success">Установлена</Badge>}
                  {build === toBuildNumber(newer?.build) && <Badge tone="accent">Доступна</Badge>}
                </>
              }
            >
              <ChangeList items={items} />
            </Build>
          ))}
      </div>
    </ModalFrame>
  );
}

/**
 * The title is a node and not a string, because history entries add a date and badges to the
 * heading.
 */
function Build({ title, children }: { title: ReactNode; children: ReactNode }) {
  return (
    <section className="build">
      <header>{title}</header>
      {children}
    </section>
  );
}

/** The table of this build seldom knows later ones, so they bring their notes along. */
function NotesOf({ offer }: { offer: { build: unknown; notes: string | null } }) {
  // The bundled table comes first, then the notes sent with the offer, then a placeholder.
  const own = findReleaseNotes(offer.build);
  if (own) return <ChangeList items={own.items} />;
  // Notes of nothing but spaces count as none; `UpdateNotesBlock` would draw nothing for them and
  // leave the section empty.
  if (offer.notes?.trim()) return <UpdateNotesBlock notes={offer.notes} />;
  return <p className="note">Список изменений появится после публикации сборки.</p>;
}
