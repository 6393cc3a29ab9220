import { expect, test } from "vitest";
import { nativeAsks, resolveVideoOptions } from "../index.ts";

test.each([
  [
    "use final cut's own captions and enhance audio",
    ["fcp.generate-captions", "fcp.enhance-audio"],
  ],
  ["don't use Final Cut's captions", []],
  ["use the magnetic mask, or an auto mask", ["fcp.magnetic-mask"]],
])("%j names Final Cut's own features", (said, recipes) => {
  expect(resolveVideoOptions(said).native).toEqual(recipes);
  expect(nativeAsks(said.toLowerCase())).toEqual(recipes);
});
