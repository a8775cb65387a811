/** The old systems of the "win7" line draw too slowly for movement. */
export function isStaticSplash({ line, reducedMotion }: { line: string | null; reducedMotion: boolean }) {
  return line === "win7" || reducedMotion;
}
