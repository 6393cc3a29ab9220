/**
 * NAME     titles: chapters, a write-up, and texts on the picture
 * NOTES    A text keeps its place in the recording's own seconds, so no cut moves it.
 */
import { isRecord, type UnknownRecord } from "#page/lib/common/records.ts";
import { capitalised, listed } from "#page/lib/common/wording.ts";
import { EditStudioCaptionsMore } from "./captions-more.ts";
import type { ListItem, Row, Section, Spec, StudioContext } from "./contract.ts";
import { editorOf, heldFor, isOn, listAt, hasList } from "./helpers.ts";

/**
 * One sort of text the page can add, with the words for its row and the time span a new one starts
 * with.
 */
interface TextKind {
  kind: string;
  label: string;
  placeholder: string;
  /** Where a new one stands, in seconds of the recording. */
  from: number;
  to: number;
}

/**
 * The order here is the order of the rows. The freeze covers the list itself, not the objects in
 * it.
 */
export const TEXTS: readonly TextKind[] = Object.freeze([
  {
    kind: "headline",
    label: "Hook headline",
    placeholder: "A line at the top as it starts",
    from: 0,
    to: 3,
  },
  {
    kind: "overlay",
    label: "Text on screen",
    placeholder: "Words in the middle of the picture",
    from: 0,
    to: 3,
  },
  {
    kind: "lower-third",
    label: "Lower third",
    placeholder: "A name, low on the left",
    from: 1,
    to: 5,
  },
]);
/**
 * The shortest time a new text is given, in seconds, unless the recording itself is shorter.
 */
const MIN_TEXT_S = 2;

export const titles = {
  id: "titles",
  title: "Titles",
  role: "captioner",
  line: "Your captioner adds the words that sit on top",
  icon: "titles",
  summary,
  phrase,
  rows,
  TEXTS,
} satisfies Section & { TEXTS: readonly TextKind[] };

/**
 * Takes the number of texts instead of reading it, so that `phrase` can pass 0 for an editor that
 * takes no titles while `summary` still counts them.
 */
function partsOf(spec: Spec, texts: number): string[] {
  const parts = [
    isOn(spec, "outputs.chapters") && "chapters",
    isOn(spec, "outputs.write") && "a write-up",
    texts > 0 && (texts === 1 ? "a title" : `${texts} titles`),
  ];
  return parts.filter((part) => part !== false);
}

function summary(spec: Spec): string {
  // The fallback sits inside `capitalised`, so an empty list reads "None".
  return capitalised(listed(partsOf(spec, listAt(spec, "texts").length)) || "none");
}

function phrase(spec: Spec, ctx: StudioContext): string {
  const texts = takesNoTitles(spec, ctx) ? 0 : listAt(spec, "texts").length;
  return partsOf(spec, texts).join(" plus ");
}

const takesNoTitles = (spec: Spec, ctx: StudioContext): boolean =>
  editorOf(spec, ctx) === "premiere";

function rows(spec: Spec, ctx: StudioContext): Row[] {
  // Chapter dissolves can't work without chapters, so while they are on the chapter switch is held
  // and the reason takes the place of the note.
  const needsChapters = isOn(spec, "motion.chapterDissolves");
  return [
    {
      id: "chapters",
      label: "Chapter markers",
      kind: "switch",
      path: "outputs.chapters",
      value: isOn(spec, "outputs.chapters"),
      held: heldFor(needsChapters && "the dissolves at chapter changes need them"),
      note: needsChapters ? undefined : "Your editor marks where each part starts",
    },
    {
      id: "write",
      label: "A write-up for posting",
      kind: "switch",
      path: "outputs.write",
      value: isOn(spec, "outputs.write"),
      note: "A title and a description, in a text file beside the edit",
    },
    ...(hasList(spec, "texts") ? TEXTS.flatMap((kind) => textRows(kind, spec, ctx)) : []),
    ...EditStudioCaptionsMore.titleRows(spec, ctx),
  ];
}

/** The rows of the first text of a kind. Its words come first: they add it, and take it away. */
function textRows(kind: TextKind, spec: Spec, ctx: StudioContext): Row[] {
  const list = listAt(spec, "texts").filter(isRecord);
  // The index counts within the filtered list, so the two must travel together, as they do in
  // `item`. It is -1 while there is no text of this kind.
  const index = list.findIndex((text) => text["kind"] === kind.kind);
  const text: UnknownRecord | undefined = list[index];
  // Without any text of the kind this is -1, which is why the note asks for more than 0.
  const others = list.filter((other) => other["kind"] === kind.kind).length - 1;
  const held = heldFor(
    takesNoTitles(spec, ctx) && "Premiere Pro takes no titles from this edit yet",
  );
  const length = lengthOf(ctx);
  // Ties a row to one or more keys of one text in the list. `base` carries the kind and times a
  // new text begins with, and only the words row is removable.
  const item = (key: ListItem["key"], removable = false): ListItem => ({
    list,
    index,
    key,
    base: baseOf(kind, length),
    removable,
  });
  const words: Row = {
    id: kind.kind,
    label: kind.label,
    kind: "text",
    path: "texts",
    value: text?.["text"] ?? null,
    max: 120,
    placeholder: kind.placeholder,
    item: item("text", true),
    held,
    note: others > 0 ? `And ${others} more set by your words` : undefined,
  };
  // Role and times belong to an existing text, so until words have been given the words row stands
  // alone.
  if (!text) return [words];
  const role: Row = {
    id: "lower-third.sub",
    label: "Their role",
    kind: "text",
    path: "texts",
    value: text["sub"] ?? null,
    max: 80,
    placeholder: "A role under the name",
    item: item("sub"),
    held,
  };
  // Start and end are edited as one value, through both keys at once. The upper limit is undefined
  // while the recording's length is unknown.
  const moments: Row = {
    id: `${kind.kind}.when`,
    label: "Shows",
    kind: "range",
    path: "texts",
    value: { fromS: text["fromS"], toS: text["toS"] },
    min: 0,
    max: length,
    item: item(["fromS", "toS"]),
    held,
    note: "At these moments of your recording; a cut never moves it",
  };
  return [words, ...(kind.kind === "lower-third" ? [role] : []), moments];
}

/**
 * A missing or zero length becomes undefined, not 0, so that `baseOf` falls back to Infinity and
 * leaves the usual times alone.
 */
const lengthOf = ({ source }: StudioContext): number | undefined =>
  source?.duration_s && source.duration_s > 0 ? source.duration_s : undefined;

/** A new text of the kind, within the recording. */
function baseOf({ kind, from, to }: TextKind, length = Infinity): object {
  // The end is cut to the recording first, then the start moves back to leave MIN_TEXT_S, but
  // never below 0. A lower third (1 to 5) in a 2.5 second recording stands from 0.5 to 2.5; in a 1
  // second recording it stands from 0 to 1, shorter than the minimum.
  const toS = Math.min(to, length);
  return { kind, fromS: Math.max(0, Math.min(from, toS - MIN_TEXT_S)), toS };
}
