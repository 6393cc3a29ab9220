/**
 * NAME     context: what the Studio's page needs to know of this computer and the edit
 * PURPOSE  A capability that was not read is absent, and the page holds the controls that need it.
 * SCOPE    createStudioContext. It only reads, and never rejects.
 */
import { basename } from "node:path";
import { JOB_EDITORS } from "#main/jobs/video-options/index.ts";
import { OPTION_SETS } from "#main/jobs/video-options/option-sets.ts";
import type { Platform } from "#main/platform/types.ts";
import { attempt } from "#main/shared/errors.ts";
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { EditorId } from "#main/shared/video-wire.ts";
import type { StudioCaps, StudioContext } from "#page/lib/edit-studio/sections/contract.ts";
import { ZOOM_TITLE_PROVEN } from "../gates/cards/zoom-title.ts";
import { FACE_ANCHOR_PROVEN, type SkinProof, zoomRooms } from "./motion-state.ts";

const MAX_FONTS = 2000;
const MAX_STAND_INS = 16;
const MAX_TITLE = 60;
/**
 * Three to twelve small letters. Anything else, an empty answer included, gives way to
 * "turquoise".
 */
const SKIN = /^[a-z]{3,12}$/;
/** The one version of Final Cut's XML that can hold Voice Isolation. */
const ISOLATION_VERSION = "1.11";

/** Any field can be missing. */
export interface ContextSeed {
  editor?: unknown;
  name?: unknown;
  /** The recording's path. The page gets only its name. */
  file?: unknown;
  /** How many other recordings are edited the same way. */
  others?: number;
  source?: unknown;
  /** The Final Cut Pro that the edit goes into. */
  finalCut?: unknown;
  editorOnly?: unknown;
}

/**
 * A reader may answer at once or later, and null means that it has nothing to tell.
 */
type Later<T> = Promise<T | null> | T | null;
/**
 * The reason is more than a message: captionTitleCaps looks for certain words in it.
 */
export type TitleAnswer = { ok: true; template: unknown } | { ok: false; reason: string };

/** A reader that is missing or fails leaves its capability out. */
export interface ContextReaders {
  editors?: () => readonly string[];
  reduceMotion?: () => boolean;
  fonts?: () => Later<readonly string[]>;
  /** The user's own zoom title. */
  zoomTemplate?: () => Later<UnknownRecord>;
  captionTitle?: (asked: {
    want: { kind: "finalcut" } | { kind: "pack"; item: number };
    appPath: string | null;
  }) => Later<TitleAnswer>;
  skinProof?: (asked: { finalCut: unknown }) => Later<SkinProof>;
  colourHarvest?: () => Later<object>;
  lumetri?: () => Later<boolean>;
  voiceTools?: () => Later<{ isolation: string | null }>;
  soundEffects?: (want: "both") => Later<{ effects: Partial<Record<"whoosh" | "hit", unknown>> }>;
  skin?: () => string;
}

export interface ContextDeps extends ContextReaders {
  platform: { video: Pick<Platform["video"], "outsideEditors" | "fontStandIns"> };
  /** The owner's rulings on the editors' own features. */
  rulings: { native: string; resolve: string };
  skinCheckOff?: boolean;
}

export interface StudioContextReader {
  build(seed: ContextSeed): Promise<StudioContext>;
}

/**
 * Facts that can be had at once are worked out first, and the capabilities are awaited last
 * because their readers may take time. The chosen editor decides which of those readers are asked.
 */
export function createStudioContext(deps: ContextDeps): StudioContextReader {
  return {
    async build(seed) {
      // An unknown or missing editor becomes Final Cut, so the steps below always have a known
      // one.
      const editor = JOB_EDITORS.find((known) => known === seed.editor) ?? "finalcut";
      const source = sourceOf(seed.source);
      // A true or false in the seed wins, even over what the system offers. Otherwise only an
      // empty list of outside editors counts; a list that is missing doesn't.
      const isEditorOnly =
        typeof seed.editorOnly === "boolean"
          ? seed.editorOnly
          : attempt(() => deps.platform.video.outsideEditors()?.length === 0) === true;
      const standIns = fontStandIns(deps);
      const skin = attempt(() => deps.skin?.()) ?? "";
      return {
        editor,
        editors: isEditorOnly ? [] : editorsOf(deps),
        ...(isEditorOnly && { editorOnly: true }),
        ...(standIns && { fontStandIns: standIns }),
        file: { name: nameOf(seed) },
        source,
        sets: OPTION_SETS,
        reduceMotion: attempt(() => deps.reduceMotion?.()) === true,
        skin: SKIN.test(skin) ? skin : "turquoise",
        caps: await readCaps(deps, { editor, seed, source }),
      };
    },
  };
}

