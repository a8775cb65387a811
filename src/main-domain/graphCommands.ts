import { errorMessage } from "../domain/utils/errorMessage.ts";
import { orEmpty } from "./orEmpty.ts";
import { savrionClient } from "./services.ts";

/** What the group's knowledge graph holds. */
export const GRAPH_COMMANDS = {
  "graph.search": orEmpty(graphSearch),
  "graph.tools": graphTools,
  "graph.info": graphInfo,
};

/** A record of the server, whose fields depend on what it is about. */
export type GraphRecord = Record<string, unknown>;

export async function graphSearch({ query = "" }: { query?: string }) {
  const text = query.trim();
  if (!text) return [];
  return listIn(await savrionClient.graphSearch({ query: text, tool: "hybrid_search" }), "results");
}

export async function graphTools() {
  return listIn(await savrionClient.getGraphTools(), "tools");
}

/** Either part can be missing while the server has trouble with it. */
export async function graphInfo() {
  const [tools, stats] = await Promise.all([
    savrionClient.getGraphTools().catch(noteFailure("tools")),
    savrionClient.getGraphStats().catch(noteFailure("stats")),
  ]);
  return { tools: listIn(tools, "tools"), stats };
}

function noteFailure(part: string) {
  return (error: unknown) => {
    console.warn(`[main-domain] graph ${part} failed:`, errorMessage(error));
    return null;
  };
}

/** Servers answer a list, or an object with the list in it. */
function listIn(answer: unknown, name: string): GraphRecord[] {
  if (Array.isArray(answer)) return answer;
  const { [name]: named, items } = (answer ?? {}) as GraphRecord;
  const list = named ?? items;
  return Array.isArray(list) ? list : [];
}
