/**
 * NAME     contract: what each section page of the Edit Studio gives, and what it reads
 * PURPOSE  The main process builds the context, the pages answer from it, and the view model draws the answers.
 * SCOPE    Types only
 * NOTES    A page never writes the spec. A row names the field that a change of it sets.
 */
import type { EditorId } from "#page/lib/video-lane/edit-rules.ts";
import type { PreviewLayer } from "../preview-layers.ts";

export type SectionId =
  | "cuts"
  | "captions"
  | "titles"
  | "zoom"
  | "sound"
  | "music"
  | "colour"
  | "skin"
  | "broll"
  | "clips"
  | "brand";

/** The edit's choices as the main process last sent them. Pages read its fields by their paths. */
export type Spec = object;

export interface Section {
  id: SectionId;
  title: string;
  /** The member of the video team whose page it is. */
  role: string;
  /** The card's first line. */
  line: string;
  icon: string;
  /** At most 40 characters. */
  summary(spec: Spec, ctx: StudioContext): string;
  /** The part's words in the sentence that describes the edit. Empty when it adds nothing. */
  phrase(spec: Spec, ctx: StudioContext): string;
  /** The most important first. */
  rows(spec: Spec, ctx: StudioContext): Row[];
  gallery?(spec: Spec, ctx: StudioContext): Tile[];
  /** The field that a tile without a path of its own sets. */
  galleryPath?: string;
  preview?(spec: Spec, ctx: StudioContext): PreviewLayer[];
  /** A line at the top of the card. Empty for none. */
  notice?(spec: Spec, ctx: StudioContext): string;
}

export type RowKind =
  | "segmented"
  | "menu"
  | "switch"
  | "stepper"
  | "text"
  | "tags"
  | "range"
  | "choose"
  | "slider";

/** Why something can't be used here, in words. */
export interface Held {
  why: string;
}

export interface Option {
  value: unknown;
  label: string;
  held?: Held | undefined;
}

export interface Row {
  /** Unique within the page. */
  id: string;
  label: string;
  kind: RowKind;
  /** A field of the spec, or `kit.` and one of the brand kit. */
  path: string;
  value?: unknown;
  options?: readonly Option[];
  held?: Held | undefined;
  note?: string | undefined;
  /** What the row's ⓘ tells. */
  more?: string | undefined;
  min?: number;
  /** Also a text's longest length, a list's most items and a stretch's latest end. */
  max?: number | undefined;
  step?: number;
  unit?: string;
  /** The longest item of a list. */
  chars?: number;
  placeholder?: string;
  /** The button that takes a stretch away. */
  clear?: string;
  item?: ListItem;
  /** A switch over one member of a set: the whole set with it and without it. */
  values?: { on: unknown; off: unknown };
  member?: string;
  /** What the main process can check once more. */
  retry?: readonly string[];
  pick?: "music" | "cameras" | "reference" | "broll";
  /** The names of what the main process's file panel took. */
  chosen?: string | null;
  /** The button's words on a row that asks the main process for something. */
  action?: string;
}

/** The row edits one item of a list field, and sends the whole list. */
export interface ListItem {
  list: readonly unknown[];
  /** -1 for an item that isn't there yet. */
  index: number;
  key: string | readonly [string, string];
  /** The other members of a new item. */
  base: object;
  /** The item goes when the row is emptied. */
  removable?: boolean;
}

export interface Tile {
  id: string;
  label: string;
  value: unknown;
  path?: string;
  selected?: boolean;
  held?: Held | undefined;
  isNew?: boolean;
}

/** What the main process knows of this computer, this edit and the account. */
export interface StudioContext {
  editor?: EditorId;
  /** The editors that this computer takes. */
  editors?: readonly EditorId[];
  /** This system has no outside editor: the edit is the app's own. */
  editorOnly?: boolean;
  /** The fonts of caption looks that this computer lacks, each with the one drawn instead. */
  fontStandIns?: Readonly<Record<string, string>>;
  file?: { name: string };
  source?: {
    width?: number | null;
    height?: number | null;
    duration_s?: number | null;
    /** "25" or "30000/1001" */
    fps?: string | null;
    /** The recording's colour encoding. */
    encoding?: string | null;
  };
  /** The values that each option of an edit takes. */
  sets?: Readonly<Record<string, readonly string[]>>;
  reduceMotion?: boolean;
  /** The character's colour. */
  skin?: string;
  caps?: StudioCaps;
  /** Null without a signed-in account. */
  kit?: BrandKitView | null;
  picked?: {
    music?: string;
    cameras?: readonly string[];
    reference?: string;
    broll?: readonly string[];
  };
  /** The Studio shows an edit that was made. */
  made?: boolean;
}

/** What this computer and the editor can carry. A fact that wasn't read is absent. */
export interface StudioCaps {
  fonts?: readonly string[];
  captionTitle?: { subtitle?: "seen" | "unseen" | "missing"; pack?: "found" | "missing" };
  /** By the edit's shape. */
  zoomRooms?: Readonly<Record<string, ZoomRoom>>;
  zoomTitle?: { name: string; proven: boolean };
  skinProof?: SkinProofStatus;
  skinCheckOff?: boolean;
  lutKeys?: boolean;
  lumetri?: boolean;
  voiceIsolation?: boolean;
  soundEffects?: { whoosh: boolean; hit: boolean };
  faceAnchorProven?: boolean;
  /** "no" switches Final Cut's own features off. */
  nativeRuling?: string;
  /** "no" switches Resolve's own steps off. */
  resolveRuling?: string;
}

export interface ZoomRoom {
  room: boolean;
  out: { width: number; height: number };
  /** The closest zoom that the recording's pixels allow. */
  cap?: number;
}

/** Where the one-time check of the skin touch-up in Final Cut stands. */
export interface SkinProofStatus {
  ran: boolean;
  masks?: string | null;
  proven?: readonly string[];
  held?: readonly { what?: string }[];
  retry?: readonly string[];
}

/** Names of files, never their folders. */
export interface BrandKitView {
  logo: { name: string; corner: string; size: string; opacity: number } | null;
  intro: { name: string } | null;
  outro: { name: string } | null;
  fonts: { title: string | null; caption: string | null };
  colours: readonly string[];
  captionLook: { style: string; position: string | null; sizePct: number | null } | null;
  defaults: { aspect: string | null; level: string | null; mood: string | null };
  /** The kit's fields that new edits take. */
  carries: readonly string[];
}
