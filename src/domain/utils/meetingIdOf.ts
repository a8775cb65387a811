/** What ties together all who are in one meeting, from the address of its room; null when the address doesn't tell. */
export function meetingIdOf(roomUrl: string) {
  const query = URL.parse(roomUrl)?.searchParams;
  return query?.get("meetingID") || query?.get("meetingId") || null;
}
