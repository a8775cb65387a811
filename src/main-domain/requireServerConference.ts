import { conferences } from "./services.ts";

/** A conference of the call's group with its id on the server, for what can only be done there. */
export async function requireServerConference(id: number) {
  const conference = await conferences.getById(id);
  if (!conference?.server_id) {
    throw new Error("Видеоконференция не синхронизирована — сначала обновите список");
  }
  return { ...conference, server_id: conference.server_id };
}
