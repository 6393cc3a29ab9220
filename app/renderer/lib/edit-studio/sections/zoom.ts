/**
 * NAME     zoom: where the picture moves in, and how it fades and dissolves
 * NOTES    A movement that the recording is too small for is held with the reason.
 */
import { isRecord, valueAt } from "#page/lib/common/records.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import type { PreviewLayer } from "../preview-layers.ts";
import type { Row, Section, Spec, StudioContext } from "./contract.ts";
import {
  choices,
  computerOf,
  hasField,
  heldFor,
  isCaptionsOnly,
  isOn,
  NOT_HERE,
  SUMMARY_MAX,
  textAt,
} from "./helpers.ts";

const ZOOMS = choices([
  ["off", "Off"],
  ["punch", "Quick"],
  ["ease", "Smooth"],
]);
/**
 * The same keys as ZOOMS, worded for a sentence instead of a button. `phrase` lowers the capitals.
 */
const SAID: ReadonlyMap<string, string> = new Map([
  ["off", "No zooms"],
  ["punch", "Quick punch-ins"],
  ["ease", "Smooth zooms"],
]);
/**
 * Seconds between zooms, stored as `everyS` in the rhythm.
 */
const EVERY_S = [
  [4, "Often"],
  [8, "Now and then"],
  [15, "Rarely"],
] as const;
const SCALES = [
  [1.1, "A little"],
  [1.2, "Closer"],
  [1.3, "Close up"],
] as const;
/** The video engine's own. */
const USUAL_SCALE = 1.1;
/**
 * Shared by both rhythm rows, which have nothing to act on while punch-ins are off.
 */
const TURN_ON = "turn punch-ins on first";

export const zoom: Section = {
  id: "zoom",
  title: "Zoom",
  role: "editor",
  line: "Your editor sets where the picture moves in",
  icon: "zoom",
  summary,
  phrase,
  rows,
  preview,
};

/** Why a punch-in has no room, or null. */
function whyNoRoom(spec: Spec, { caps, source }: StudioContext): string | null {
  // Rooms are listed by the chosen shape, or under "source" when none is chosen. Only an explicit
  // false holds the zooms; a shape without an entry counts as having room.
  const entry = caps?.zoomRooms?.[textAt(spec, "shape.aspect") ?? "source"];
  if (entry?.room !== false) return null;
  const recorded = `${source?.width}×${source?.height}`;
  const frame = `${entry.out.width}×${entry.out.height}`;
  return `the ${recorded} recording already fills the ${frame} frame, so a zoom would go soft`;
}

function summary(spec: Spec, ctx: StudioContext): string {
  const zooms = textAt(spec, "motion.zooms") ?? "off";
  const hidesCuts = isOn(spec, "motion.mask");
  // Lack of room matters only when something needs it. With zooms and hidden cuts both off, the
  // summary goes on and can still name the fades.
  if ((zooms !== "off" || hidesCuts) && whyNoRoom(spec, ctx))
    return "Held: no room to zoom at this shape";
  const parts = [
    SAID.get(zooms) ?? "No zooms",
    hidesCuts && "jump cuts hidden",
    isOn(spec, "motion.fade") && "fades",
  ];
  return cutText(parts.filter(Boolean).join(", "), SUMMARY_MAX);
}

function phrase(spec: Spec, ctx: StudioContext): string {
  if (isCaptionsOnly(spec)) return "";
  // Without room, neither zooms nor hidden cuts are promised, but fades need no room and are still
  // named.
  const hasRoom = whyNoRoom(spec, ctx) === null;
  const zooms = textAt(spec, "motion.zooms") ?? "off";
  const hidesCuts = hasRoom && isOn(spec, "motion.mask");
  const named = hasRoom && zooms !== "off" ? SAID.get(zooms)?.toLowerCase() : null;
  // Hiding cuts needs a noun even when zooms are off: that gives "punch-ins that hide the jump
  // cuts". With quick zooms and fades as well, the whole reads "quick punch-ins that hide the jump
  // cuts plus fades".
  const moves = named ?? (hidesCuts ? "punch-ins" : "");
  const words = hidesCuts ? `${moves} that hide the jump cuts` : moves;
  if (!isOn(spec, "motion.fade")) return words;
  return words ? `${words} plus fades` : "fades from black";
}

function preview(spec: Spec, ctx: StudioContext): PreviewLayer[] {
  const zooms = textAt(spec, "motion.zooms") ?? "off";
  // No layer is drawn for a zoom that is off or held, so the preview doesn't show a movement the
  // edit won't have.
  if (zooms === "off" || whyNoRoom(spec, ctx)) return [];
  return [{ kind: "zoom", scale: USUAL_SCALE, anchor: "centre", eased: zooms === "ease" }];
}

