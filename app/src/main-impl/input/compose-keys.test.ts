import { expect, test } from "vitest";
import { createComposeKeys } from "./compose-keys.ts";

test.each([
  ["compose:start", true, [["compose:state", { active: true }]]],
  ["compose:cancel", false, [["compose:state", { active: false }]]],
  [String.raw`compose:char:a:\n\\`, false, [["compose:key", { key: "a:\n\\" }]]],
  ["compose:submit", false, [["compose:submit", {}]]],
  ["compose:submit", true, []], // the native field submits its own text
])("%s with native field: %s", (line, isNative, expected) => {
  const sent: unknown[] = [];
  createComposeKeys({
    send: (...push: unknown[]) => void sent.push(push),
    nativeField: () => isNative,
  })(line);
  expect(sent).toEqual(expected);
});
