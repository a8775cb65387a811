import { DEFAULT_GROUP } from "../../db/Database.ts";
import type { GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";

export type Damage = {
  /** "data" were found damaged while they were saved, a "backup" while it was restored; "lost" are missing at a start. */
  place: "data" | "backup" | "lost";
  /** Whether it concerns the database that all groups share. */
  shared: boolean;
  /** The names that the user knows. */
  groups: string[];
  /** What alone a restore has to put back: short names, with the default group's for the shared database. */
  databases: string[];
  /** Of the backup that has what is missing; ISO text. */
  savedAt?: string;
};

type Needs = {
  groupCredentials: GroupCredentialsStore;
  /** Tells the main window to ask for the news. */
  announce: () => void;
};

/** What the user has to read about damaged and missing databases, kept until a window takes it. */
export class DamageNews {
  readonly #groupCredentials: GroupCredentialsStore;
  readonly #announce: Needs["announce"];
  #news: Damage[] = [];
  #taken: Damage[] = [];

  constructor({ groupCredentials, announce }: Needs) {
    this.#groupCredentials = groupCredentials;
    this.#announce = announce;
  }

  /** Takes the short names of the groups. */
  async report({ groups, ...damage }: Omit<Damage, "databases">) {
    const { place, shared } = damage;
    const connections = await this.#groupCredentials.list();
    const names = new Map<string, string>();
    for (const shortName of groups) {
      const connection = connections.find(({ short_name }) => short_name.toLowerCase() === shortName);
      // A group that is no longer connected could not be mended by the user either.
      if (connection || place === "backup") names.set(shortName, connection?.display_name || shortName);
    }
    if (!shared && names.size === 0) return;
    const databases = [...(shared ? [DEFAULT_GROUP] : []), ...names.keys()];
    this.#news.push({ ...damage, groups: [...names.values()], databases });
    // After a restore the window starts afresh and asks by itself.
    if (place !== "backup") this.#announce();
  }

  take() {
    const news = this.#news.splice(0);
    this.#taken.push(...news);
    return news;
  }

  /** After a restore the windows start afresh, and have forgotten what else the user had still to read. */
  repeatExcept(restored: string[]) {
    const isOpen = ({ place, databases }: Damage) =>
      place !== "backup" && databases.some((shortName) => !restored.includes(shortName));
    this.#news.push(...this.#taken.splice(0).filter(isOpen));
  }
}
