/*
 * Checks that what the cuts page says is cut agrees with the description made from the same spec's
 * options.
 */
import { expect, test } from "vitest";
import { optionsFromSpec, setField, specOfRequest } from "#main/jobs/edit-spec/index.ts";
import { describeOptions, resolveVideoOptions } from "#main/jobs/video-options/index.ts";
import { cuts } from "./cuts.ts";

const STUDIO = { studio: true };

/**
 * Takes a request's words through the real option and spec code, so the tests run on a spec built
 * from plain words.
 */
function specOf(words: string) {
  const options = resolveVideoOptions(words, null, STUDIO);
  return specOfRequest({ words, options }, "finalcut");
}

test("the page doesn't say that pauses are cut which the user asked to keep", () => {
  const spec = specOf("edit this but keep the pauses");
  expect(describeOptions(optionsFromSpec(spec), {}, STUDIO)).toContain("uncut");
  expect(cuts.phrase(spec, {})).not.toContain("pauses");
});

// The expected value comes from the description, so this fixes agreement, not which answer is
// right.
test("with Tighten off, the page and the plan's card agree on what is cut", () => {
  const spec = setField(specOf("edit this"), "cut.clarity", "off");
  const isCut = !describeOptions(optionsFromSpec(spec), {}, STUDIO).includes("uncut");
  expect(cuts.phrase(spec, {}).includes("fillers")).toBe(isCut);
});