/**
 * Numbers may come as text: "1920" becomes 1920. Zero and negative values become null, so the page
 * never gets a size it can't divide by. The frame rate stays text, and a numeric one becomes null.
 */
function sourceOf(given: unknown) {
  const { width, height, duration_s, fps }: UnknownRecord = isRecord(given) ? given : {};
  const positive = (value: unknown) => {
    const number = typeof value === "string" && value ? Number(value) : value;
    return isNumber(number) && number > 0 ? number : null;
  };
  return {
    width: positive(width),
    height: positive(height),
    duration_s: positive(duration_s),
    fps: typeof fps === "string" ? fps : null,
  };
}

const isText = (value: unknown): value is string => typeof value === "string" && value !== "";

/**
 * The file's name goes before the given name. "/clips/Boat.mov" with 2 others reads "Boat.mov and
 * 2 more".
 */
function nameOf({ file, name, others = 0 }: ContextSeed): string {
  const own = isText(file) ? basename(file) : isText(name) ? name : "Your recording";
  return others > 0 ? `${own} and ${others} more` : own;
}

function editorsOf({ editors }: ContextReaders): readonly EditorId[] {
  const listed = attempt(() => editors?.());
  // Filtering the known editors, not the listed ones, keeps their fixed order and drops unknown
  // names. Without a list all known editors are offered, while an empty list offers none.
  return listed ? JOB_EDITORS.filter((known) => listed.includes(known)) : JOB_EDITORS;
}

function fontStandIns({ platform }: ContextDeps): Record<string, string> | null {
  // The cut to 16 comes after the filter, so unusable pairs take up no places.
  const pairs = [...(attempt(() => platform.video.fontStandIns()) ?? [])]
    .filter(([font, standIn]) => isText(font) && isText(standIn))
    .slice(0, MAX_STAND_INS);
  return pairs.length > 0 ? Object.fromEntries(pairs) : null;
}

/** Each reader is asked only where its answer counts, and all at once. */
async function readCaps(
  deps: ContextDeps,
  facts: { editor: EditorId; seed: ContextSeed; source: ReturnType<typeof sourceOf> },
): Promise<StudioCaps> {
  const { editor, seed, source } = facts;
  const isFinalCut = editor === "finalcut";
  const finalCut = isRecord(seed.finalCut) ? seed.finalCut : null;
  // Final Cut's own title is asked for only with this path. The pack's title is asked for without
  // it too, and then gets null.
  const appPath = isText(finalCut?.["appPath"]) ? finalCut["appPath"] : null;
  const pack = { kind: "pack", item: 1 } as const;
  // The names match the answers below by position alone, so a reader that is added or moved must
  // change place in both lists.
  const [fonts, zoomTitle, subtitle, packTitle, proof, harvest, lumetri, voice, effects] =
    await Promise.all([
      answer(() => deps.fonts?.()),
      answer(() => (isFinalCut ? deps.zoomTemplate?.() : null)),
      answer(() =>
        isFinalCut && appPath ? deps.captionTitle?.({ want: { kind: "finalcut" }, appPath }) : null,
      ),
      answer(() => (isFinalCut ? deps.captionTitle?.({ want: pack, appPath }) : null)),
      answer(() => (isFinalCut && finalCut ? deps.skinProof?.({ finalCut }) : null)),
      hasHarvest(isFinalCut ? deps.colourHarvest : undefined),
      answer(() => (editor === "premiere" ? deps.lumetri?.() : null)),
      answer(() => (isFinalCut ? deps.voiceTools?.() : null)),
      answer(() => (isFinalCut ? deps.soundEffects?.("both") : null)),
    ]);
  // Worked out from the recording's size and not from the editor, so other editors get the rooms
  // as well.
  const rooms = zoomRooms(source);
  const captionTitle = captionTitleCaps(subtitle, packTitle);
  // A zoom title without a usable name is still reported, with an empty name. A long one is
  // trimmed first and then cut to 60 characters.
  const title = isText(zoomTitle?.["name"]) ? zoomTitle["name"].trim().slice(0, MAX_TITLE) : "";
  // Spreading null adds no key, which is how an unread capability stays absent. Where false is an
  // answer of its own, as for lumetri and lutKeys, the test is against null, because a plain truth
  // test would lose it. An empty font list is truthy and stays.
  return {
    faceAnchorProven: FACE_ANCHOR_PROVEN,
    nativeRuling: deps.rulings.native,
    resolveRuling: deps.rulings.resolve,
    ...(fonts && { fonts: fonts.filter(isText).slice(0, MAX_FONTS) }),
    ...(rooms && { zoomRooms: rooms }),
    ...(zoomTitle && { zoomTitle: { name: title, proven: ZOOM_TITLE_PROVEN } }),
    ...(captionTitle && { captionTitle }),
    ...(proof && { skinProof: { ...proof, ran: proof.ran === true } }),
    ...(isFinalCut && deps.skinCheckOff && { skinCheckOff: true }),
    ...(harvest !== null && { lutKeys: harvest }),
    ...(lumetri !== null && { lumetri }),
    ...(voice && { voiceIsolation: voice.isolation === ISOLATION_VERSION }),
    ...(effects && {
      soundEffects: { whoosh: !!effects.effects.whoosh, hit: !!effects.effects.hit },
    }),
  };
}

