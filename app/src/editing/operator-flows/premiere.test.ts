/*
 * Checks the keyboard plans compiled for Premiere Pro recipes without the editor: a made-up scene
 * of menus and on-screen labels goes into `compile`, and the steps or the refusal that come out
 * are compared. `scene` builds the screen, `context` wraps it with the catalog and helper
 * abilities, and `planOf` puts each accepted plan through `checkPlan` too. The import is followed
 * further, to the readiness check before its keys are pressed and to the verdict afterwards.
 */
import { describe, expect, test } from "vitest";
import type { UnknownRecord } from "#main/shared/values.ts";
import { checkPlan } from "../gates/operator/operator-scope.ts";
import { compile, type FlowContext } from "./index.ts";
import { judgePremiereImport, premiereImportReady } from "./premiere-import.ts";
import { openSequence } from "./premiere-reach.ts";

const NOW = Date.UTC(2026, 0, 5);
const DIR = "/Users/ada/Movies/Edits/Trip";
const SEQUENCE = "Trip (Ottervale r1)";
const PREMIERE = "com.adobe.PremierePro.26";
const PROJECT = `${DIR}/${SEQUENCE}.xml`;

const MENUS = {
  "File > Import…": "⌘I",
  "File > Export > Media…": "⌘M",
  "File > Export > Final Cut Pro XML…": "",
  "Edit > Select All": "⌘A",
  "Clip > Enhance Speech": "⇧⌘E",
  "Sequence > Transcribe Sequence…": "⌥⌘T",
};

/**
 * Overrides are laid over MENUS before the filter, so a test names just the items it changes. A
 * null shortcut removes the item, while "" keeps it in the menu without a key. With no argument
 * the screen shows the sequence as open in the Program monitor.
 */
function scene({ menus = {}, off = [], labels = [`Program: ${SEQUENCE}`] }: Shown = {}) {
  return {
    app: PREMIERE,
    menus: Object.entries<string | null>({ ...MENUS, ...menus })
      .filter(([, shortcut]) => shortcut !== null)
      .map(([path, shortcut]) => ({ path, shortcut, enabled: !off.includes(path) })),
    targets: labels.map((label) => ({ label, value: "" })),
  };
}
interface Shown {
  menus?: Record<string, string | null>;
  /**
   * Paths that stay in the menus but are greyed out, which is refused for another reason than a
   * missing item.
   */
  off?: string[];
  /**
   * Replaces the default label rather than adding to it, so the open sequence is gone unless it is
   * listed again.
   */
  labels?: string[];
}
const CATALOG = {
  editor: "premiere",
  installed: true,
  bundle: PREMIERE,
  lang: "en",
  delivery: { project: ["xmeml"] },
};
/**
 * `more` is spread last, so a `scene` or `catalog` in it replaces the whole default and `shown`
 * then has no effect.
 */
const context = (shown?: Shown, more: Partial<FlowContext> = {}): FlowContext => ({
  now: NOW,
  caps: ["key"],
  existing: [],
  catalog: CATALOG,
  scene: scene(shown),
  ...more,
});
const args = { jobDir: DIR, project: PROJECT, captions: [], sequence: SEQUENCE };
const subtitles = (count: number) =>
  Array.from({ length: count }, (_, at) => `${DIR}/Trip.${at + 1}.srt`);

/**
 * Throws with the refusal's reason when no plan comes out, so a test built on it fails there and
 * not later on missing steps. The operator gate must accept the plan as well, which ties the
 * recipe to the keys that the gate allows.
 */
function planOf(recipe: string, given: UnknownRecord, ctx: FlowContext) {
  const plan = compile(recipe, given, ctx);
  if (!plan.ok) throw new Error(`${plan.why}: ${plan.line}`);
  expect(checkPlan(recipe, plan)).toEqual({ ok: true });
  return plan;
}

