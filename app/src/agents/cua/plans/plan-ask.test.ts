import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import type { StreamParams } from "#main/providers/types.ts";
import { agentPlanInput, createPlanAsk, setAgentInputSource } from "./plan-ask.ts";

const answering = (reply: string) => ({
  stream: vi.fn(async ({ onToken }: StreamParams) => {
    for (const token of reply) onToken?.(token);
    return reply;
  }),
});
const silent = { stream: vi.fn((_params: StreamParams) => new Promise<string>(() => {})) };

test("sends only labelled targets, with the bounds that are whole", () => {
  const targets = [
    "Save",
    { label: "", bounds: { x: 0, y: 0, w: 1, h: 1 } },
    { label: "Cancel", bounds: { x: 1, y: 2, w: 3, h: NaN }, value: "secret" },
    ...Array(2500).fill({ label: "Row", bounds: { x: -1, y: 2, w: 3, h: 4, scale: 2 } }),
  ];
  const input = agentPlanInput({ task: "save", observation: { targets } });
  expect(input).toMatchObject({ task: "save", profile: {}, skills: { active: [] } });
  const sent = Array.isArray(input?.["targets"]) ? input["targets"] : [];
  expect(sent).toHaveLength(2000);
  expect(sent.slice(0, 3)).toEqual([
    { label: "Save" },
    { label: "Cancel" },
    { label: "Row", bounds: { x: -1, y: 2, w: 3, h: 4 } },
  ]);
});

test("a plan goes without a profile when the account cannot be read", () => {
  setAgentInputSource(({ app = "" }) => ({ profile: { app }, skills: {} }));
  expect(agentPlanInput({ observation: { app: "Notes" } })?.["profile"]).toEqual({ app: "Notes" });
  setAgentInputSource(() => {
    throw new Error("locked");
  });
  expect(agentPlanInput({})?.["profile"]).toEqual({});
  setAgentInputSource(null);
});

test.each([
  {
    given: { effort: "xhigh", maxTokens: 0.5, runId: "" },
    sent: { effort: "medium", maxTokens: 4096 },
  },
  {
    given: { effort: "low", maxTokens: 10.9, runId: "r1" },
    sent: { effort: "low", maxTokens: 10, runId: "r1" },
  },
])("$given is sent as $sent", async ({ given, sent }) => {
  const provider = answering("[1]");
  expect(await createPlanAsk(provider, { feature: "agent-plan", ...given })({})).toBe("[1]");
  const { effort, maxTokens, runId } = provider.stream.mock.lastCall?.[0] ?? {};
  expect({ effort, maxTokens, ...(runId && { runId }) }).toEqual(sent);
});

test.each([
  { budgetMs: 500, is: 1000 },
  { budgetMs: 45_000, is: 30_000 },
  { budgetMs: "2000", is: 20_000 },
  { budgetMs: 1500.4, is: 1500 },
])("a budget of $budgetMs ends a silent call after $is ms", async ({ budgetMs, is }) => {
  const clock = createTestClock();
  const ask = createPlanAsk(silent, { feature: "agent-replan", budgetMs, clock });
  const failed = expect(ask({})).rejects.toMatchObject({ name: "AbortError" });
  await clock.advance(is - 1);
  expect(ask.last).toEqual({ timedOut: false, error: null });
  await clock.advance(1);
  await failed;
  expect(ask.last).toMatchObject({ timedOut: true, error: { message: "aborted" } });
});

test("the run's stop ends a call at once, and is no timeout", async () => {
  const clock = createTestClock();
  const run = new AbortController();
  const { signal } = run;
  const ask = createPlanAsk(silent, { feature: "agent-plan", signal, clock });
  const failed = expect(ask({})).rejects.toMatchObject({ name: "AbortError" });
  run.abort();
  await failed;
  expect(clock.waiting).toBe(0);
  const calls = silent.stream.mock.calls.length;
  await expect(ask({})).rejects.toMatchObject({ name: "AbortError" });
  expect(silent.stream).toHaveBeenCalledTimes(calls);
  expect(ask.last.timedOut).toBe(false);
});
