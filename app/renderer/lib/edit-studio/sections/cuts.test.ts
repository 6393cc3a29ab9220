/*
 * Turns a request's words into options and those into a spec, then checks that the phrase of the
 * cuts page agrees with how the main process describes that same spec.
 */
import { expect, test } from "vitest";
import { optionsFromSpec, setField, specOfRequest } from "#main/jobs/edit-spec/index.ts";
import { describeOptions, resolveVideoOptions } from "#main/jobs/video-options/index.ts";
import { cuts } from "./cuts.ts";

const STUDIO = { studio: true };

function specOf(words: string) {
  const options = resolveVideoOptions(words, null, STUDIO);
  return specOfRequest({ words, options }, "finalcut");
}

test("pauses that the user asked to keep stay, and the rest is still cut", () => {
  const spec = specOf("edit this but keep the pauses");
  expect(describeOptions(optionsFromSpec(spec), {}, STUDIO)).toContain("the pauses kept");
  expect(cuts.phrase(spec, {})).toContain("fillers");
  expect(cuts.phrase(spec, {})).not.toContain("pauses");
});

test("with Tighten off, the page and the plan's card agree on what is cut", () => {
  // At clarity "off" the phrase is "nothing cut", without "fillers", so the card has to say
  // "uncut" for both sides to be false.
  const spec = setField(specOf("edit this"), "cut.clarity", "off");
  const isCut = !describeOptions(optionsFromSpec(spec), {}, STUDIO).includes("uncut");
  expect(cuts.phrase(spec, {}).includes("fillers")).toBe(isCut);
});
