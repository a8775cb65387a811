type User = { user_id_on_server?: number | null; email?: string | null };

/**
 * The server's id tells who somebody is, whatever his e-mail is by now. That counts only where there is no id: earlier
 * versions have stored none. With neither nobody can tell, and the data stay with whoever comes.
 */
export function isSameUser(one: User, other: User) {
  const [id, otherId] = [one.user_id_on_server, other.user_id_on_server];
  if (id != null && otherId != null) return Number(id) === Number(otherId);
  const [email, otherEmail] = [emailOf(one), emailOf(other)];
  return !email || !otherEmail || email === otherEmail;
}

const emailOf = ({ email }: User) => email?.trim().toLowerCase();
