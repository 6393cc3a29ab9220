/**
 * NAME     colour: a grade, a film look, and Final Cut's own colour tools
 * NOTES    Grades and looks travel as LUTs. They are held until the editor is shown to keep one.
 */
import { valueAt } from "#page/lib/common/records.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import type { PreviewLayer } from "../preview-layers.ts";
import type { Option, Row, Section, Spec, StudioContext, Tile } from "./contract.ts";
import {
  choices,
  hasField,
  heldFor,
  isCaptionsOnly,
  labelOf,
  listAt,
  NOT_HERE,
  SUMMARY_MAX,
  textAt,
} from "./helpers.ts";

/**
 * Null is the stored value for no grade, so choosing "None" clears the field instead of saving a
 * word.
 */
const GRADES = choices([
  [null, "None"],
  ["correct", "Correct"],
  ["warm", "Warmer"],
  ["cool", "Cooler"],
  ["reference", "Match a video"],
  ["lut", "My LUT"],
]);
/**
 * Keyed by the values of GRADES. A grade added there without an entry here would drop out of the
 * summary and the phrase without an error.
 */
const GRADE_WORDS: ReadonlyMap<string, { summary: string; phrase: string }> = new Map([
  ["correct", { summary: "Corrected", phrase: "corrected colour" }],
  ["warm", { summary: "Warmer", phrase: "warmer colour" }],
  ["cool", { summary: "Cooler", phrase: "cooler colour" }],
  ["reference", { summary: "Matched to a video", phrase: "colour matched to a video" }],
  ["lut", { summary: "Your LUT", phrase: "your LUT" }],
]);
export const LOOKS: readonly Option[] = choices([
  ["soft-print", "Soft Print"],
  ["warm-sun", "Warm Sun"],
  ["cool-dusk", "Cool Dusk"],
  ["faded-matte", "Faded Matte"],
  ["teal-amber", "Teal & Amber"],
  ["steel", "Steel"],
]);
/**
 * Null stands for full strength, so an edit that never touched this carries no number.
 */
const STRENGTHS = choices([
  [0.5, "Light"],
  [null, "As made"],
]);
const TOOLS = [
  ["fcp.enhance-light-and-color", "Final Cut’s Enhance Light and Color"],
  ["fcp.match-color", "Final Cut’s Match Color"],
] as const;
/**
 * Anchored at the start only, so a longer name such as "s-log3" matches too, while "hlg" doesn't.
 */
const LOG = /^(?:apple-log|s-log|d-log|gp-log|protune)/;

export const colour = {
  id: "colour",
  title: "Colour",
  role: "colourist",
  line: "Your colourist sets the colour and the look",
  icon: "colour",
  summary,
  phrase,
  rows,
  gallery,
  preview,
  LOOKS,
} satisfies Section & { LOOKS: readonly Option[] };

const lookLabel = (spec: Spec) => labelOf(LOOKS, textAt(spec, "colour.look"));

/** Why the editor can't be given a LUT yet, or null. */
function whyNoLut({ editor = "finalcut", editorOnly, caps }: StudioContext): string | null {
  // An editor that isn't given counts as Final Cut. The test is for exactly true, so a fact that
  // wasn't read holds the LUT just as a false one does.
  if (editor === "finalcut" && caps?.lutKeys !== true)
    return editorOnly
      ? NOT_HERE
      : "held until Final Cut’s Custom LUT is read from one of your own projects (a one-time step after your next colour edit)";
  if (editor === "premiere" && caps?.lumetri !== true)
    return "held until Premiere Pro proves it keeps a LUT";
  // The opposite default from the two above: Resolve is held only by an explicit "no", and an
  // absent ruling lets the LUT through.
  if (editor === "resolve" && caps?.resolveRuling === "no")
    return "Resolve’s own steps are switched off; the LUT waits in the edit’s folder";
  return null;
}

/**
 * Joins whichever of grade and look are set: "warm" with "steel" gives "Warmer, Steel", or "Held:
 * Warmer, Steel" while the LUT can't travel. The prefix goes on before the cut, so it counts
 * towards the longest length.
 */
function summary(spec: Spec, ctx: StudioContext): string {
  const grade = GRADE_WORDS.get(textAt(spec, "colour.grade") ?? "")?.summary;
  const chosen = [grade, lookLabel(spec)].filter(Boolean).join(", ");
  if (!chosen) return "As recorded";
  return cutText(`${whyNoLut(ctx) ? "Held: " : ""}${chosen}`, SUMMARY_MAX);
}

/**
 * Empty while the LUT is held, so the sentence doesn't promise a colour the edit won't get.
 * Captions only drops the grade but keeps the look: "warmer colour with the Steel look" becomes
 * "the Steel look".
 */
function phrase(spec: Spec, ctx: StudioContext): string {
  if (whyNoLut(ctx)) return "";
  const grade = isCaptionsOnly(spec) ? "" : (textAt(spec, "colour.grade") ?? "");
  const look = lookLabel(spec);
  return [GRADE_WORDS.get(grade)?.phrase, look && `the ${look} look`]
    .filter(Boolean)
    .join(" with ");
}

