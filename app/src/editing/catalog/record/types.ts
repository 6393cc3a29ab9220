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
}
export interface EditorIdentity {
  path: string;
  name: string | null;
  version: string | null;
  build: string | null;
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
  key: string | null;
  verified: ControlState;
  default?: number;
  choices?: string[];
  [more: string]: unknown;
}
export interface CatalogTemplate {
  kind: TemplateKind | "graphic";
  uid: string | null;
  uid_seen?: "stored" | "derived" | null;
  name: string;
  source: string;
  pack: string | null;
  category: string | null;
  file_sha?: string;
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
export interface CatalogLut {
  name: string;
  pack: string | null;
  source: string;
  file: string;
  format: string;
  input: LutInput | null;
  dimension?: "3d" | "1d";
  size?: number;
  title?: string;
  verified: "static";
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
