import { comesLater } from "./comesLater.ts";

/** What the group's knowledge graph holds. */
export const GRAPH_COMMANDS = {
  "graph.search": comesLater(),
  "graph.tools": comesLater(),
  "graph.info": comesLater(),
};
