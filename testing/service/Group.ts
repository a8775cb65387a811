import type { ApiKey, Fact } from "./accounts.ts";
import type { LoginLink, Role, User } from "./users.ts";

/** Everything that the service knows of one group. Row ids count from 1 in every group. */
export type Group = {
  short_name: string;
  display_name: string;
  registration: "open" | "invite" | "closed";
  inviteCode: string;
  /** Session cookie to user id. Empty it, and every client has to sign in again. */
  sessions: Map<string, number>;
  passwords: Map<number, string>;
  users: User[];
  roles: Role[];
  apiKeys: ApiKey[];
  facts: Fact[];
  loginLinks: LoginLink[];
};

export function emptyGroup(short_name: string, display_name: string): Group {
  return {
    short_name,
    display_name,
    registration: "open",
    inviteCode: "",
    sessions: new Map(),
    passwords: new Map(),
    users: [],
    roles: [],
    apiKeys: [],
    facts: [],
    loginLinks: [],
  };
}