describe("an import into Premiere Pro", () => {
  test("brings two files in on each card, by the menus' own key", () => {
    const plan = planOf("premiere.import-files", { ...args, captions: subtitles(3) }, context());
    // The project file and three captions make four files, so two cards of two. Eleven steps a
    // card stay within the MAX_STEPS of 12.
    expect(plan.runs?.map(({ steps }) => steps.length)).toEqual([11, 11]);
    expect(plan.task).toBe(
      `Import "${SEQUENCE}.xml" and "Trip.1.srt" into your open Premiere Pro project as new items`,
    );
    expect(plan.steps[0]).toMatchObject({ keys: "cmd+i", expect: { appears: "Cancel" } });
    expect(plan.steps[2]).toMatchObject({ text: PROJECT });
  });

  // Each row changes one thing in an import that would otherwise compile. A shortcut that two
  // items share counts as no key, since pressing it could reach the wrong one. The captions row
  // names a file in the right folder, so the folder alone does not make a file acceptable.
  test.each([
    ["another item has the key", { menus: { "Edit > Invert": "⌘I" } }, {}, "no-import-key"],
    ["no project is open", { off: ["File > Import…"] }, {}, "import-disabled"],
    ["its menus show no Import", { menus: { "File > Import…": null } }, {}, "no-import-key"],
    ["a file of the user's is named", {}, { captions: [`${DIR}/Notes.srt`] }, "file"],
    ["the folder is a library", {}, { jobDir: "/Films.fcpbundle/x" }, "file"],
    ["it opens no such project", {}, { project: `${DIR}/${SEQUENCE}.otio` }, "format"],
  ] as [string, Shown, UnknownRecord, string][])("is refused when %s", (_, shown, given, why) => {
    expect(compile("premiere.import-files", { ...args, ...given }, context(shown))).toMatchObject({
      ok: false,
      why,
    });
  });

  // "Cancel All Renders" does not count as an open dialog but "cancel" does: the whole label
  // decides, whatever its case. The sequence's name on screen blocks a first part, yet must not
  // block a later one.
  test.each([
    [[], {}, undefined],
    [["Cancel All Renders"], {}, undefined],
    [["cancel"], {}, "dialog-open"],
    [[SEQUENCE], {}, "name-taken"],
    // The first part of the same import has brought the name in.
    [[SEQUENCE], { isLater: true }, undefined],
  ] as const)("with %j on screen and %j", (labels, options, why) => {
    const plan = planOf("premiere.import-files", args, context());
    // The rows are readonly through `as const`, and `labels` is a mutable array, hence the copy.
    const shown = scene({ labels: [...labels] });
    const ready = premiereImportReady(plan, CATALOG, shown, { now: NOW, ...options });
    expect(ready.ok ? undefined : ready.why).toBe(why);
  });

  test("finds its window by another label while a progress panel can be cancelled", () => {
    const ctx = context({ labels: ["Cancel All Renders"] });
    const { steps } = planOf("premiere.import-files", args, ctx);
    // "Cancel All Renders" already contains "Cancel", so waiting for that word would prove nothing
    // about the import dialog. The first step therefore expects nothing, and the next one confirms
    // by the folder prompt.
    expect(steps[0]).not.toHaveProperty("expect");
    expect(steps[1]).toMatchObject({ expect: { appears: "Go to the folder" } });
  });

  // The first row changes nothing and is the one case that verifies: the run ended, and the name
  // is there after but not before. A name that was there already, or one seen in another app,
  // proves no import. An original file that has vanished is a failure even though the name
  // arrived.
  test.each([
    [{}, "verified"],
    [{ ended: undefined, status: "done" }, "unverified"],
    [{ ended: "failed" }, "failed"],
    [{ before: scene({ labels: [SEQUENCE] }) }, "unverified"],
    [{ scene: { ...scene({ labels: [SEQUENCE] }), app: "com.apple.finder" } }, "unverified"],
    [{ originals: { before: [{ path: "/a", size: 1 }], after: [] } }, "failed"],
  ])("counts only by what the project lists: %#", (changes, verdict) => {
    // Renamed because the plan's `expect` would otherwise hide vitest's function of that name.
    const { expect: expected } = planOf("premiere.import-files", args, context());
    const evidence = { ended: "done", before: scene(), scene: scene({ labels: [SEQUENCE] }) };
    // `changes` comes last, so even `ended: undefined` overrides the "done" of the evidence.
    expect(judgePremiereImport({ expect: expected, ...evidence, ...changes })).toMatchObject({
      verdict,
    });
  });
});

