/*
 * Checks how a request for one of Final Cut's own features is judged, routed and turned into a
 * plan. Many cases start from `catalogOf`, a catalog where the features are available, and change
 * one thing so that one refusal shows. The fixed `NOW` is handed to the code that judges how old a
 * menu reading is, so the answers don't depend on the day the tests run. Later cases follow the
 * same recipes into the Operator: the steps it would press, the selection it needs, and whether
 * the right project is open.
 */
import { expect, test } from "vitest";
import { partOf } from "#dev/test-kit/video/editing-lane.ts";
import { allowed, checkPlan } from "../gates/operator/operator-scope.ts";
import { judgeNeed } from "../operator/judge.ts";
import {
  blockedNative,
  checkSelection,
  commandRoute,
  forOperator,
  nativeOf,
  offered,
  planAsks,
  RECIPES,
  studioSoundRoute,
} from "./index.ts";

const NOW = Date.UTC(2026, 0, 5);
const EXT = { ok: true, caps: ["keys-ext"] };

/**
 * A command as the live menus showed it three days before `NOW`, which still counts as recent. The
 * reading of 2025-11-01 used further down is 65 days old and is refused.
 */
const seen = (id: string, title: string, keys: string | null = null) => ({
  id,
  keys,
  menu: ["Modify", title],
  enabled: true,
  verified: { how: "ax-menu", at: "2026-01-02" },
});

/**
 * `change` is spread last, so it overrides a feature or the ruling. `commands` are added to the
 * three that are there; a recipe whose command is in neither place counts as missing from the
 * menus.
 */
function catalogOf(change: object = {}, commands: readonly object[] = []) {
  const available = [...RECIPES.values()].map(({ catalogKey }) => [
    catalogKey,
    { available: true },
  ]);
  // Captions need more than `available: true`: without a listed language they would be refused as
  // `language-unsupported`. This entry therefore replaces the plain one made from the table.
  const captions = {
    available: true,
    requires: ["apple-silicon", "final-cut-11.0"],
    langs: ["en-US"],
  };
  return {
    arch: "arm64",
    app: { version: "11.1" },
    commands: [
      seen("SelectAll", "Select All", "cmd+a"),
      seen("CreateCaptions", "Generate Captions…"),
      seen("AddObjectMaskEffect", "Add Magnetic Mask", "cmd+ctrl+m"),
      ...commands,
    ],
    features: {
      ...Object.fromEntries(available),
      generate_captions: captions,
      voice_isolation: { available: true, fcpxml: "1.11" },
      owner_ruling: "yes",
      ...change,
    },
  };
}

test("the plan card names each feature that was asked for and won't run, with why", () => {
  // Gives the first refusal's words, or "planned" when nothing was refused. An `undefined` recipe
  // falls back to captions, which lets a case pass only `more`.
  const ask = (catalog: unknown, recipe = "fcp.generate-captions", more = {}) =>
    planAsks([{ recipe, ...more }], catalog, { now: NOW }).notDone[0]?.why ?? "planned";
  expect(ask(catalogOf())).toBe("planned");
  expect(ask(null)).toBe("Final Cut's features couldn't be read on this Mac");
  const onWindows = planAsks([{ recipe: "fcp.auto-mask" }], null, { now: NOW, isWindows: true });
  expect(onWindows.notDone[0]?.why).toBe("it needs Final Cut Pro, on a Mac");
  expect(ask(catalogOf({ owner_ruling: "pending" }))).toBe(
    "Final Cut's own features are switched off",
  );
  expect(ask({ ...catalogOf(), arch: "x64" })).toBe("it needs a Mac with Apple silicon");
  expect(ask({ ...catalogOf(), app: { version: "10.8" } })).toBe("it needs a newer Final Cut Pro");
  expect(ask(catalogOf(), undefined, { lang: "de-DE" })).toBe("it doesn't caption that language");
  // The catalog says that the feature is available, but `ToggleMatchColor` isn't among its
  // commands. Other commands were seen lately, so the absence counts.
  expect(ask(catalogOf(), "fcp.match-color")).toBe("it isn't in Final Cut's menus on this Mac");
  // `EnhanceAudio` isn't in the menus here either. The missing Voice Isolation is what gets told,
  // because `offerable` is asked before the menus are.
  expect(ask(catalogOf({ voice_isolation: {} }), "fcp.enhance-audio")).toContain("Voice Isolation");

  // The command must be in the menus for this case, or "not in the menus" would be told instead of
  // the by-hand reason, which comes last.
  const audio = seen("EnhanceAudio", "Auto Enhance Audio");
  const asked = ["fcp.enhance-audio", "fcp.enhance-audio", "no.such"].map((recipe) => ({ recipe }));
  // Three asks leave one row: the repeat and the unknown recipe are dropped without a word. By
  // hand, the row uses the recipe's shorter `ask`.
  expect(planAsks(asked, catalogOf({}, [audio]), { now: NOW, byHand: true })).toEqual({
    planned: [],
    notDone: [
      {
        recipe: "fcp.enhance-audio",
        ask: "Final Cut's Voice Isolation",
        why: "not in this version",
      },
    ],
  });
});

