import { expect, test } from "vitest";
import { apiSearches, cliSearches, createSearchLog, formatSearchEntry } from "./search-log.ts";

test("counts each of the coding tool's lookups once, however often it is reported", () => {
  const block = (name: string, input: object, id = "b1") => ({ type: "tool_use", id, name, input });
  const event = {
    type: "assistant",
    message: {
      content: [
        block("WebSearch", { query: "  otters\n in   Wales " }),
        block("WebSearch", { query: "otters" }),
        block("Bash", { command: "ls" }, "b2"),
        block("constructor", {}, "b3"),
      ],
    },
  };
  const seen = new Set<string>();
  expect(cliSearches(event, seen)).toEqual([{ tool: "WebSearch", query: "otters in Wales" }]);
  expect(cliSearches(event, seen)).toEqual([]);
  expect(cliSearches({ ...event, type: "user" })).toEqual([]);
  const fetched = {
    type: "server_tool_use",
    name: "web_fetch",
    input: { url: "https://a.example" },
  };
  expect(apiSearches({ content: [fetched] })).toEqual([
    { tool: "web_fetch", url: "https://a.example" },
  ]);
});

test("keeps the latest answers and formats each as one line", () => {
  const log = createSearchLog({ max: 0 });
  for (let turn = 1; turn <= 51; turn += 1) log.record({ turnId: String(turn) });
  expect(log.size).toBe(50);
  expect(log.recent()[0]?.turnId).toBe("2");

  const searches = [
    { tool: "web_search", query: 'the "best" otter' },
    { tool: "web_fetch", url: "https://a.example" },
    { tool: "" },
  ];
  const entry = log.record({ feature: "ask", searches, outcome: "failed" });
  expect(formatSearchEntry(entry)).toBe(
    'feature=ask n=2 outcome=failed queries="the \\"best\\" otter" | https://a.example',
  );
  expect(formatSearchEntry(log.record({ feature: "ask" }))).toBe("feature=ask n=0");
});
