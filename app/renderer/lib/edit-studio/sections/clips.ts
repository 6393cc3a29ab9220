/**
 * NAME     clips: what to make from the recording: the edit, short clips, and its shape
 */
import { isRecord, valueAt } from "#page/lib/common/records.ts";
import { EDITOR_LABELS } from "#page/lib/video-lane/edit-rules.ts";
import type { Option, Row, Section, Spec, StudioContext } from "./contract.ts";
import {
  choices,
  editorOf,
  hasField,
  heldFor,
  holding,
  isCaptionsOnly,
  isOn,
  listAt,
  numberAt,
  textAt,
} from "./helpers.ts";

/**
 * Upper end of the "Short clips" stepper. NUMBERS has a word for each count from 0 to this, so
 * raise the two together; a count past the list is written in digits.
 */
const MAX_CLIPS = 10;
/**
 * Indexed by the count itself, so "no" must stay at index 0: NUMBERS[3] is "three".
 */
const NUMBERS = [
  "no",
  "one",
  "two",
  "three",
  "four",
  "five",
  "six",
  "seven",
  "eight",
  "nine",
  "ten",
];

const SCOPES = choices([
  ["edit", "Full edit"],
  ["captions-only", "Captions only"],
]);
export const LENGTHS = choices([
  ["auto", "Auto"],
  ["under-30", "Under 30 s"],
  ["30-60", "30–60 s"],
  ["60-90", "60–90 s"],
  ["90-180", "90 s–3 min"],
]);
export const GENRES = choices([
  ["auto", "Auto"],
  ["talk", "Talk to camera"],
  ["interview", "Interview"],
  ["podcast", "Podcast"],
  ["lesson", "Lesson or how-to"],
  ["commentary", "Commentary"],
  ["vlog", "Vlog"],
  ["product", "Product review or demo"],
  ["speech", "Speech or keynote"],
  ["gaming", "Gaming"],
  ["comedy", "Comedy"],
]);
export const SHAPES = choices([
  ["9:16", "Vertical 9:16"],
  ["1:1", "Square 1:1"],
  ["4:5", "Portrait 4:5"],
  ["16:9", "Widescreen 16:9"],
  ["source", "As recorded"],
]);
export const MOMENT_SHAPES = choices([
  ["auto", "Any"],
  ["story", "A small story"],
  ["tip", "One tip"],
  ["opinion", "A claim and why"],
  ["list", "A short list"],
  ["answer", "A question answered"],
]);

const NEEDS_CROP = "Waits until a crop is checked in Final Cut";
/** Each layout that isn't proven yet, with what it waits for. */
export const HELD_LAYOUTS: readonly Option[] = [
  {
    value: "fit-blur",
    label: "Whole picture, blurred bars",
    held: { why: "Waits until Final Cut’s blur is checked on a Mac" },
  },
  { value: "split", label: "Two speakers side by side", held: { why: NEEDS_CROP } },
  { value: "screen", label: "Screen with you beside it", held: { why: NEEDS_CROP } },
  { value: "gameplay", label: "Gameplay with you above", held: { why: NEEDS_CROP } },
];
const LAYOUTS = choices([
  ["fill", "Fill the frame"],
  ["fit", "Whole picture, black bars"],
]);
const NOT_HERE = "Not in this version";

/**
 * The functions named here are declarations further down, which JavaScript hoists, so the object
 * can be built before them. The Record half of the type lets the option lists ride along beside
 * the Section members, and `satisfies` keeps their own types for importers.
 */
export const clips = {
  id: "clips",
  title: "Clips",
  role: "producer",
  line: "Your producer picks what to make from this recording",
  icon: "clips",
  summary,
  phrase,
  rows,
  LENGTHS,
  GENRES,
  SHAPES,
  MOMENT_SHAPES,
  HELD_LAYOUTS,
} satisfies Section & Record<string, unknown>;

const countOf = (spec: Spec): number => numberAt(spec, "outputs.clips.count");
/**
 * The switch alone isn't enough. A reel left on while the count drops to 1 is ignored, so the page
 * then speaks of "one short", in step with the reel row, which is held below two clips.
 */
