/*
 * Checks the path from a request to the words on the plan card. featureStatus decides one feature
 * against a catalog, resolveAsks finds tools named in free text, planFinish gathers what an edit
 * wants, and finishLine turns that plan and a catalog into sentences. The catalogs share one
 * Studio base and differ in edition, API or commands.
 */
import { expect, test } from "vitest";
import { RESOLVE_STUDIO, resolveApi } from "#dev/test-kit/video/resolve-studio.ts";
import { featureStatus, finishLine, planFinish, resolveAsks } from "./index.ts";
import { FEATURES, ORDER } from "./table.ts";

/**
 * Without commands, the Quick Export recipe can't be reached unless a row adds `quickExport`.
 */
const studio = { ...RESOLVE_STUDIO, commands: [] as object[] };
const free = { ...studio, edition: { value: "free", source: "product-name" } };
const unproven = { ...studio, edition: { value: "unknown", source: "none" } };
const quickExport = {
  commands: [{ id: "QuickExport", keys: "cmd+alt+e", verified: { how: "ax-menu" } }],
};

// With no API the grade reports the first call asked about. The owner's ruling stops the grade
// even with Quick Export seen, because its row has no recipe. `constructor` must be unknown:
// FEATURES is a Map, so inherited object keys aren't found.
test.each([
  ["grade", studio, { via: "scripting", by: "graph" }],
  ["grade", { ...studio, api: resolveApi(["TimelineItem.SetLUT"]) }, { by: "item" }],
  ["grade", { ...studio, api: null }, { why: "not-in-api", method: "Project.RefreshLUTList" }],
  ["render", studio, { via: "scripting" }],
  ["render", { ...free, ...quickExport }, { via: "recipe" }],
  ["render", free, { why: "free-edition" }],
  ["grade", { ...studio, ...quickExport, features: null }, { why: "owner-ruling" }],
  ["retouch", studio, { why: "not-scriptable" }],
  ["voice-isolation", { ...studio, editor: "premiere" }, { why: "not-installed" }],
  ["constructor", studio, { why: "unknown" }],
])("%s", (feature, catalog, answer) => {
  expect(featureStatus(catalog, feature)).toMatchObject(answer);
});

test("a feature that is never sent to Resolve is never allowed by its scripting", () => {
  const others = [...FEATURES.keys()].filter((feature) => !ORDER.includes(feature));
  // The two are `magic-mask` and `retouch`. Another feature left out of ORDER would lengthen this
  // list and fail the test.
  expect(others.map((feature) => featureStatus(studio, feature).ok)).toEqual([false, false]);
});

// In the second row the full stop after "music" keeps "No" from reaching Smart Reframe. The third
// has a curly apostrophe, which must be straightened before "don't" can cancel the hint.
test.each([
  ["Cut the pauses and stabilize it", ["stabilization"]],
  ["No music. Use Smart Reframe and a magic mask", ["smart-reframe", "magic-mask"]],
  ["Cut the pauses but don’t use Smart Reframe", []],
  ["without any stabilisation, please", []],
])("the tools named in %j", (words, features) => {
  expect(resolveAsks(words)).toEqual(features);
});

// A `style` reference asks for a grade by itself, with no `grade` option, and gives the grade its
// name.
test("captions alone keep a film look and a touch-up, but no grade or tools", () => {
  const options = { captionsOnly: true, grade: "warm", look: "teal", retouch: "natural" };
  const plan = planFinish({ options, words: "stabilize it" });
  expect(plan).toEqual({ features: ["look", "render", "retouch"], gradeName: null });
  expect(planFinish({ options: { reference: "style" } })).toMatchObject({
    features: ["grade", "render"],
    gradeName: "a video to match's colour",
  });
});

/**
 * Holds the grade, voice isolation, the render and the touch-up, in that order. The touch-up is
 * blocked in all three editions below.
 */
const plan = planFinish({ options: { grade: "warm", isolate: true, retouch: "natural" } });
const retouch = {
  kind: "resolve-retouch",
  ask: "the skin touch-up",
  why: "Face Refinement is added by hand",
};

test.each([
  [
    "Studio",
    studio,
    {
      line: "Then Resolve Studio does: the colour grade, voice isolation and the render.",
      blocked: [retouch],
      runs: ["grade", "voice-isolation"],
      studio: "yes",
      renderBy: "scripting",
    },
  ],
  [
    "an edition that Resolve hasn't named",
    unproven,
    {
      line: "If it's Resolve Studio, it then does: the colour grade, voice isolation and the render (else the LUT waits in the folder; you render).",
      blocked: [retouch],
      runs: [],
      studio: "unknown",
      renderBy: "maybe",
    },
  ],
  [
    "the free edition",
    { ...free, ...quickExport },
    {
      line: "Quick Export steps you approve render it.",
      blocked: [
        {
          kind: "resolve-grade",
          ask: "the colour grade",
          why: "only Resolve Studio does it; its LUT is in the edit's folder",
        },
        {
          kind: "resolve-voice-isolation",
          ask: "voice isolation",
          why: "only Resolve Studio does it",
        },
        retouch,
      ],
      runs: [],
      studio: "no",
      renderBy: "recipe",
    },
  ],
])("the plan card's words for %s", (_, catalog, words) => {
  expect(finishLine(plan, catalog)).toEqual(words);
});
