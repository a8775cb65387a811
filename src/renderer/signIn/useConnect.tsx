import { useState } from "react";
import { ConfirmDialog } from "../kit/ConfirmDialog.tsx";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";
import { findDraftGroups } from "../lib/groupValues.ts";

type Login = { link?: string; shortName?: string; baseUrl?: string; email: string; password: string };
type Connected = Answer<"connectGroup">;
type Question = { text: string; answer: (isConfirmed: boolean) => void };

/**
 * Connects a group. When it has another user here, whose work can't be sent, `question` asks first; it stands beside the
 * form. Answers null when it is refused.
 */
export function useConnect() {
  const [asked, setAsked] = useState<Question | null>(null);

  async function isLossAccepted(text: string) {
    const { promise, resolve: answer } = Promise.withResolvers<boolean>();
    setAsked({ text, answer });
    return await promise.finally(() => setAsked(null));
  }

  /** With `register` somebody who has no login yet gets one on the way. */
  async function connect(
    login: Login,
    register = (draftsIn: string[]): Promise<Connected> => callDomain("connectGroup", { ...login, draftsIn }),
  ): Promise<Connected | null> {
    try {
      return await register(findDraftGroups());
    } catch (error) {
      if (!(error instanceof Error) || error.name !== "UnsentWorkError") throw error;
      if (!(await isLossAccepted(error.message))) return null;
      return await callDomain("connectGroup", { ...login, forgetsUnsent: true });
    }
  }

  const question = asked && (
    <ConfirmDialog
      title="Забыть данные прежнего пользователя?"
      text={asked.text}
      confirmLabel="Забыть"
      tone="accent"
      isFinal
      onConfirm={() => asked.answer(true)}
      onCancel={() => asked.answer(false)}
    />
  );
  return { connect, question };
}
