/*
 * Runs the graph commands against a test service and checks that they unwrap the server's lists,
 * send nothing for a blank query and outlive a failing part.
 */
import { expect, test } from "vitest";
import { startCommands } from "../../testing/startCommands.ts";

test("the graph tells what it can, in whichever form the server gives it", async () => {
  const { dispatch, service } = await startCommands();
  const asked = service.log.length;
  expect(await dispatch("graph.search", { query: "  " })).toEqual([]);
  expect(service.log).toHaveLength(asked);
  expect(await dispatch("graph.search", { query: "договор" })).toContainEqual(
    expect.objectContaining({ title: expect.any(String) }),
  );

  const tools = [{ name: "hybrid_search" }];
  // The tools answer holds for all three calls below, while the failure of the stats is used up by
  // the first graph.info.
  service.switches.push(
    { match: "/graph/tools", status: 200, body: JSON.stringify({ tools }) },
    { match: "/graph/stats", times: 1, status: 500 },
  );
  expect(await dispatch("graph.tools")).toEqual(tools);
  expect(await dispatch("graph.info")).toEqual({ tools, stats: null });
  expect(await dispatch("graph.info")).toMatchObject({ tools, stats: { nodes: expect.any(Number) } });
});
