/*
 * Derives the short texts that stand for a person: initials and the name of the role.
 */
import type { UserResponse } from "../../domain/services/client/users.ts";

/** Two letters of the name, else one of the e-mail. */
export function initialsOf({ name, email }: Pick<UserResponse, "name" | "email">) {
  // A name of spaces trims to "" and gives way to the e-mail.
  const words = (name?.trim() || email || "?").split(/\s+/).filter(Boolean);
  // Destructuring takes a whole code point, so a surrogate pair is not cut in half.
  const letters = words.slice(0, 2).map(([letter]) => letter);
  return letters.join("").toUpperCase() || "?";
}

export function roleLabel({ role, is_admin }: Pick<UserResponse, "role" | "is_admin">) {
  return role?.name || (is_admin ? "Администратор" : "Пользователь");
}
