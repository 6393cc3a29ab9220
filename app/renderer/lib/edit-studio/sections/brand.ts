/**
 * NAME     brand: the account's brand kit, kept across edits
 * NOTES    These rows set the kit, not the edit. Each says whether new edits take its choice.
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { capitalised } from "#page/lib/common/wording.ts";
import { MUSIC_MOODS } from "#page/lib/video-lane/music-moods.ts";
import type { BrandKitView, Option, Row, Section, Spec, StudioContext } from "./contract.ts";
import { LOOK_LABELS } from "./captions-tables.ts";
import { choices, heldFor, labelOf, SUMMARY_MAX } from "./helpers.ts";
import { LOUDNESS_TARGETS } from "./sound.ts";

/** As on the Captions page, but for one name. */
const LOOK_NAMES = new Map([...LOOK_LABELS, ["subtitle", "Film subtitle"]]);
/**
 * "none" is taken out because the kit's menu puts its own null entry first. "subtitle" gets its
 * new name above without moving, since setting a key that a Map already holds keeps its place.
 */
export const LOOKS = choices([...LOOK_NAMES].filter(([look]) => look !== "none"));
export const POSITIONS = choices([
  ["top", "Top"],
  ["middle", "Middle"],
  ["lower", "Lower third"],
  ["bottom", "Bottom"],
]);
/**
 * Null is the stored value for having no default. Put first, it heads each menu that includes it.
 */
const NONE = [null, "None"] as const;
export const SHAPES = choices([
  NONE,
  ["source", "As recorded"],
  ["16:9", "Widescreen 16:9"],
  ["9:16", "Vertical 9:16"],
  ["1:1", "Square 1:1"],
  ["4:5", "Portrait 4:5"],
]);
/**
 * Built on the Sound page's own targets, so a level added there appears here too.
 */
export const LEVELS = choices([NONE, ...LOUDNESS_TARGETS]);
export const MOODS = choices([
  NONE,
  ...MUSIC_MOODS.map((mood) => [mood, capitalised(mood)] as const),
]);
export const CORNERS = choices([
  ["top-left", "Top left"],
  ["top-right", "Top right"],
  ["bottom-left", "Bottom left"],
  ["bottom-right", "Bottom right"],
]);
export const SIZES = choices([
  ["small", "Small"],
  ["medium", "Medium"],
  ["large", "Large"],
]);

const FILE_NOTE = "Not in edits yet";
const FILE_HELD = "It goes into your edits once Final Cut is checked taking it on a Mac.";
export const SAVED_ONLY = "Saved; edits don’t use it yet";
const CARRIED = "New edits start with it";
/**
 * What the size stepper shows while no caption look is saved. The row is held then, so the number
 * is only a starting point.
 */
const USUAL_SIZE_PCT = 6;

/**
 * `satisfies` checks the object against Section yet keeps the exact types of the extra tables,
 * which other code can read through `brand`.
 */
export const brand = {
  id: "brand",
  title: "Brand kit",
  role: "finishing editor",
  line: "Your finishing editor keeps every edit in your own look",
  icon: "brand",
  summary,
  // Empty because the kit is no part of what this edit is said to do; its choices reach an edit
  // through other sections' fields.
  phrase: () => "",
  rows,
  notice,
  LOOKS,
  POSITIONS,
  SHAPES,
  LEVELS,
  MOODS,
  CORNERS,
  SIZES,
  FILE_NOTE,
  FILE_HELD,
  SAVED_ONLY,
} satisfies Section & Record<string, unknown>;

/**
 * Speaks up only when there is no kit. `rows` is empty in that case, so this sentence is what the
 * page has to show.
 */
function notice(_spec: Spec, { kit }: StudioContext): string {
  return kit ? "" : "Sign in to keep a brand kit";
}

/**
 * Names what is saved, in a fixed order. A kit with the bold pop look and a logo but no colours
 * reads "Bold pop captions, logo". Fonts, intro, outro and defaults aren't counted, so a kit
 * holding only those reads "Nothing saved yet".
 */
function summary(_spec: Spec, { kit }: StudioContext): string {
  if (!kit) return "Not available";
  const look = kit.captionLook && labelOf(LOOKS, kit.captionLook.style);
  const parts = [
    look && `${look} captions`,
    kit.logo && "logo",
    kit.colours.length > 0 && "colours",
  ];
  const saved = parts.filter(Boolean).join(", ");
  return saved ? cutText(capitalised(saved), SUMMARY_MAX) : "Nothing saved yet";
}

/**
 * Builds the page from the kit alone; the spec isn't read. Rows that refine a logo or a caption
 * look are held until there is one, and the notes tell which choices new edits take over.
 */
