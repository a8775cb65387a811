import { ServerError } from "../../utils/serviceErrors.ts";
import type { Request } from "./groupRequests.ts";

/** One page of a list. `pages` may be missing; it follows from `total` then. */
export type ServicePage<Item> = { items: Item[]; total: number; page: number; limit: number; pages?: number };

export type PageQuery = { page?: number; limit?: number; search?: string };

/**
 * A list, or a page of one, that stored rows are compared with. What it lacks is deleted here, so anything else,
 * such as the page of a proxy, is a failure and no empty list.
 */
export async function requestList<List extends unknown[] | { items: unknown[] }>(
  request: Request,
  address: string,
) {
  const answer = await request<List | null>("GET", address);
  const items = Array.isArray(answer) ? answer : answer?.items;
  if (answer && Array.isArray(items)) return answer;
  throw new ServerError("Сервер прислал непонятный ответ — попробуйте ещё раз через минуту", { status: 200 });
}
