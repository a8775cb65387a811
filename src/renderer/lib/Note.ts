/** How an action fares or went, for the line beside what asked for it. */
export type Note = { text: string; isError?: boolean };
