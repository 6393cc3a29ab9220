/**
 * NAME     captions-more: the captions' lines, speakers and own file, and the headline on each clip
 * SCOPE    EditStudioCaptionsMore. The Captions and the Titles page place these rows.
 */
import { valueAt } from "#page/lib/common/records.ts";
import { LINES, WHY as CAPTION_WHY } from "./captions-tables.ts";
import type { Row, Spec, StudioContext } from "./contract.ts";
import { editorOf, heldFor, isOn, numberAt, textAt } from "./helpers.ts";

/**
 * The fields that the rows below set, written out once for other code. A row added or renamed here
 * needs its path changed in this list as well.
 */
const PATHS = Object.freeze([
  "captions.lines",
  "captions.speakers",
  "captions.ownFile",
  "outputs.clips.headline",
]);
/**
 * `off` is taken from the Captions page's table, so both sets of rows give the same reason when
 * captions are off.
 */
const WHY = Object.freeze({
  off: CAPTION_WHY.off,
  noClips: "no short clips are asked for",
  noTitles: "Premiere Pro takes no titles from this edit yet",
  reel: "a highlight reel has no headline of its own",
});

function captionRows(spec: Spec): Row[] {
  // Only an explicit "none" holds these rows. A spec without a look passes, which agrees with the
  // Captions page, where a missing look counts as "clean". The one result serves all three rows.
  const held = heldFor(textAt(spec, "captions.look") === "none" && WHY.off);
  return [
    {
      id: "lines",
      label: "Lines",
      kind: "segmented",
      path: "captions.lines",
      value: valueAt(spec, "captions.lines") ?? null,
      options: LINES,
      held,
    },
    {
      id: "speakers",
      label: "Each speaker in their own colour",
      kind: "switch",
      path: "captions.speakers",
      value: isOn(spec, "captions.speakers"),
      held,
      note: "When two voices are heard",
      more: "Each speaker’s captions take their own colour, in the order they are first heard. When the words tell no two voices apart, the captions keep one colour.",
    },
    {
      id: "ownFile",
      label: "Use my own subtitle file",
      kind: "switch",
      path: "captions.ownFile",
      value: isOn(spec, "captions.ownFile"),
      held,
      note: "An SRT or WebVTT file",
      more: "You choose the file before the price. Its words and times become the captions; a caption in a part that was cut is left out.",
    },
  ];
}

/**
 * Returned as a list, like `captionRows`, so that a page can spread it among its own rows.
 */
function titleRows(spec: Spec, ctx: StudioContext): Row[] {
  return [
    {
      id: "clipHeadline",
      label: "A headline on each clip",
      kind: "switch",
      path: "outputs.clips.headline",
      value: isOn(spec, "outputs.clips.headline"),
      held: heldFor(whyNoHeadline(spec, ctx)),
      note: "At the top for its first three seconds",
      more: "Shown on each clip the clip finder gives a headline.",
    },
  ];
}

/**
 * The first reason that applies is given, from the broadest to the narrowest: without clips the
 * reel and the editor don't matter. False means nothing stands in the way.
 */
function whyNoHeadline(spec: Spec, ctx: StudioContext): string | false {
  // Put as "not above 0" so that NaN holds the row just as 0 does.
  if (!(numberAt(spec, "outputs.clips.count") > 0)) return WHY.noClips;
  if (isOn(spec, "outputs.clips.reel")) return WHY.reel;
  return editorOf(spec, ctx) === "premiere" && WHY.noTitles;
}

export const EditStudioCaptionsMore = Object.freeze({ captionRows, titleRows, PATHS, WHY });