/** Null when nothing was read. */
async function answer<T>(read: () => Later<T> | undefined): Promise<T | null> {
  try {
    // The await must be inside the try: if the promise were returned as it is, its rejection would
    // pass the catch and make Promise.all fail for all readers. A missing reader gives undefined,
    // which becomes null, while false is kept.
    return (await read()) ?? null;
  } catch {
    return null;
  }
}

/** No harvest is an answer too. Null when it couldn't be read. */
async function hasHarvest(read: ContextReaders["colourHarvest"]): Promise<boolean | null> {
  // No reader, or another editor than Final Cut, means that nothing was asked, and lutKeys is left
  // out.
  if (!read) return null;
  try {
    const harvest = await read();
    // A null harvest gives false here, not null: it was read and holds no custom LUT.
    return isRecord(harvest) && isRecord(harvest["custom_lut"]);
  } catch {
    return null;
  }
}

/** Returns null when neither is known. */
export function captionTitleCaps(
  subtitle: TitleAnswer | null,
  pack: TitleAnswer | null,
): NonNullable<StudioCaps["captionTitle"]> | null {
  // Matches on the wording of the reason, so a reader that words its refusal anew must be changed
  // together with these phrases. A refusal for another reason leaves the title out, as unknown.
  const isMissing = (found: TitleAnswer | null, ...words: string[]) =>
    found?.ok === false && words.some((word) => found.reason.includes(word));
  const caps: NonNullable<StudioCaps["captionTitle"]> = {};
  // The two titles are judged apart, so one can be known while the other is absent.
  if (subtitle?.ok) caps.subtitle = wasSeen(subtitle.template) ? "seen" : "unseen";
  else if (isMissing(subtitle, "not in this version", "was not found")) caps.subtitle = "missing";
  if (pack?.ok) caps.pack = "found";
  else if (isMissing(pack, "no caption pack is installed")) caps.pack = "missing";
  return Object.keys(caps).length > 0 ? caps : null;
}

/** The title's animation was seen set in one of the user's own projects. */
function wasSeen(template: unknown): boolean {
  // Each level is checked before the next is read, so a template of another shape counts as unseen
  // and doesn't throw.
  const controls = isRecord(template) ? template["controls"] : null;
  const animation = isRecord(controls) ? controls["animation"] : null;
  const state = isRecord(animation) ? animation["verified"] : null;
  // Either of these two marks is enough; another value, or none, leaves the title "unseen".
  return state === "used" || state === "round-trip";
}
