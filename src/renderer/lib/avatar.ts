/** White letters can be read on each of them. */
export const ConferenceAvatarColors = ["#4338ca", "#0e7490", "#9333ea", "#b45309", "#0f766e", "#be185d"];

/** A person's colour, the same on every screen and every computer. */
export function avatarColor(text: string | null | undefined) {
  const name = text ?? "";
  let hash = 0;
  for (let index = 0; index < name.length; index++) {
    hash = (Math.imul(hash, 31) + name.charCodeAt(index)) >>> 0;
  }
  return ConferenceAvatarColors[hash % ConferenceAvatarColors.length];
}

/** "АИ" for «Анна Иванова», "AP" for a.petrov@example.org. */
export function avatarInitials({ name, email }: { name?: string | null; email?: string | null }) {
  const words = (name || email || "").split(/[\s@._-]+/).filter(Boolean);
  const letters = words.slice(0, 2).map(([first = ""]) => first.toUpperCase());
  return letters.join("") || "?";
}
