/*
 * Shows the counts of the knowledge graph and the tools for searching it, both from a single
 * request. The button in the header runs the same request again through useSubmit, and its busy
 * state decides whether the old result may still be seen. Stats then draws the counts, or says why
 * there are none.
 */
import { Block } from "../kit/Block.tsx";
import { IconButton } from "../kit/controls/IconButton.tsx";
import { Fact, Facts } from "../kit/Facts.tsx";
import { useSubmit } from "../kit/hooks/useSubmit.ts";
import { LoadedModal } from "../kit/LoadedModal.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";
import { textIn } from "../lib/serverRecord.ts";

/**
 * Stands outside the component so that it is the same function on every render, with no need for
 * useCallback.
 */
const readInfo = () => callDomain("graph.info");

/** How much the server knows of the group's documents, and how it can search them. */
export function GraphInfoModal({ onClose }: { onClose: () => void }) {
  const info = useLiveData(readInfo);
  const refresh = useSubmit(info.reload);
  // During a refresh both the old data and the old error are hidden. The button's busy mark is
  // derived from the same two fields, so it turns on together with this.
  const shown = refresh.isBusy ? { ...info, data: undefined, error: null } : info;
  return (
    <LoadedModal
      title="Граф знаний"
      width={560}
      answer={shown}
      onClose={onClose}
      tools={
        <IconButton
          icon="refreshCw"
          label="Обновить"
          title="Обновить статистику графа"
          busy={!shown.data && !shown.error}
          onClick={refresh.submit}
        />
      }
    >
      {({ stats, tools }) => (
        <>
          <Block title="Статистика графа">
            <Stats stats={stats} />
          </Block>
          <Block title={`Инструменты (${tools.length})`}>
            {tools.length === 0 && <p className="note">Инструменты не найдены</p>}
            <Facts>
              {tools.map((tool, index) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: tools may have no name, and none ever moves
                <Fact key={index} name={textIn(tool, "name", "tool") || "—"}>
                  {textIn(tool, "description")}
                </Fact>
              ))}
            </Facts>
          </Block>
        </>
      )}
    </LoadedModal>
  );
}

function Stats({ stats }: Pick<Answer<"graph.info">, "stats">) {
  if (!stats) return <p className="note">Нет данных</p>;
  if (stats.error) {
    return (
      <div>
        <p>Граф недоступен</p>
        <p className="note">{stats.error}</p>
      </div>
    );
  }
  // Zero is a real count and is shown as 0. The dash stands for a count that is null or undefined.
  return (
    <p className="tabular">
      Узлов: {stats.nodes ?? "—"}, Связей: {stats.edges ?? "—"}
    </p>
  );
}