function rows(_spec: Spec, { kit }: StudioContext): Row[] {
  if (!kit) return [];
  const { logo, fonts, colours, captionLook, defaults } = kit;
  // `kit.carries` lists paths without the leading "kit.", so the row at "kit.defaults.aspect" asks
  // for "defaults.aspect". A path with the prefix would never match and the row would say it is
  // saved only.
  const noteFor = (path: string, carried = CARRIED) =>
    kit.carries.includes(path) ? carried : SAVED_ONLY;
  const noLogo = heldFor(!logo && "Choose a logo first");
  // Also used as a test below: while it holds, the place and size rows leave out their notes so
  // that the reason stands alone.
  const noLook = heldFor(!captionLook && "Choose a caption look first");
  // Path, value and note all come from the one `field`, so they can't point at different defaults.
  // `carried` replaces the usual note for a default that needs its own wording.
  const defaultRow = (
    id: string,
    label: string,
    field: keyof typeof defaults,
    options: readonly Option[],
    carried = CARRIED,
  ): Row => ({
    id,
    label,
    kind: "menu",
    path: `kit.defaults.${field}`,
    value: defaults[field],
    options,
    note: noteFor(`defaults.${field}`, carried),
  });
  // The rows come in reading order, with the logo's corner and size right after its file. No
  // colours join to an empty string, which becomes null so that the field counts as unset. The
  // last row stores nothing: its null value and `action` make it a button that puts the kit on
  // this edit.
  return [
    ...fileRows(kit, "logo", "Logo"),
    {
      id: "logoCorner",
      label: "Logo corner",
      kind: "menu",
      path: "kit.logo.corner",
      value: logo?.corner ?? null,
      options: CORNERS,
      held: noLogo,
    },
    {
      id: "logoSize",
      label: "Logo size",
      kind: "segmented",
      path: "kit.logo.size",
      value: logo?.size ?? null,
      options: SIZES,
      held: noLogo,
    },
    ...fileRows(kit, "intro", "Intro"),
    ...fileRows(kit, "outro", "Outro"),
    {
      id: "captionFont",
      label: "Caption font",
      kind: "text",
      path: "kit.fonts.caption",
      value: fonts.caption,
      max: 64,
      note: noteFor("fonts.caption"),
      more: "Checked against this Mac’s fonts.",
    },
    {
      id: "titleFont",
      label: "Title font",
      kind: "text",
      path: "kit.fonts.title",
      value: fonts.title,
      max: 64,
      note: SAVED_ONLY,
    },
    {
      id: "colours",
      label: "Brand colours",
      kind: "text",
      path: "kit.colours",
      value: colours.join(", ") || null,
      max: 60,
      placeholder: "#FF6A00, #1D1D1F",
      note: SAVED_ONLY,
      more: "Up to six, like #FF6A00.",
    },
    {
      id: "look",
      label: "Caption look",
      kind: "menu",
      path: "kit.captionLook.style",
      value: captionLook?.style ?? null,
      options: [...choices([NONE]), ...LOOKS],
      note: noteFor("captionLook.style"),
    },
    {
      id: "position",
      label: "Caption place",
      kind: "segmented",
      path: "kit.captionLook.position",
      value: captionLook?.position ?? null,
      options: POSITIONS,
      held: noLook,
      note: noLook ? undefined : noteFor("captionLook.position"),
    },
    {
      id: "size",
      label: "Caption size",
      kind: "stepper",
      path: "kit.captionLook.sizePct",
      value: captionLook?.sizePct ?? USUAL_SIZE_PCT,
      min: 2,
      max: 12,
      step: 1,
      unit: "%",
      held: noLook,
      note: noLook ? undefined : SAVED_ONLY,
      more: noLook ? undefined : "Per cent of the frame’s height.",
    },
    defaultRow("shape", "Shape", "aspect", SHAPES),
    defaultRow("level", "Loudness", "level", LEVELS),
    defaultRow("mood", "Music mood", "mood", MOODS, "When music plays, it starts with this mood"),
    {
      id: "apply",
      label: "This edit",
      kind: "choose",
      path: "kit.apply",
      value: null,
      action: "Use my kit",
      note: "Keeps what you set yourself",
      more: "Your kit’s look, font, shape, loudness and mood on this edit, except what you set yourself.",
    },
  ];
}

/** The page knows a file by its name only. The main process's own panel picks it. */
function fileRows(kit: BrandKitView, id: "logo" | "intro" | "outro", label: string): Row[] {
  // Null both without a file and for a file without a name; the button then says "Choose…" and no
  // remove row is given.
  const name = kit[id]?.name ?? null;
  const choose: Row = {
    id,
    label,
    kind: "choose",
    path: `kit.${id}`,
    value: name,
    action: name ? "Change…" : "Choose…",
    note: FILE_NOTE,
    more: FILE_HELD,
  };
  // A path of its own, such as "kit.clear-logo", tells removing apart from choosing at "kit.logo".
  // The id gets "-clear" for the same reason, as both rows are on the page together.
  const remove: Row = {
    id: `${id}-clear`,
    label: `Remove ${label.toLowerCase()}`,
    kind: "choose",
    path: `kit.clear-${id}`,
    value: null,
    action: "Remove",
  };
  return name ? [choose, remove] : [choose];
}
