/**
 * NAME     captions: how the words look, move and are spelled
 * PURPOSE  What this editor, this computer or this edit can't carry is held with the reason.
 */
import { isRecord, type UnknownRecord, valueAt } from "#page/lib/common/records.ts";
import { CAPTION_ANIMATIONS } from "#page/lib/video-lane/edit-rules.ts";
import { CAPTION_STYLES } from "../looks/caption-styles.ts";
import { EditStudioLookPreview } from "../looks/look-preview.ts";
import type { PreviewLayer } from "../preview-layers.ts";
import { shorten } from "../text.ts";
import { EditStudioCaptionsMore } from "./captions-more.ts";
import {
  ANIMATIONS,
  AUDIENCES,
  GLOWS,
  LETTERS,
  LOOK_LABELS,
  MOTIONS,
  POSITIONS,
  SCRIPTS,
  SHADOWS,
  TITLES,
  WHY,
  WORD_BOXES,
} from "./captions-tables.ts";
import type { Option, Row, Section, Spec, StudioContext, Tile } from "./contract.ts";
import {
  choices,
  editorOf,
  hasField,
  heldFor,
  holding,
  isOn,
  listAt,
  NOT_HERE,
  SUMMARY_MAX,
  textAt,
} from "./helpers.ts";

/**
 * Pixel sizes for laying out the preview in a chosen shape. "source" has no entry, so the
 * recording's own size is used for it.
 */
const FRAMES: ReadonlyMap<string, { width: number; height: number }> = new Map([
  ["16:9", { width: 1920, height: 1080 }],
  ["9:16", { width: 1080, height: 1920 }],
  ["1:1", { width: 1080, height: 1080 }],
  ["4:5", { width: 1080, height: 1350 }],
]);

export const captions = {
  id: "captions",
  title: "Captions",
  role: "captioner",
  line: "Your captioner sets how the words look and move",
  icon: "captions",
  galleryPath: "captions.look",
  summary,
  phrase,
  rows,
  gallery,
  preview,
  overridesOf,
  LOOK_LABELS,
  WHY,
} satisfies Section & Record<string, unknown>;

/**
 * A missing look counts as "clean" everywhere on this page, so "none" has to be stored to turn
 * captions off.
 */
const lookOf = (spec: Spec): string => textAt(spec, "captions.look") ?? "clean";
/**
 * A look without a label also reads "Clean", whereas the gallery shows its id.
 */
const lookLabel = (spec: Spec): string => LOOK_LABELS.get(lookOf(spec)) ?? "Clean";
/** The look lights each word as it is spoken. */
const isLit = (spec: Spec): boolean => Boolean(CAPTION_STYLES.get(lookOf(spec))?.highlight);

function summary(spec: Spec): string {
  if (lookOf(spec) === "none") return "Off";
  // Without an animation the empty key finds nothing, and the filter below drops the gap, so the
  // summary is the look's name alone.
  const moving = CAPTION_ANIMATIONS.get(textAt(spec, "captions.animate") ?? "");
  return shorten([lookLabel(spec), moving].filter(Boolean).join(", "), SUMMARY_MAX);
}

/**
 * Empty when captions are off, so that nothing is said of them.
 */
function phrase(spec: Spec): string {
  return lookOf(spec) === "none" ? "" : `${lookLabel(spec).toLowerCase()} captions`;
}

/**
 * Built from the styles themselves, so each tile but the last has a style behind it. "none" isn't
 * a style and is added at the end.
 */
function gallery(): Tile[] {
  return [...CAPTION_STYLES.keys(), "none"].map((look) => ({
    id: look,
    label: LOOK_LABELS.get(look) ?? look,
    value: look,
  }));
}

/**
 * Gives the preview card one caption layer, or no layer when captions are off. The user's changes
 * go through `overridesOf` first, so the picture follows the same rules as the finished captions.
 */
function preview(
  spec: Spec,
  { source, reduceMotion, fontStandIns }: StudioContext,
): PreviewLayer[] {
  const look = lookOf(spec);
  if (look === "none") return [];
  // Used only when both sides are known and not zero; the frame is left undefined otherwise.
  const recorded = source?.width && source.height ? source : undefined;
  const drawn = EditStudioLookPreview.previewOf(look, overridesOf(valueAt(spec, "captions")), {
    frame: FRAMES.get(textAt(spec, "shape.aspect") ?? "") ?? recorded,
    reduceMotion,
    fontStandIns,
  });
  return [{ kind: "caption", look, lookLabel: lookLabel(spec), ...drawn }];
}

