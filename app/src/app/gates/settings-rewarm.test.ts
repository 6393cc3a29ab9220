import { expect, test } from "vitest";
import { settingsRewarm } from "./settings-rewarm.ts";

const before = {
  provider: "managed",
  models: { openai: { fast: "a", smart: "b" } },
  webSearch: false,
  plainCode: false,
};

test.each([
  { said: "another provider", after: { provider: "mock", webSearch: true }, verdict: "respawn" },
  { said: "only another prompt", after: { plainCode: true }, verdict: "warm" },
  {
    said: "the same models in another order",
    after: { models: { openai: { smart: "b", fast: "a" } } },
    verdict: null,
  },
  { said: "a switch of another feature", after: { talk: { enabled: false } }, verdict: null },
])("$said: $verdict", ({ after, verdict }) => {
  expect(settingsRewarm(before, { ...before, ...after }, Object.keys(after))).toBe(verdict);
});