function rows(spec: Spec, ctx: StudioContext): Row[] {
  const why = whyNoLut(ctx);
  const held = heldFor(why);
  const grade = textAt(spec, "colour.grade");
  const video = ctx.picked?.reference || null;
  const made =
    grade === "reference"
      ? "Only its colour is used; your recording stays as it is"
      : "Made from this recording’s own colour, as a look you can switch off";
  // Shares its path with the grade menu and sets the same value, "reference", so picking a video
  // and choosing that grade agree. The prompt to choose shows only when nothing is held and no
  // video is picked yet.
  const reference: Row = {
    id: "reference",
    label: "Video to match",
    kind: "choose",
    path: "colour.grade",
    value: "reference",
    pick: "reference",
    chosen: video,
    held,
    note: why || video ? undefined : "Choose it before you show the plan",
  };
  // Read with valueAt because the options are a number and null, not text.
  const strength: Row = {
    id: "strength",
    label: "How strong",
    kind: "segmented",
    path: "colour.strength",
    value: valueAt(spec, "colour.strength"),
    options: STRENGTHS,
    held,
  };
  const lutName: Row = {
    id: "lutName",
    label: "LUT name",
    kind: "text",
    path: "colour.lutName",
    value: textAt(spec, "colour.lutName") ?? "",
    max: 80,
    held,
    note: ctx.editorOnly ? undefined : "One of your LUTs in Final Cut’s Custom LUTs, by its name",
  };
  // The video and LUT name rows follow the chosen grade, while strength depends on the spec having
  // the field. Final Cut's tools are left out where the edit is the app's own.
  return [
    {
      id: "grade",
      label: "Colour",
      kind: "menu",
      path: "colour.grade",
      value: grade,
      options: GRADES,
      held,
      note: [made, ...inputNote(ctx, why)].join(". "),
    },
    ...(grade === "reference" ? [reference] : []),
    ...(hasField(spec, "colour.strength") ? [strength] : []),
    ...(grade === "lut" ? [lutName] : []),
    ...(ctx.editorOnly ? [] : TOOLS.map(([id, label]) => toolRow(id, label, spec, ctx))),
  ];
}

/** How the recording's colour is first brought to Rec. 709. */
function inputNote({ editor = "finalcut", source }: StudioContext, why: string | null): string[] {
  const encoding = source?.encoding ?? "";
  // A list, so that the caller can spread nothing at all into the note. The HDR line shows even
  // while LUTs are held, as it credits Final Cut's own conform; the log line waits for the hold to
  // lift.
  if (editor !== "finalcut") return [];
  if (encoding === "hlg" || encoding === "pq")
    return ["This HDR recording is brought down to Rec. 709 first, by Final Cut’s own conform"];
  return LOG.test(encoding) && !why ? ["This log recording is brought to Rec. 709 first"] : [];
}

function toolRow(
  tool: string,
  label: string,
  spec: Spec,
  { editor = "finalcut", caps }: StudioContext,
): Row {
  // Both tools live in this one list, so a switch must send the whole set. With only Match Color
  // on, the Enhance row's `on` holds both and its `off` holds Match Color alone. The Set keeps a
  // tool that is already on from being listed twice.
  const chosen = listAt(spec, "native");
  const why =
    editor !== "finalcut"
      ? "a Final Cut feature"
      : caps?.nativeRuling === "no" && "Final Cut’s own features are switched off";
  return {
    id: tool,
    label,
    kind: "switch",
    path: "native",
    value: chosen.includes(tool),
    values: { on: [...new Set([...chosen, tool])], off: chosen.filter((it) => it !== tool) },
    member: tool,
    held: heldFor(why),
    note: why ? undefined : "Final Cut runs it after the import, on its own card",
  };
}

/**
 * "No look" carries no hold, so a look chosen earlier can still be taken off while the others are
 * held.
 */
function gallery(spec: Spec, ctx: StudioContext): Tile[] {
  const path = "colour.look";
  const current = textAt(spec, path);
  const held = heldFor(whyNoLut(ctx));
  const tile = (id: string, label: string, value: unknown): Tile => ({
    id,
    label,
    path,
    value,
    selected: value === current,
  });
  return [
    tile("none", "No look", null),
    ...LOOKS.map(({ value, label }) => ({ ...tile(String(value), label, value), held })),
  ];
}

/**
 * Draws nothing while the LUT is held. Of the grades, "warm" and "cool" have a tint; "correct",
 * "reference" and "lut" add no layer. The grade's layer comes before the look's, and a look
 * without a label in LOOKS is skipped.
 */
function preview(spec: Spec, ctx: StudioContext): PreviewLayer[] {
  if (whyNoLut(ctx)) return [];
  const grade = textAt(spec, "colour.grade");
  const look = textAt(spec, "colour.look");
  const label = lookLabel(spec);
  return [
    ...(grade === "warm" || grade === "cool"
      ? [{ kind: "tint" as const, tone: grade, label: labelOf(GRADES, grade) ?? "" }]
      : []),
    ...(look && label ? [{ kind: "tint" as const, look, label }] : []),
  ];
}
