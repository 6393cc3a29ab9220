/**
 * NAME     broll: cutaways from the user's own footage
 */
import { EDITOR_LABELS } from "#page/lib/video-lane/edit-rules.ts";
import { shorten } from "../text.ts";
import type { Row, Section, Spec, StudioContext } from "./contract.ts";
import {
  choices,
  editorOf,
  hasField,
  heldFor,
  holding,
  isCaptionsOnly,
  namesOf,
  SUMMARY_MAX,
  textAt,
} from "./helpers.ts";

/**
 * Null is the stored form of "Off", so an edit that never set a source and one that turned it off
 * read alike.
 */
const SOURCES = choices([
  [null, "Off"],
  ["event", "This event"],
  ["folders", "Folders I pick"],
]);
const LAYOUTS = choices([
  ["full", "Full frame"],
  ["pip", "You in the corner"],
  ["split", "Split"],
]);

export const broll: Section = {
  id: "broll",
  title: "B-roll",
  role: "assistant editor",
  line: "Your assistant editor finds cutaways in your own footage",
  icon: "broll",
  summary,
  phrase,
  rows,
};

/** Only Final Cut has an event to read. Other editors read folders, also when the event was asked for. */
function sourceOf(spec: Spec, ctx: StudioContext): "event" | "folders" | null {
  // Nothing set means no cutaways. Any other value counts as folders unless it is "event" in a
  // Final Cut edit, so "event" with Premiere Pro gives "folders".
  const from = textAt(spec, "broll.from");
  if (!from) return null;
  return from === "event" && editorOf(spec, ctx) === "finalcut" ? "event" : "folders";
}

function summary(spec: Spec, ctx: StudioContext): string {
  // Asked before the source, because captions only adds no cutaways even when the spec still holds
  // a source from earlier.
  if (isCaptionsOnly(spec)) return "None with captions only";
  const source = sourceOf(spec, ctx);
  if (!source) return "Off";
  // The corner layout is said only for Final Cut. Elsewhere the row below explains that cutaways
  // play full frame, and the summary must not promise otherwise.
  const isInCorner = editorOf(spec, ctx) === "finalcut" && textAt(spec, "broll.layout") === "pip";
  const from = source === "event" ? "From this event" : foldersSaid(namesOf(ctx.picked?.broll));
  return shorten(isInCorner ? `${from}, you in the corner` : from, SUMMARY_MAX);
}

/**
 * Three folders read "From 3 folders", one is called by its name, and none yet reads "From folders
 * you pick".
 */
function foldersSaid(folders: readonly string[]): string {
  if (folders.length > 1) return `From ${folders.length} folders`;
  return folders[0] ? `From ${folders[0]}` : "From folders you pick";
}

/**
 * Empty when the edit gets no cutaways, whether turned off or ruled out by captions only, so
 * nothing is said of them.
 */
function phrase(spec: Spec, ctx: StudioContext): string {
  const source = isCaptionsOnly(spec) ? null : sourceOf(spec, ctx);
  if (!source) return "";
  return source === "event" ? "cutaways from this event" : "cutaways from your footage";
}

function rows(spec: Spec, ctx: StudioContext): Row[] {
  const editor = editorOf(spec, ctx);
  // Null for Final Cut, otherwise the editor's name. It serves both as the test for holding a
  // choice and as the name in the reason.
  const other = editor === "finalcut" ? null : EDITOR_LABELS[editor];
  const from = textAt(spec, "broll.from");
  // False or the reason itself, so it can be handed to `heldFor` and also tested when the folder
  // row is left out.
  const captionsOnly = isCaptionsOnly(spec) && "Captions only adds no cutaways";
  const folders = namesOf(ctx.picked?.broll);
  // The count is put in front only from two folders on: "2 folders: Beach, Town", but just "Beach"
  // for one. In the row the strings are joined before `||` is applied, so no folders gives null.
  const chosen = folders.length > 1 ? `${folders.length} folders: ` : "";
  // Shares the path "broll.from" with the first row; `pick` is what makes it open a choice of
  // folders.
  const pickRow: Row = {
    id: "folders",
    label: "Folders",
    kind: "choose",
    path: "broll.from",
    value: from,
    pick: "broll",
    chosen: chosen + folders.join(", ") || null,
    note: folders.length > 0 ? undefined : "Choose them before you show the plan",
  };
  // An unset layout shows as "full". Holds work on two levels: single layouts have their own
  // reasons, and the whole row is held while there are no cutaways to lay out.
  const layoutRow: Row = {
    id: "layout",
    label: "Layout",
    kind: "segmented",
    path: "broll.layout",
    value: textAt(spec, "broll.layout") ?? "full",
    options: holding(LAYOUTS, (layout) => {
      if (layout === "pip")
        return (
          other && `Only Final Cut Pro takes this layout; ${other} plays each cutaway full frame`
        );
      if (layout !== "split") return null;
      return ctx.editorOnly
        ? "A split screen isn’t in this version"
        : "A split screen waits on a check on a Mac";
    }),
    held: heldFor(captionsOnly || (!from && "Turn cutaways on first")),
  };
  // The folder row follows the source as resolved by `sourceOf`, not as stored, so it also appears
  // when "event" was asked for in an editor that can't read one. The layout row needs its field in
  // the spec.
  return [
    {
      id: "from",
      label: "Cutaways",
      kind: "segmented",
      path: "broll.from",
      value: from,
      options: holding(
        SOURCES,
        (source) =>
          source === "event" && other && `${other} has no Final Cut event to read; pick folders`,
      ),
      held: heldFor(captionsOnly),
      note: "Only your own clips, shown to you first; only those you accept go in",
    },
    ...(!captionsOnly && sourceOf(spec, ctx) === "folders" ? [pickRow] : []),
    ...(hasField(spec, "broll.layout") ? [layoutRow] : []),
  ];
}
