import { expect, test } from "vitest";
import { guideSplitEnabled, teachSplitEnabled } from "./lesson-split.ts";

test.each([
  { provider: "managed", packaged: true, value: "0", teach: true, guide: true },
  { provider: "managed", packaged: false, value: "0", teach: false, guide: true },
  { provider: "anthropic", packaged: false, value: "00", teach: true, guide: true },
  { provider: "openai", packaged: true, value: "1", teach: false, guide: false },
])("$provider, packaged $packaged, lesson switch $value", ({ value, teach, guide, ...rest }) => {
  const facts = { ...rest, env: { OTTERVALE_TEACH_SPLIT: value } };
  expect([teachSplitEnabled(facts), guideSplitEnabled(facts)]).toEqual([teach, guide]);
});