const makesReel = (spec: Spec): boolean => isOn(spec, "outputs.clips.reel") && countOf(spec) >= 2;

function shortsOf(spec: Spec): string {
  const count = countOf(spec);
  // A count of 1 gives "one short", 4 gives "four shorts" and 12, which has no word, gives "12
  // shorts".
  return `${NUMBERS[count] ?? count} short${count === 1 ? "" : "s"}`;
}

/**
 * Captions only is tested first because the spec can still carry a clip count from before the
 * scope changed. Where a reel is made, it's named in place of the number of shorts.
 */
function summary(spec: Spec): string {
  if (isCaptionsOnly(spec)) return "Captions only, nothing cut";
  if (countOf(spec) === 0) return "One full edit";
  return makesReel(spec) ? "The edit and a highlight reel" : `The edit and ${shortsOf(spec)}`;
}

function phrase(spec: Spec): string {
  // The same two cases that summary words on their own add nothing to the sentence, so they give
  // the empty phrase.
  if (isCaptionsOnly(spec) || countOf(spec) === 0) return "";
  return makesReel(spec) ? "a highlight reel" : shortsOf(spec);
}

function rows(spec: Spec, ctx: StudioContext): Row[] {
  const count = countOf(spec);
  // Either false or the reason in words, so the one value serves as both the test and the text
  // shown.
  const captionsOnly = isCaptionsOnly(spec) && "Captions only makes no clips";
  // Captions only wins over a count of zero: choosing a count wouldn't help while the scope makes
  // no clips.
  const noClips = captionsOnly || (count === 0 && "Choose how many clips first");

  /** A row of one field of the clips, held while there are none. */
  const row = (
    id: string,
    label: string,
    kind: Row["kind"],
    more: Partial<Row> & { field?: string; why?: string | false } = {},
  ): Row => {
    // The spec field is named like the row unless `field` says otherwise. "momentShape" needs
    // that: it sets outputs.clips.shape, while the id "shape" belongs to the row that sets the
    // aspect, and ids must be unique within the page.
    const { field = id, why = false, ...rest } = more;
    const path = `outputs.clips.${field}`;
    // A switch needs a plain boolean; other kinds get the stored value, or null where there is
    // none.
    const value = kind === "switch" ? isOn(spec, path) : (valueAt(spec, path) ?? null);
    // The reason for having no clips comes before the row's own. `rest` is spread last, so a
    // caller's `value` or `held` replaces the one worked out here.
    return { id, label, kind, path, value, held: heldFor(noClips || why), ...rest };
  };
  // These rows are gathered apart because they are shown only if the spec has their field; the
  // filter at the end of rows drops the others, the two from shapeRows included. A recording
  // length of 0 or null leaves the range without an upper end.
  const finder = [
    row("length", "Clip length", "segmented", { options: LENGTHS }),
    row("genre", "Kind of video", "menu", {
      options: GENRES,
      note: "Helps your producer judge what makes a strong moment",
    }),
    row("momentShape", "Shape of a moment", "menu", {
      field: "shape",
      options: MOMENT_SHAPES,
      note: "What your producer looks for in each moment",
    }),
    row("prompt", "What to look for", "text", {
      value: textAt(spec, "outputs.clips.prompt") ?? "",
      max: 300,
      note: "In your own words, like “the part about pricing”",
    }),
    row("keywords", "Words a clip must say", "tags", {
      value: listAt(spec, "outputs.clips.keywords"),
      max: 10,
      chars: 40,
      placeholder: "A word or phrase",
      note: "Each clip says one of them",
    }),
    row("range", "Look only in", "range", {
      min: 0,
      max: ctx.source?.duration_s || undefined,
      clear: "Whole recording",
      note: isRecord(valueAt(spec, "outputs.clips.range"))
        ? "At least as long as one clip; the whole recording is still heard and priced"
        : "The whole recording",
    }),
    row("together", "Clips in this edit’s event", "switch", togetherWords(spec, ctx, noClips)),
    row("hookFirst", "Open each clip on its hook", "switch", {
      why: ctx.editorOnly ? NOT_HERE : "Not checked in Final Cut yet",
      more: ctx.editorOnly
        ? "Playing a moment out of the order it was said in isn’t in this version."
        : "Waits until a moment can play out of the order it was said in, checked in Final Cut.",
    }),
    ...shapeRows(spec, ctx),
  ];
  // The count row passes its own `held`, for captions only. With the shared hold, a count of 0
  // would lock the very control that raises it. The reel's own reason shows at a count of 1; at 0
  // the shared reason comes first.
  return [
    {
      id: "make",
      label: "What to make",
      kind: "segmented",
      path: "cut.scope",
      value: textAt(spec, "cut.scope"),
      options: SCOPES,
    },
    row("count", "Short clips", "stepper", {
      value: count,
      min: 0,
      max: MAX_CLIPS,
      step: 1,
      held: heldFor(captionsOnly),
    }),
    row("shape", "Clip shape", "menu", {
      field: "aspect",
      value: textAt(spec, "outputs.clips.aspect") ?? "9:16",
      options: SHAPES,
    }),
    row("reel", "Also one highlight reel", "switch", {
      why: count < 2 && "A reel needs two clips or more",
      note: "Every clip, in the order it was said, as one more project",
    }),
    ...finder.filter(({ path }) => hasField(spec, path)),
  ];
}

