/*
 * Draws one badge: a role's name comes first, then a non-empty fallback, and last the admin flag
 * decides.
 */
import { Badge } from "./controls/Badge.tsx";

type Props = { role?: { name?: string | null } | null; isAdmin?: boolean; fallback?: string };

export function RoleBadge({ role, isAdmin = false, fallback }: Props) {
  if (role?.name) return <Badge tone="accent">{role.name}</Badge>;
  return <Badge>{fallback || (isAdmin ? "админ" : "пользователь")}</Badge>;
}
