import type { GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";

export type Damage = {
  /** "data" were found damaged while they were saved, a "backup" while it was restored; "lost" are missing at a start. */
  place: "data" | "backup" | "lost";
  /** Whether it concerns the database that all groups share. */
  shared: boolean;
  groups: string[];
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

  constructor({ groupCredentials, announce }: Needs) {
    this.#groupCredentials = groupCredentials;
    this.#announce = announce;
  }

  /** Takes the short names of the groups; the news have the names that the user knows. */
  async report({ groups, ...damage }: Damage) {
    const { place, shared } = damage;
    const connections = await this.#groupCredentials.list();
    const names = groups.flatMap((shortName) => {
      const connection = connections.find(({ short_name }) => short_name.toLowerCase() === shortName);
      if (connection) return connection.display_name || shortName;
      // A group that is no longer connected could not be mended by the user either.
      return place === "backup" ? shortName : [];
    });
    if (!shared && names.length === 0) return;
    this.#news.push({ ...damage, groups: names });
    // After a restore the window starts afresh and asks by itself.
    if (place !== "backup") this.#announce();
  }

  take() {
    return this.#news.splice(0);
  }
}