function togetherWords(spec: Spec, ctx: StudioContext, noClips: string | false) {
  // The row is already held with the shared reason, so notes about the editor are left out.
  if (noClips) return {};
  const editor = editorOf(spec, ctx);
  // Final Cut leaves the switch usable with a note. For another editor, `why` becomes the row's
  // hold and `more` names that editor.
  return editor === "finalcut"
    ? {
        note: "One import brings the edit and every clip",
        more: "One import brings the edit and every clip, each moment marked on your recording.",
      }
    : {
        why: "Final Cut Pro only",
        more: `Only Final Cut Pro takes them in one event; ${EDITOR_LABELS[editor]} gets each clip as its own file.`,
      };
}

/** How the main edit sits in a shape other than the recording's. */
function shapeRows(spec: Spec, ctx: StudioContext): Row[] {
  const editor = editorOf(spec, ctx);
  // Null for Final Cut, which switches off each reason below that depends on another editor.
  const others = editor === "finalcut" ? null : EDITOR_LABELS[editor];
  const layout = textAt(spec, "shape.layout") ?? "fill";
  // A reason in words, or false when the layout can be changed. It holds both rows, since a
  // picture that keeps its shape needs neither a layout nor following.
  const isKept = isCaptionsOnly(spec)
    ? "Captions only keeps the picture as it is"
    : textAt(spec, "shape.aspect") === "source" && "Only when the edit takes another shape";
  // The first reason that applies is the one shown. In Premiere Pro with "fit" chosen and a 9:16
  // shape, the row blames the editor, not the layout.
  const whyNoFollow =
    isKept ||
    (others && `Only Final Cut Pro follows you; ${others} keeps the middle of the picture`) ||
    (layout === "fit" && "The whole picture is in the frame already");
  // For another editor the callback gives a reason for "fit" alone, so "fill" stays open. The
  // unproven layouts keep their own reasons, unless the edit is the app's own; then they share
  // one.
  return [
    {
      id: "layout",
      label: "Main edit in the new shape",
      kind: "menu",
      path: "shape.layout",
      value: layout,
      options: [
        ...holding(
          LAYOUTS,
          (it) =>
            it === "fit" &&
            others &&
            `Only Final Cut Pro fits the whole picture; ${others} fills the frame`,
        ),
        ...(ctx.editorOnly ? holding(HELD_LAYOUTS, () => NOT_HERE) : HELD_LAYOUTS),
      ],
      held: heldFor(isKept),
      more: ctx.editorOnly
        ? "Some layouts aren’t in this version."
        : "Some layouts are held until Final Cut is checked on a Mac.",
    },
    {
      id: "follow",
      label: "Keep me in the frame",
      kind: "switch",
      path: "shape.follow",
      value: isOn(spec, "shape.follow"),
      held: heldFor(whyNoFollow),
      note: whyNoFollow ? undefined : "Your editor slides the picture to follow your face",
    },
  ];
}