test("a command is reached by its own key, else through the Help menu's search", () => {
  const route = (command: object, caps: unknown = EXT) => {
    const found = commandRoute(command, { caps, now: NOW });
    return found.ok ? found.route : found.why;
  };
  const match = seen("ToggleMatchColor", "Match Color…", "cmd+alt+f5");
  // The same chord with F5 works with `keys-ext` and has no route without it, since the Help
  // menu's search needs that ability too. A plain "cmd+m" needs no extra ability.
  expect([route(match), route(match, []), route({ ...match, keys: "cmd+m" }, [])]).toEqual([
    "own-key",
    "no-route",
    "own-key",
  ]);
  expect(route({ ...match, keys: null })).toBe("help-search");
  // The abilities are those of the case above, so the colon in the title is what rules the search
  // out.
  expect(route({ ...match, keys: null, menu: ["Modify", "Match: Color"] })).toBe("no-route");
  expect(route({ ...match, verified: { how: "ax-menu", at: "2025-11-01" } })).toBe(
    "command-unverified",
  );
});

test("a plan selects what it works on, and stays within what the Operator may run", () => {
  const context = { catalog: catalogOf(), caps: EXT, now: NOW };
  const captions = forOperator("fcp.generate-captions", { project: "Trip" }, context);
  if (!captions.ok) throw new Error(captions.why);
  expect(captions.task).toBe(`Run Final Cut's own Generate Captions on the whole of "Trip"`);
  // "cmd+a" selects the whole timeline first. The next four steps open the Help menu's search,
  // type the title, wait and run the match; the last Return answers the recipe's `confirm`. The
  // table's "cmd+shift+c" isn't pressed, because the live menus showed no chord for this command.
  expect(captions.steps.map((step) => ("keys" in step ? step.keys : step.verb))).toEqual([
    "cmd+a",
    "cmd+shift+slash",
    "type",
    "wait",
    "return",
    "return",
  ]);
  expect(allowed("fcp.generate-captions", { project: "Trip" })).toMatchObject({ ok: true });
  expect(checkPlan("fcp.generate-captions", captions)).toMatchObject({ ok: true });

  // The reverse case: the table has no keys for this recipe, and the chord comes from the catalog.
  // What the user must do by hand goes into the task's text and not into the steps.
  const mask = forOperator("fcp.magnetic-mask", {}, context);
  expect(mask).toMatchObject({
    steps: [{ keys: "cmd+a" }, { keys: "cmd+ctrl+m" }],
    task: expect.stringMatching(/Then you: Click the subject in the viewer, then Analyze$/),
  });
  // Drops the first command, Select All. The mask's own chord is still known, but without a proven
  // way to select there is no plan.
  const [, ...rest] = catalogOf().commands;
  const unseen = { ...context, catalog: { ...catalogOf(), commands: rest } };
  expect(forOperator("fcp.magnetic-mask", {}, unseen)).toMatchObject({
    why: "select-all-unverified",
  });
  // `offered` keeps the recipes whose command the catalog shows, in the table's order.
  expect(offered(catalogOf(), { caps: EXT, now: NOW }).map(({ name }) => name)).toEqual([
    "Generate Captions",
    "Magnetic Mask",
  ]);
});

