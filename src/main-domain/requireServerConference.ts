import { conferenceSync, conferences } from "./services.ts";

/**
 * A conference of the call's group with its id on the server, for what can only be done there. One that was just made
 * is still on its way, and is waited for.
 */
export async function requireServerConference(id: number) {
  const known = await conferences.getById(id);
  const conference = known?.server_id === null ? await sendConference(id) : known;
  if (!conference?.server_id) {
    throw new Error("Видеоконференция не синхронизирована — сначала обновите список");
  }
  return { ...conference, server_id: conference.server_id };
}

async function sendConference(id: number) {
  const failure = await conferenceSync.push().then(
    () => null,
    (error: unknown) => ({ error }),
  );
  const conference = await conferences.getById(id);
  // What has failed may have been about another one.
  if (failure && !conference?.server_id) throw failure.error;
  return conference;
}
