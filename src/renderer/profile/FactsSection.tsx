/*
 * Lists what has been remembered about the user and deletes single entries after a question. A
 * row's button puts its fact into `doomedFact`, which opens the dialog; confirming runs `remove`,
 * which calls the server and reloads the list. Both outcomes close the dialog, and a failure
 * leaves its text above the table.
 */
import { useState } from "react";
import type { UserFact } from "../../domain/services/client/account.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { ConfirmDialog } from "../kit/ConfirmDialog.tsx";
import { Badge } from "../kit/controls/Badge.tsx";
import { Button } from "../kit/controls/Button.tsx";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { LoadState } from "../kit/LoadState.tsx";
import { useLiveData } from "../kit/useLiveData.ts";
import { callDomain } from "../lib/desktopBridge.ts";
import { formatRuDate } from "../lib/format.ts";
import { ProfileSection } from "./ProfileSection.tsx";

/**
 * Only the first page is asked for, while `total` is the number the server gives. With 30 items on
 * the page and a total of 45, the table has 30 rows and the line below says 45. A missing answer
 * becomes an empty list.
 */
async function readFacts() {
  const page = await callDomain("profile.myFacts", { page: 1 });
  return { items: page?.items ?? [], total: page?.total ?? 0 };
}

export function FactsSection() {
  const facts = useLiveData(readFacts);
  // The fact being asked about; null means that no dialog is open.
  const [doomedFact, setDoomedFact] = useState<UserFact | null>(null);
  // Blocks a second deletion from the dialog and disables the delete button of every row until the
  // current one is over.
  const [isDeleting, setIsDeleting] = useState(false);
  const [deletionError, setDeletionError] = useState<string | null>(null);

  async function remove({ uuid }: UserFact) {
    // The question stays open until the server answers, and its button can be pressed again.
    if (isDeleting) return;
    setIsDeleting(true);
    // An error of the previous attempt must not stand beside the new one.
    setDeletionError(null);
    try {
      await callDomain("profile.deleteFact", { uuid });
      // The dialog closes as soon as the server has deleted the fact, before the list is read
      // again; until the reload ends the row can still be seen, with its button disabled.
      setDoomedFact(null);
      await facts.reload();
    } catch (error) {
      setDeletionError(errorMessage(error));
      // The dialog goes away here as well, since the error is shown in the section and not in the
      // dialog. To try again the user starts from the row.
      setDoomedFact(null);
    }
    // Both paths get here because the error is caught above; otherwise the buttons would stay
    // disabled.
    setIsDeleting(false);
  }

  return (
    <ProfileSection title="Мои сведения" subtitle="Что ИИ запомнил о вас лично">
      {deletionError && <ErrorLine>{deletionError}</ErrorLine>}
      <LoadState {...facts} loading={<p className="note">Загрузка…</p>} inline>
        {({ items, total }) =>
          items.length === 0 ? (
            <p>Пока нет сохранённых сведений</p>
          ) : (
            <>
              <table className="profile-table">
                <thead>
                  <tr>
                    <th>Сведение</th>
                    <th>Тип</th>
                    <th>Обновлено</th>
                    <td />
                  </tr>
                </thead>
                <tbody>
                  {items.map((fact) => (
                    <tr key={fact.uuid}>
                      <td>{fact.text_repr || "—"}</td>
                      <td>
                        <Badge>{fact.kind}</Badge>
                      </td>
                      <td className="tabular">{formatRuDate(fact.updated_at) || "—"}</td>
                      <td>
                        <Button
                          tone="ghost-danger"
                          small
                          disabled={isDeleting}
                          onClick={() => setDoomedFact(fact)}
                        >
                          Удалить
                        </Button>
                      </td>
                    </tr>
                  ))}
                </tbody>
              </table>
              <p className="note tabular">Записей: {total}</p>
            </>
          )
        }
      </LoadState>
      {doomedFact && (
        <ConfirmDialog
          title="Удалить сведения?"
          text="Запись будет удалена из ваших личных сведений. Это действие нельзя отменить."
          onConfirm={() => remove(doomedFact)}
          onCancel={() => setDoomedFact(null)}
        />
      )}
    </ProfileSection>
  );
}