test("the movie's export leaves the folder and the last click to the user", () => {
  const plan = planOf("premiere.export-media", args, context());
  // An array in `toMatchObject` must match in length too, so this also proves that no step follows
  // the shortcut.
  expect(plan.steps).toMatchObject([{ keys: "cmd+m", expect: { appears: "Location" } }]);
  expect(plan.task).toContain(`set Location to the "Trip" folder, keep the name "${SEQUENCE}"`);
});

// The three `premiere.auto-color` rows show which reason wins. MENUS never lists that command, yet
// a missing scene or a German catalog is reported ahead of the missing item.
test.each([
  ["premiere.export-media", { off: ["File > Export > Media…"] }, {}, "export-disabled"],
  ["premiere.export-media", { menus: { "File > Export > Media…": "" } }, {}, "no-export-key"],
  ["premiere.export-xml", {}, { existing: ["read 1.XML"] }, "name-taken"],
  ["premiere.enhance-speech", { menus: { "Edit > Select All": "" } }, {}, "select-all-unverified"],
  ["premiere.auto-color", {}, {}, "not-in-menus"],
  ["premiere.auto-color", {}, { scene: null }, "not-frontmost"],
  ["premiere.auto-color", {}, { catalog: { ...CATALOG, lang: "de" } }, "language"],
] as [string, Shown, Partial<FlowContext>, string][])(
  "%s is refused: %#",
  (recipe, shown, more, why) => {
    // `dir` and `name` serve the XML export, where "Read 1" collides with "read 1.XML" although
    // the case differs.
    const given = { ...args, dir: DIR, name: "Read 1" };
    const ctx = context(shown, { caps: ["key", ...(more.existing ? ["keys-ext"] : [])], ...more });
    expect(compile(recipe, given, ctx)).toMatchObject({ ok: false, why });
  },
);

test.each([
  ["no menus yet", [], "not-frontmost"],
  ["its own menu only", ["Premiere Pro > About Premiere Pro"], "not-frontmost"],
  ["German menus", ["Premiere Pro > Info", "Datei > Importieren…", "Bearbeiten"], "language"],
])("a Premiere Pro with %s takes no import", (_, paths, why) => {
  const menus = paths.map((path) => ({ path, shortcut: "", enabled: true }));
  // The catalog still says "en" here, so the language refusal comes from the menu titles
  // themselves.
  const ctx = context({}, { scene: { app: PREMIERE, menus, targets: [] } });
  expect(compile("premiere.import-files", args, ctx)).toMatchObject({ ok: false, why });
});

test("a feature that works on clips selects them all first, and one with a dialog starts it", () => {
  const keysOf = (recipe: string) =>
    planOf(recipe, args, context()).steps.map((step) => "keys" in step && step.keys);
  expect(keysOf("premiere.enhance-speech")).toEqual(["cmd+a", "cmd+shift+e"]);
  expect(keysOf("premiere.speech-to-text")).toEqual(["cmd+alt+t", "return"]);
});

test.each([
  [[`Program: ${SEQUENCE}`, "Trip"], SEQUENCE],
  // The Project panel lists every sequence.
  [[SEQUENCE, "Program: (no sequences)"], null],
  [["Program: A", "Program: B"], null],
])("with %j shown, the open sequence is %j", (labels, name) => {
  // Two different Program labels give null, as neither can be preferred.
  expect(openSequence(scene({ labels }))).toBe(name);
});
