/*
 * Checks the plan that brings a timeline into DaVinci Resolve, and how the render that may follow
 * is arranged. `plan` compiles the recipe from shared defaults, and each test overrides arguments
 * or context to reach one outcome: one card with scripted features, a second run for Quick Export,
 * an import without a render, or a refusal.
 */
import { expect, test } from "vitest";
import { RESOLVE_STUDIO } from "#dev/test-kit/video/resolve-studio.ts";
import { checkPlan } from "../gates/operator/operator-scope.ts";
import { compile, type FlowContext } from "./index.ts";

const FILE = "/Users/ada/Movies/Edits/Trip/Trip (Ottervale r1).fcpxml";
const NAME = "Trip (Ottervale r1)";
/**
 * `liveCommand` looks at `how` and not at the age of `at`, so these tests need no `now`.
 */
const seen = { how: "ax-menu", at: "2026-01-02" };
const importTimeline = {
  id: "ImportTimeline",
  menu: ["File", "Import", "Timeline…"],
  keys: "cmd+shift+i",
  verified: seen,
};
const quickExport = {
  id: "QuickExport",
  menu: ["File", "Quick Export…"],
  keys: "cmd+alt+e",
  verified: seen,
};
const studio = { ...RESOLVE_STUDIO, commands: [importTimeline, quickExport] };
const free = { ...studio, edition: { value: "free", source: "product-name" } };
const args = { file: FILE, timeline: NAME };
// eslint-disable-next-line unicorn/no-thenable -- a list, as the recipe names it
const asking = (features: readonly string[]) => ({ then: features });
/**
 * The default folder already holds the edit's own file. That is no name clash, because names are
 * compared with their extension: "Trip (Ottervale r1).fcpxml" is not "Trip (Ottervale r1)".
 */
const plan = (given: object = {}, ctx: FlowContext = {}) =>
  compile(
    "resolve.import-timeline",
    { ...args, ...given },
    {
      catalog: studio,
      caps: ["key"],
      existing: ["Trip (Ottervale r1).fcpxml"],
      ...ctx,
    },
  );

test("one card imports the timeline and names all that Resolve Studio does then", () => {
  // The second "look" is dropped as a duplicate, and "magic-mask" and "constructor" are not
  // features that scripting may run. "render" is skipped in this list and added at the end by
  // `render: "auto"`, so `finish` is look, grade, render.
  const asked = asking(["look", "magic-mask", "render", "grade", "look", "constructor"]);
  const made = plan({ ...asked, render: "auto" });
  expect(made).toMatchObject({
    ok: true,
    task: `Bring "${NAME}" into DaVinci Resolve as a new timeline, then Resolve Studio does: the film look, the colour grade and the render`,
    expect: { file: FILE, timeline: NAME, finish: ["look", "grade", "render"] },
    renderBy: "scripting",
  });
  expect(made).not.toHaveProperty("runs");
  // Steps without keys are shown by their verb, which fixes the whole order. The last two returns
  // open the file and then accept the import dialog.
  expect(made.ok && made.steps.map((step) => ("keys" in step ? step.keys : step.verb))).toEqual([
    "cmd+shift+i",
    "cmd+shift+g",
    "type",
    "return",
    "wait",
    "return",
    "return",
  ]);
  expect(checkPlan("resolve.import-timeline", made)).toEqual({ ok: true });
});

test("without scripting, the render is a second run on its own card", () => {
  const made = plan({ ...asking(["grade"]), render: "auto" }, { catalog: free });
  expect(made).toMatchObject({
    task: `Bring "${NAME}" into DaVinci Resolve as a new timeline`,
    renderBy: "quick-export",
    runs: [{ steps: { length: 7 } }, { optional: true, steps: { length: 7 } }],
  });
  // "grade" was asked for but cannot be scripted in this edition, so the card must not promise it.
  expect(made.ok && made.expect).not.toHaveProperty("finish");
  expect(checkPlan("resolve.import-timeline", made)).toEqual({ ok: true });
});

// A render that cannot be planned does not refuse the import; its reason goes into `renderWhy`.
// ".MP4" matches the expected ".mp4" because file names are compared without case.
test.each([
  ["its key was never seen", { ...free, commands: [importTimeline] }, [], "no-quick-export-key"],
  ["a movie of that name is there", free, [`${NAME}.MP4`], "movie-there"],
])("the import stands alone when %s", (_, catalog, existing, renderWhy) => {
  const made = plan({ render: "auto" }, { catalog, existing });
  expect(made).toMatchObject({ ok: true, renderBy: null, renderWhy });
  expect(made).not.toHaveProperty("runs");
});

// The checks run in a fixed order, and the first that fails gives the reason. A trailing space in
// a label still counts as the same name. With `isLater` the rule turns round: the timeline must
// then be on the screen. A `command` in the context is used ahead of the catalog's.
test.each([
  [{ file: "/Movies/../x/a.fcpxml" }, {}, "bad-file"],
  [{ file: "/Movies/a.edl" }, {}, "bad-file"],
  [{ file: "/Movies/Films.fcpbundle/a.fcpxml" }, {}, "inside-package"],
  [{ timeline: "a/b" }, {}, "bad-timeline"],
  [{}, { existing: [NAME] }, "name-taken"],
  [{}, { scene: { targets: [{ label: `${NAME} ` }] } }, "name-taken"],
  [{}, { scene: { targets: [{ label: "Other" }] }, isLater: true }, "timeline-not-open"],
  [{}, { catalog: { ...studio, commands: [] } }, "command-unverified"],
  [{}, { catalog: { ...studio, commands: [], lang: "other" } }, "language"],
  [{}, { command: { ...importTimeline, keys: null } }, "no-key"],
  [{}, { command: { ...importTimeline, keys: "cmd+f5" } }, "key-unpressable"],
])("nothing is offered for %j with %j", (given, ctx, why) => {
  expect(plan(given, ctx)).toMatchObject({ ok: false, why });
});
