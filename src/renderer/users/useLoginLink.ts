import { useEffect, useEffectEvent, useRef, useState } from "react";
import type { LoginLinkKind, UserResponse } from "../../domain/services/client/users.ts";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { useCopied } from "../kit/hooks/useCopied.ts";
import { type Answer, callDomain } from "../lib/desktopBridge.ts";

/**
 * Makes links by which the user signs in without a password: the first at once, each copied as it comes. Whoever has
 * such a link is the user for the group, so a new one revokes those before it.
 */
export function useLoginLink(user: UserResponse) {
  const [link, setLink] = useState<Answer<"users.createLoginLink"> | null>(null);
  /** Of the links made here, those that still open the group. */
  const [validTokens, setValidTokens] = useState<string[]>([]);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const { isCopied, copy } = useCopied();
  const isWanted = useRef(true);

  async function run(action: () => Promise<void>) {
    setIsBusy(true);
    setError(null);
    try {
      await action();
    } catch (error) {
      setError(errorMessage(error));
    }
    setIsBusy(false);
  }

  async function revoke(token: string) {
    await callDomain("users.revokeLoginLink", { token });
    setValidTokens((tokens) => tokens.filter((other) => other !== token));
  }

  function make(kind: LoginLinkKind, expiresAt?: string) {
    return run(async () => {
      for (const token of validTokens) {
        // What could not be revoked stays among the valid ones, and the dialog says so.
        await revoke(token).catch(() => {});
      }
      const made = await callDomain("users.createLoginLink", { userId: user.id, kind, expiresAt });
      if (!made.url) throw new Error("Сервер не вернул ссылку");
      setLink(made);
      setValidTokens((tokens) => [...tokens, made.token]);
      // Once the dialog has gone, the clipboard holds something else by now.
      if (isWanted.current) copy(made.url);
    });
  }

  const makeFirst = useEffectEvent(() => make("one_time"));
  useEffect(() => {
    makeFirst();
    return () => {
      isWanted.current = false;
    };
  }, []);

  const replacedTokens = validTokens.filter((token) => token !== link?.token);
  return {
    link,
    isRevoked: link !== null && !validTokens.includes(link.token),
    /** How many earlier links could not be revoked. */
    replacedCount: replacedTokens.length,
    isBusy,
    error,
    isCopied,
    copy,
    make,
    revoke: () =>
      run(async () => {
        if (link) await revoke(link.token);
      }),
    revokeReplaced: () =>
      run(async () => {
        for (const token of replacedTokens) await revoke(token);
      }),
  };
}