test("a selection that the read doesn't show is none", () => {
  const read = { frontmost: true, sheet: false, idle: true, selection: { clips: 2, video: 1 } };
  expect(checkSelection("fcp.detect-edits", read)).toEqual({ ok: false, why: "select-one-clip" });
  expect(checkSelection("fcp.auto-mask", read)).toEqual({ ok: true });
  // An unread `sheet` is treated like an open one, so a gap in the reading stops the plan.
  expect(checkSelection("fcp.auto-mask", { ...read, sheet: undefined })).toEqual({
    ok: false,
    why: "sheet-open",
  });
});

test("studio sound takes the user's own preset first, then the file, then the feature", () => {
  // `EnhanceAudio` isn't among the commands, so the last route is closed, and a fall through the
  // first two shows as `command-missing`.
  const catalog = { ...catalogOf(), plugins: { audio_units: [{ name: "RX 11 Voice De-noise" }] } };
  const context = { caps: EXT, now: NOW };
  const presetBlob = { name: "Mine", data: "AA==" };
  expect(studioSoundRoute(catalog, { ...context, presetBlob }).route).toBe("rx11-preset");
  expect(studioSoundRoute(catalog, { ...context, fcpxml: "1.11" }).route).toBe(
    "fcpxml-voice-isolation",
  );
  // Voice Isolation starts at 1.11, and 10 is less than 11, so an edit written in 1.10 can't carry
  // it.
  expect(studioSoundRoute(catalog, { ...context, fcpxml: "1.10" })).toEqual({
    route: "blocked",
    why: "command-missing",
  });
});

test("the plan's own list is taken in its order, without strangers and repeats", () => {
  const asked = ["fcp.smart-conform", "fcp.delete-all", "fcp.enhance-audio", "fcp.smart-conform"];
  // Four asked entries and four nulls put `fcp.auto-mask` in ninth place, past the table's eight
  // recipes, and the answer leaves it out.
  const padding = Array.from({ length: 4 }, () => null);
  const native = [...asked.map((recipe) => ({ recipe })), ...padding, { recipe: "fcp.auto-mask" }];
  expect(nativeOf({ native })).toEqual(["fcp.smart-conform", "fcp.enhance-audio"]);
  expect(blockedNative(["fcp.enhance-audio"], "not here", true)).toEqual([
    { kind: "native", ask: "Final Cut's Voice Isolation", why: "not here" },
  ]);
});

// In the last row the right project is open, so the ruling alone explains the refusal.
test.each([
  ["yes", "Trip", { ok: true, plan: { post: "readbackDiff", expect: { effect: "captions" } } }],
  ["yes", "Wedding", { ok: false, why: "project-not-open" }],
  ["pending", "Trip", { ok: false, why: "owner-ruling-pending" }],
])(
  "the Operator takes a feature with the ruling %s while %s is open",
  async (ruling, open, answer) => {
    const judged = await judgeNeed(
      {
        agentMode: async () => true,
        catalog: async () => partOf(catalogOf({ owner_ruling: ruling })),
        caps: async () => EXT.caps,
        observe: async () => ({ frontmost: true, sheet: false, idle: true, project: open }),
        now: () => NOW,
      },
      "fcp.generate-captions",
      { project: "Trip", dir: "/Edits/Trip" },
    );
    expect(judged).toMatchObject(answer);
  },
);