/** The user's changes of the look, as the video engine takes them. "none" takes the look's own away. */
export function overridesOf(given: unknown): UnknownRecord {
  // Anything but a record counts as no changes, so a spec without captions gives an empty object.
  const spec = isRecord(given) ? given : {};
  const { position, uppercase, motion, shadow, glow, wordBox, lines, speakers } = spec;
  // Null in the result is an order to remove; a missing key leaves the look as it is. Dropping the
  // nulls would bring the look's own motion, shadow or glow back.
  const unlessNone = (value: unknown) => (value === "none" ? null : value);
  // Each field is added only when it holds a real choice. Given motion "none", uppercase false and
  // shadow null, the result has motion null and uppercase false, and no shadow key. The booleans
  // are tested by type because false must get through, while `speakers` is passed on only when
  // true.
  return {
    ...(position ? { position } : {}),
    ...(typeof uppercase === "boolean" && { uppercase }),
    ...(motion ? { motion: unlessNone(motion) } : {}),
    ...(shadow ? { shadow: unlessNone(shadow) } : {}),
    ...(glow ? { glow: unlessNone(glow) } : {}),
    ...(typeof wordBox === "boolean" && { hotBox: wordBox }),
    ...((lines === 1 || lines === 2) && { lines }),
    ...(speakers === true && { speakers }),
  };
}

function rows(spec: Spec, ctx: StudioContext): Row[] {
  // False or the reason. In `row` it goes before a row's own reason, so with captions off the rows
  // built there all say the same thing.
  const off = lookOf(spec) === "none" && WHY.off;
  const isFinalCut = editorOf(spec, ctx) === "finalcut";
  const isTranslated = Boolean(textAt(spec, "captions.burnLang"));

  /** A row of one field of the captions. */
  const row = (
    id: string,
    label: string,
    kind: Row["kind"],
    more: Partial<Row> & { why?: string | false } = {},
  ): Row => {
    // `why` is taken out so that it doesn't end up as a field of the row. The rest is spread last,
    // which lets a caller replace the value read from the spec, as the glossary and pack rows do.
    const { why = false, ...rest } = more;
    const path = `captions.${id}`;
    const value = kind === "switch" ? isOn(spec, path) : (valueAt(spec, path) ?? null);
    return { id, label, kind, path, value, held: heldFor(off || why), ...rest };
  };
  const choice = (id: string, label: string, options: readonly Option[], why?: string | false) =>
    row(id, label, "segmented", { options, ...(why && { why }) });
  const menu = (id: string, label: string, options: readonly Option[]) =>
    row(id, label, "menu", { options });
  /** Left out while the spec doesn't have the field. */
  const carried = (it: Row): Row[] => (hasField(spec, it.path) ? [it] : []);

  // These hold single choices within a row, each with its reason, while `why` holds the whole row.
  const animations = holding(ANIMATIONS, (animation) => whyNoAnimation(animation, spec, ctx));
  const titles = holding(TITLES, (title) => whyNoTitle(title, spec, ctx));
  // The look's own motion and "Still" stay free in every editor; only the choices that move
  // captions in need Final Cut.
  const motions = holding(
    MOTIONS,
    (motion) => !isFinalCut && motion !== null && motion !== "none" && WHY.movesIn,
  );
  // Rows wrapped in `carried` vanish when the spec has no such field; the others are always there,
  // held if need be. The title row is left out when only the editor is present. For key words the
  // translation reason is asked first, so it is the one given even when the look lights every word
  // too.
  return [
    choice("animate", "Words as they’re spoken", animations),
    ...(ctx.editorOnly ? [] : [choice("title", "Title that carries them", titles)]),
    ...(textAt(spec, "captions.title") === "pack" ? [packItemRow()] : []),
    ...carried(choice("position", "Where they sit", POSITIONS)),
    ...carried(choice("uppercase", "Letters", LETTERS)),
    ...carried(choice("motion", "How each caption comes in", motions)),
    ...carried(menu("shadow", "Shadow", SHADOWS)),
    ...carried(menu("glow", "Glow", GLOWS)),
    ...carried(choice("wordBox", "The spoken word", WORD_BOXES, !isLit(spec) && WHY.oneColour)),
    ...EditStudioCaptionsMore.captionRows(spec),
    row("font", "Font", "text", { max: 64, note: fontNote(ctx) }),
    row("keywords", "Light a key word in each caption", "switch", {
      why: isTranslated ? WHY.translated : isLit(spec) && WHY.allLit,
    }),
    row("emoji", "An emoji where one fits", "switch", { why: isTranslated && WHY.translated }),
    row("proofread", "Proofread every word", "switch"),
    ...carried(
      row("glossary", "Names always spelled right", "tags", {
        value: listAt(spec, "captions.glossary"),
        max: 100,
        chars: 121,
        placeholder: "A name, or heard=written",
        note: rewritesWords(spec) ? "Kept as you spell them" : `Not used yet: ${WHY.glossary}`,
      }),
    ),
    menu("burnLang", "Language on the picture", languagesOf(spec, "As spoken")),
    choice("script", "Written in", SCRIPTS),
    menu(
      "bilingual",
      "A second line in",
      languagesOf(spec, "None", textAt(spec, "captions.bilingual")),
    ),
    choice("audience", "Who reads them", AUDIENCES),
  ];

  // Usable in the list above because function declarations are hoisted. An unset item shows as 1,
  // the lowest the stepper allows.
  function packItemRow(): Row {
    const value = valueAt(spec, "captions.packItem") ?? 1;
    return row("packItem", "Look in the pack", "stepper", { value, min: 1, max: 10, step: 1 });
  }
}

