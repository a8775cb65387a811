import { type ReactNode, useState } from "react";
import { formatUpdateVersion, toBuildNumber } from "../../domain/utils/appVersions.ts";
import type { UpdateState } from "../../main-domain/updateCommands.ts";
import { Badge } from "../kit/controls/Badge.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { PLATFORM_NAMES } from "../lib/platformNames.ts";
import { ChangeList } from "./ChangeList.tsx";
import { findReleaseNotes, formatReleaseDate } from "./findReleaseNotes.ts";
import { ReleaseNotes } from "./ReleaseNotes.ts";
import { UpdateNotesBlock } from "./UpdateNotesBlock.tsx";
import { UpdateSettingsSection } from "./UpdateSettingsSection.tsx";
import { useUpdateEvents } from "./useUpdateEvents.ts";
import "./UpdatesHubModal.css";

type Offer = { version: string | null; build: number | null; notes: string | null };

const readUpdateState = () => callDomain("updates.getState");

/** All about updates: what runs, what comes, and what every build has brought. */
export function UpdatesHubModal({ onClose }: { onClose: () => void }) {
  const { data: state } = useLiveData(readUpdateState);
  /** Undefined until a check has ended while the dialog is open. */
  const [heard, setHeard] = useState<Offer | null>();
  const [isHistoryOpen, setIsHistoryOpen] = useState(false);

  useUpdateEvents(({ kind, payload }) => {
    if (kind === "check-result") {
      const { status, version, buildNumber } = payload;
      setHeard(status === "available" ? { version, build: toBuildNumber(buildNumber), notes: null } : null);
    } else if (kind === "available") {
      setHeard(toOffer(payload.manifest));
    }
  });

  if (!state) return null;
  const { currentVersion, currentBuild, platform } = state;
  const offer = heard === undefined ? knownOffer(state) : heard;
  const newer = offer?.build && offer.build > (currentBuild ?? 0) ? offer : null;
  const ownNotes = findReleaseNotes(currentBuild);
  const platformName = PLATFORM_NAMES[platform];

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
                  {build === newer?.build && <Badge tone="accent">Доступна</Badge>}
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

function Build({ title, children }: { title: ReactNode; children: ReactNode }) {
  return (
    <section className="build">
      <header>{title}</header>
      {children}
    </section>
  );
}

/** The table of this build seldom knows later ones, so they bring their notes along. */
function NotesOf({ offer }: { offer: Offer }) {
  const own = findReleaseNotes(offer.build);
  if (own) return <ChangeList items={own.items} />;
  if (offer.notes?.trim()) return <UpdateNotesBlock notes={offer.notes} />;
  return <p className="note">Список изменений появится после публикации сборки.</p>;
}

function knownOffer({ decision, manifest }: UpdateState) {
  return decision?.status === "available" && manifest ? toOffer(manifest) : null;
}

function toOffer({ version, build_number, notes }: NonNullable<UpdateState["manifest"]>): Offer {
  return { version, build: toBuildNumber(build_number), notes: notes ?? null };
}
