/**
 * NAME     types: what one installed video editor offers, as read from its files
 * NOTES    A catalog is never changed in place. A change of its shape raises `CATALOG_V`.
 */
import type { UnknownRecord } from "#main/shared/values.ts";
import type { EditorId } from "#main/shared/video-wire.ts";

export const CATALOG_V = 1;

export interface EditorCatalog {
  v: number;
  editor: EditorId;
  /** Not set for Final Cut Pro. */
  installed?: boolean;
  /** Why DaVinci Resolve is not installed, as far as the catalog could tell. */
  why?: string | null;
  bundle: string | null;
  app: EditorIdentity | null;
  lang?: string;
  arch?: string;
  built_at: string;
  commands: CatalogCommand[];
  templates: CatalogTemplate[];
  plugins: UnknownRecord;
  luts?: CatalogLut[];
  features?: UnknownRecord;
  problems: { what: string; why: string; file?: string }[];
  fingerprint: string | null;
  /** Of everything but itself and the time of the build. */
  hash: string;
  /** The day on which live menus were laid over it. */
  menus_seen_at?: string;
  fcpxml?: {
    dtd_dir: string;
    versions: string[];
    write_default: string | null;
    dtds: UnknownRecord;
  };
  presets?: { effects: string[]; export: string[] };
  loops?: CatalogLoops | null;
  share?: { destinations: ShareDestination[]; from: string; default_mark: string | null };

  // Premiere Pro's own.
  installs?: { bundle: string; path: string; version: string | null; beta: boolean }[];
  effects?: PanelList;
  transitions?: PanelList;
  /** The panel inside Premiere Pro that could place templates and effects. */
  panel?: { state: string; will: string[] };
  delivery?: {
    /** The project formats that this install opens. */
    project: ("xmeml" | "otio")[];
    captions: "srt"[];
    via: "operator-import";
    new_sequence_only: boolean;
  };

  // DaVinci Resolve's own.
  edition?: ResolveEdition;
  /** How the last question for the edition ended. */
  probe?: { ran: boolean; why: string | null };
  /** What it takes in. */
  interchange?: {
    timeline: readonly string[];
    captions: readonly string[];
    luts: readonly string[];
  };
  api?: ResolveApi | null;
  template_packs?: { name: string; uid: string; source: string; packed: true }[];
}
/** Only a panel inside the editor can list these. */
export interface PanelList {
  from: "panel";
  state: "needs-panel";
  items: never[];
}

/** An edition is proven only when its source is the product name that Resolve itself gave. */
export interface ResolveEdition {
  value: "studio" | "free" | "unknown";
  source: "product-name" | "none";
  product: string | null;
  version: string | null;
  /** The day. */
  at: string | null;
}
/** The functions that the scripting documents of this install list. */
export interface ResolveApi {
  /** The name of the documentation file. */
  docs: string | null;
  stubs: string[];
  classes: ApiClass[];
  methods_total: number;
  verified: "static";
}
export interface ApiClass {
  name: string;
  methods: ApiMethod[];
}
export interface ApiMethod {
  name: string;
  args: string;
  returns: string | null;
  deprecated: boolean;
  unsupported: boolean;
  from: ("docs" | "stub")[];
}

export interface EditorIdentity {
  path: string;
  name: string | null;
  version: string | null;
  build: string | null;
  /** Premiere Pro's release. */
  year?: number | null;
  [more: string]: unknown;
}
export interface Sighting {
  how: "static" | "ax-menu";
  /** The day, for a live menu. */
  at?: string;
}
export interface CatalogCommand {
  id: string;
  name?: string;
  /** Where the menus show another title. */
  menu_title?: string;
  keys: string | null;
  glyphs?: string | null;
  menu: string[] | null;
  enabled: boolean | null;
  verified: Sighting;
  [more: string]: unknown;
}
export interface ShareDestination {
  name: string;
  is_default: boolean;
  verified: Sighting;
  [more: string]: unknown;
}

export type TemplateKind = "title" | "effect" | "generator" | "transition";
/** How far a control's key is proven, weakest first. A state only rises. */
export type ControlState = "unverified" | "candidate" | "used" | "round-trip";
export interface CatalogControl {
  name: string;
  /** Absent for Premiere Pro, whose controls have no key. */
  key?: string | null;
  verified: ControlState;
  /** A text only for DaVinci Resolve. */
  default?: number | string;
  choices?: string[];
  [more: string]: unknown;
}
export interface CatalogTemplate {
  kind: TemplateKind | "graphic";
  uid: string | null;
  uid_seen?: "stored" | "derived" | null;
  name: string;
  source: string;
  pack?: string | null;
  category?: string | null;
  file_sha?: string | null;
  fonts_missing?: string[] | null;
  controls: CatalogControl[];
  [more: string]: unknown;
}

export interface FxPlugIn {
  name: string;
  uuid: string | null;
  group: string | null;
  /** Of the extension. */
  bundle: string;
  version: string | null;
  path: string | null;
  verified: "static";
}
export interface AudioUnit {
  name: string;
  vendor?: string;
  type: string;
  subtype: string;
  mfr: string;
  version: string | null;
  /** "system": only the system's registry lists it. */
  source: "component" | "system";
  bundle: string | null;
  registered?: true;
  /** Final Cut offers it as an effect. */
  fcp_effect: boolean;
  verified: "static";
}
/** DaVinci Resolve's have a name, a pack and a source only. */
export interface CatalogLut {
  name: string;
  pack: string | null;
  source: string;
  file?: string;
  format?: string;
  input?: LutInput | null;
  dimension?: "3d" | "1d";
  size?: number;
  title?: string;
  verified?: "static";
  problem?: string;
}
/** The colour encoding that a LUT expects, and the part of its name that says so. */
export interface LutInput {
  encoding: string;
  evidence: string;
}
export interface LoopPack {
  vendor: string | null;
  name: string;
  root: string;
  files: number;
  categories: { name: string; files: number }[];
}
export interface CatalogLoops {
  roots: string[];
  files: number;
  truncated: boolean;
  packs: LoopPack[];
}