function rows(spec: Spec, ctx: StudioContext): Row[] {
  const noRoom = whyNoRoom(spec, ctx);
  const isFinalCut = (ctx.editor ?? "finalcut") === "finalcut";
  const zooms = textAt(spec, "motion.zooms") ?? "off";
  // Builds a switch for one motion field, as a list of one row, or of none when the spec lacks the
  // field, so each call can be spread in place. A null or false `why` leaves the switch open.
  const move = (
    member: string,
    label: string,
    why: string | null | false,
    note?: string,
  ): Row[] => {
    const path = `motion.${member}`;
    if (!hasField(spec, path)) return [];
    const value = isOn(spec, path);
    return [{ id: member, label, kind: "switch", path, value, held: heldFor(why), note }];
  };
  return [
    {
      id: "zooms",
      label: "Punch-ins",
      kind: "segmented",
      path: "motion.zooms",
      value: zooms,
      options: ZOOMS,
      held: heldFor(noRoom),
      note: [
        "If the picks can’t be made, your editor places them after cuts and on numbers",
        "Cross zooms, crop angles, whip moves and speed ramps aren’t made yet",
        ...titleNote(ctx),
      ].join(". "),
    },
    ...rhythmRows(spec, noRoom),
    ...move("zoomTitle", "Use my zoom title", whyNoTitle(ctx, isFinalCut)),
    ...move(
      "mask",
      "Hide jump cuts",
      noRoom,
      "Every other piece held a little closer, so each cut changes the framing",
    ),
    ...move(
      "push",
      "Slow push-ins",
      noRoom,
      "The longer shots drift a little closer over their length",
    ),
    ...move(
      "zoomThrough",
      "Zoom through chapter changes",
      noRoom ?? (!isFinalCut && "a Final Cut transition for now"),
      "Where a cut opens the chapter; turns chapters on",
    ),
    ...move(
      "towardFace",
      "Zoom toward the face",
      ctx.caps?.faceAnchorProven === true ? noRoom : whyNoFace(ctx),
      "Needs a skin touch-up, which reads the face",
    ),
    ...move(
      "fade",
      "Fade from and to black",
      !isFinalCut && "the fades are Final Cut’s own transitions",
    ),
    ...move(
      "chapterDissolves",
      "Dissolve at chapter changes",
      !isFinalCut && "the dissolves are Final Cut’s own transitions",
      "Only where a pause was cut before the chapter; turns chapters on",
    ),
  ];
}

/** Both rows set the whole rhythm: how often, and how close. */
function rhythmRows(spec: Spec, noRoom: string | null): Row[] {
  const path = "motion.rhythm";
  const value = valueAt(spec, path);
  // Undefined means the spec has no rhythm field, so no rows at all. Null is a real value, "As it
  // suits", and still shows the first row.
  if (value === undefined) return [];
  const isOff = (textAt(spec, "motion.zooms") ?? "off") === "off";
  const rhythm = isRecord(value) ? value : null;
  // Each choice of how often carries the current closeness along, so changing one doesn't reset
  // the other. With a scale of 1.2, "Rarely" stores { everyS: 15, scale: 1.2 }; without a rhythm
  // it takes 1.1.
  const scale = rhythm?.["scale"] ?? USUAL_SCALE;
  const often: Row = {
    id: "every",
    label: "How often",
    kind: "segmented",
    path,
    value: rhythm,
    options: choices([
      [null, "As it suits"],
      ...EVERY_S.map(([everyS, label]) => [{ everyS, scale }, label] as const),
    ]),
    held: heldFor(isOff ? TURN_ON : noRoom),
  };
  // How close is stored together with how often, so it can't be offered until a rhythm exists to
  // take `everyS` from.
  if (!rhythm) return [often];
  const everyS = rhythm["everyS"];
  // Unlike how often, this row stays open with punch-ins off as long as jump cuts are hidden,
  // since that also holds pieces closer. Lack of room still holds it.
  const close: Row = {
    id: "close",
    label: "How close",
    kind: "segmented",
    path,
    value: rhythm,
    options: choices(SCALES.map(([each, label]) => [{ everyS, scale: each }, label] as const)),
    held: heldFor(isOff && !isOn(spec, "motion.mask") ? TURN_ON : noRoom),
    note: "Never past what the recording’s size allows",
  };
  return [often, close];
}

/**
 * Returns a list so that having no zoom title adds no sentence to the joined note. A title whose
 * name comes out empty is called "your zoom title".
 */
function titleNote({ caps }: StudioContext): string[] {
  if (!caps?.zoomTitle) return [];
  const name = cutText(caps.zoomTitle.name.trim(), 60) || "your zoom title";
  return caps.zoomTitle.proven
    ? [`Punch-ins use ${name}`]
    : [`${name} waits until it is proven in Final Cut; punch-ins use Final Cut’s own zoom`];
}

/**
 * The first obstacle wins: no title found, then not proven, then an editor other than Final Cut.
 * False means the title can be used.
 */
function whyNoTitle(ctx: StudioContext, isFinalCut: boolean): string | false {
  const title = ctx.caps?.zoomTitle;
  if (!title) return `no zoom title of yours was found on ${computerOf(ctx)}`;
  if (!title.proven)
    return "waits until a render proves it zooms; punch-ins use Final Cut’s own zoom";
  return !isFinalCut && "a Final Cut title";
}

/**
 * Asked only while the face anchor is unproven; once it is proven, the row is held by lack of room
 * alone.
 */
const whyNoFace = ({ editorOnly }: StudioContext): string =>
  editorOnly ? NOT_HERE : "waits until Final Cut proves where it moves the picture";
