/** One page of a list. `pages` may be missing; it follows from `total` then. */
export type ServicePage<Item> = { items: Item[]; total: number; page: number; limit: number; pages?: number };

export type PageQuery = { page?: number; limit?: number; search?: string };