/**
 * Gives the first reason against an animation, or null when it can be used. "highlight" is settled
 * before the editor is looked at, since it depends on the language and the look alone; the moving
 * ones need Final Cut and a title able to carry them.
 */
function whyNoAnimation(animation: unknown, spec: Spec, ctx: StudioContext): string | null {
  if (animation === null) return null;
  if (animation === "highlight") {
    if (textAt(spec, "captions.burnLang")) return WHY.translated;
    return isLit(spec) ? null : WHY.oneColour;
  }
  if (ctx.editorOnly) return NOT_HERE;
  if (editorOf(spec, ctx) !== "finalcut") return WHY.moves;
  // The chosen title decides what must be present: the caption pack when it was picked, Final
  // Cut's Subtitle in every other case, even if no title was chosen.
  return textAt(spec, "captions.title") === "pack" ? whyNoPack(ctx) : whyNoSubtitle(ctx);
}

function whyNoTitle(title: unknown, spec: Spec, ctx: StudioContext): string | null {
  if (title === null) return null;
  if (editorOf(spec, ctx) !== "finalcut") return WHY.finalCutOnly;
  if (title === "pack") return whyNoPack(ctx);
  // An unset animation counts as "highlight" here, so Final Cut's Subtitle is held with the
  // `plain` reason until a moving animation is picked.
  const animation = textAt(spec, "captions.animate") ?? "highlight";
  return animation === "highlight" ? WHY.plain : whyNoSubtitle(ctx);
}

/**
 * Only a pack known to be missing is held. When nothing is known about the computer the choice
 * stays open, unlike the Subtitle title below.
 */
const whyNoPack = ({ caps }: StudioContext): string | null =>
  caps?.captionTitle?.pack === "missing" ? WHY.noLook : null;

/** The setting counts only once a project of the user's own has shown it. */
function whyNoSubtitle({ caps }: StudioContext): string | null {
  // Three outcomes: "seen" allows it, "missing" says the title isn't there, and anything else,
  // including no answer yet, holds it as unseen.
  const subtitle = caps?.captionTitle?.subtitle;
  if (subtitle === "seen") return null;
  return subtitle === "missing" ? WHY.noTitle : WHY.unseen;
}

/**
 * The wording depends on whether the computer's fonts have been read: if so the check is spoken of
 * as done, if not it is put off until the plan is made.
 */
function fontNote({ caps, editorOnly }: StudioContext): string {
  const computer = editorOnly ? "PC" : "Mac";
  return caps?.fonts
    ? `Checked against the fonts on this ${computer}`
    : `Checked against this ${computer}’s fonts when the plan is made`;
}

/** Some pass writes the words anew, so the spelling of names matters. */
function rewritesWords(spec: Spec): boolean {
  // The recording counts as English when no language is set. Captions in "en" alone then need no
  // rewriting, but "en" and "de" together do, because "de" has to be translated.
  const spoken = textAt(spec, "language") ?? "en";
  return (
    isOn(spec, "captions.proofread") ||
    Boolean(textAt(spec, "captions.script") ?? textAt(spec, "captions.bilingual")) ||
    listAt(spec, "captions.languages").some((language) => language !== spoken)
  );
}

/** `chosen` may be a language that no captions of their own are in. */
function languagesOf(spec: Spec, none: string, chosen: string | null = null): Option[] {
  // The set removes repeats and keeps the first order. Adding `chosen` makes sure that a saved
  // second language still has an option to show: with captions in "en" and "de" chosen, the menu
  // offers none, "en" and "de". The codes serve as their own labels.
  const languages = new Set(listAt(spec, "captions.languages").map(String));
  if (chosen) languages.add(chosen);
  return choices([[null, none], ...[...languages].map((code) => [code, code] as const)]);
}
