import type { GroupCredentialsStore } from "../groups/GroupCredentialsStore.ts";

export type Damage = {
  /** "data" was found while it was saved, "backup" while it was restored. */
  place: "data" | "backup";
  /** Whether it concerns the database that all groups share. */
  shared: boolean;
  groups: string[];
};

type Needs = {
  groupCredentials: GroupCredentialsStore;
  /** Tells the main window to ask for the news. */
  announce: () => void;
};

/** What the user has to read about damaged databases, kept until a window takes it. */
export class DamageNews {
  readonly #groupCredentials: GroupCredentialsStore;
  readonly #announce: Needs["announce"];
  #news: Damage | null = null;

  constructor({ groupCredentials, announce }: Needs) {
    this.#groupCredentials = groupCredentials;
    this.#announce = announce;
  }

  /** Takes the short names of the groups; the news have the names that the user knows. */
  async report({ place, shared, groups }: Damage) {
    const connections = await this.#groupCredentials.list();
    const names = groups.flatMap((shortName) => {
      const connection = connections.find(({ short_name }) => short_name.toLowerCase() === shortName);
      if (connection) return connection.display_name || shortName;
      // A group that is no longer connected could not be mended by the user either.
      return place === "data" ? [] : shortName;
    });
    if (!shared && names.length === 0) return;
    this.#news = { place, shared, groups: names };
    if (place === "data") this.#announce();
  }

  /** Null when there is nothing new. */
  take() {
    const news = this.#news;
    this.#news = null;
    return news;
  }
}
