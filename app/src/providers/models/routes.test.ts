import { afterEach, expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { setRealPackaged } from "#main/shared/build-policy.ts";
import { registerModelsIpc } from "../ipc/models.ts";
import {
  anthropicAlwaysThinks,
  anthropicDisablesThinking,
  catalogue,
  classifyAsk,
  resolveModel,
  routeEffort,
  routeModel,
} from "./index.ts";

afterEach(() => setRealPackaged(null));

const look = { id: "talk.turn", input: { directive: "point" } };

test.each([
  { call: { feature: "agent-plan" }, model: "claude-opus-5-5" },
  { call: { feature: "captions" }, model: "claude-sonnet-5" },
  { call: { feature: "cleanup" }, model: "claude-haiku-5-5" },
  { call: { feature: "moxel", prompt: look }, model: "claude-sonnet-5-5" },
  { call: { feature: "moxel", prompt: { ...look, input: {} } }, model: "claude-sonnet-5" },
  {
    call: { feature: "moxel", prompt: look, intent: "teach-draw" },
    models: { moxelForceFable: true },
    model: "claude-opus-5-5",
  },
  { call: { feature: "ask", prompt: { id: "answer.ask" } }, model: "claude-opus-5-5" },
  { call: { feature: "ask", prompt: "thanks" }, model: "claude-opus-5" },
  { call: { feature: "ask" }, models: { askClassifier: false }, model: undefined },
  { call: { feature: "constructor" }, model: undefined },
])("$call runs on $model", ({ call, models = {}, model }) => {
  expect(routeModel({ models }, "anthropic", call)).toBe(model);
  expect(routeModel({ models }, "managed", call)).toBeUndefined();
});

test("a developer's substitute replaces the deep model, except in a packaged build", () => {
  vi.stubEnv("OTTERVALE_FABLE_SUB", "claude-fable-5");
  const plan = () => routeModel({ models: {} }, "claude-code", { feature: "moxel-plan" });
  expect(plan()).toBe("claude-fable-5");
  setRealPackaged(true);
  expect(plan()).toBe("claude-opus-5-5");
});

test.each([
  { feature: "notes", model: "claude-opus-5-5", effort: "medium" },
  { feature: "captions", model: "claude-sonnet-5", effort: undefined },
  { feature: "other", model: "claude-opus-4-7", effort: "low" },
])("$feature on $model defaults to $effort", ({ feature, model, effort }) => {
  expect(routeEffort("claude-code", feature, model)).toBe(effort);
});

test("a model's thinking is known under its dated id, and not mistaken for its successor's", () => {
  const thinking = ["claude-opus-5", "claude-opus-5-20260401", "claude-opus-5-5"].map((id) => [
    anthropicDisablesThinking(id),
    anthropicAlwaysThinks(id),
  ]);
  expect(thinking).toEqual([
    [true, false],
    [true, false],
    [false, true],
  ]);
});

test("maps a saved retired model to its successor, in that tier only", () => {
  const models = { anthropic: { smart: "claude-sonnet-4-5" } };
  expect(resolveModel({ models }, "anthropic", "smart")).toBe("claude-sonnet-5");
  expect(resolveModel({ models }, "anthropic", "fast")).toBe("claude-opus-4-7");
  expect(resolveModel({ models }, "elsewhere", "fast")).toBeNull();
});

test.each([
  { words: "Make this shorter", tier: "fast" },
  { words: "When did the second edition of this book come out", tier: "fast" },
  { words: `${"so ".repeat(40)}who is the author of this page?`, tier: "fast" },
  { words: `${"so ".repeat(80)}what is the better of these two plans?`, tier: "smart" },
  { words: "  ", tier: "smart" },
])("$tier: $words", ({ words, tier }) => {
  expect(classifyAsk(words)).toBe(tier);
});

test("only the main window may list the models", async () => {
  const channels = createTestChannels();
  registerModelsIpc({ ...channels, channels: channels.registry, catalogue });
  expect(await channels.ask("models:catalogue")).toMatchObject({
    managed: { choices: [{ id: "auto" }], defaults: { fast: "auto" } },
    openai: { choices: [{ id: "gpt-4.1-mini" }, { id: "gpt-4.1" }] },
    mock: { choices: [] },
  });
  expect(await channels.as("overlay").ask("models:catalogue")).toEqual({});
});
