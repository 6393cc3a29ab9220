import { expect, test } from "vitest";
import { readOptions } from "./options.ts";

test.each([
  { args: ["--platfrom=darwin"], fault: "'--platfrom'" },
  { args: ["--platform=mac"], fault: "win32, darwin" },
  { args: ["--scene=chart"], fault: "charts, letter" },
  { args: ["--permissions=none"], fault: "not-determined" },
  { args: ["--microphone=missing.wav"], fault: "missing.wav" },
])("reports $args instead of starting something else", ({ args, fault }) => {
  expect(() => readOptions(args)).toThrow(fault);
});
