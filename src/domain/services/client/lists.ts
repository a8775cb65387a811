import { ServerError } from "../../utils/serviceErrors.ts";
import type { Request } from "./groupRequests.ts";

/** One page of a list. `pages` may be missing; it follows from `total` then. */
export type ServicePage<Item> = { items: Item[]; total: number; page: number; limit: number; pages?: number };

export type PageQuery = { page?: number; limit?: number; search?: string };

/**
 * A list that stored rows are compared with. What it lacks is deleted here, so the page of a proxy or an empty
 * answer is a failure and no empty list.
 */
export async function requestList<List extends object>(request: Request, address: string) {
  const answer = await request<List | string | null>("GET", address);
  if (typeof answer === "object" && answer !== null) return answer;
  throw new ServerError("Сервер прислал не список — попробуйте ещё раз через минуту", { status: 200 });
}
