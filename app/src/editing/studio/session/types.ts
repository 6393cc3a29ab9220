/**
 * NAME     types: the session's record of the open edit, and what it asks of the rest of the app
 * NOTES    The record holds file paths and the user's words. The page sees only `StudioState`.
 */
import type { EditingLane } from "#main/editing/lane/index.ts";
import type { RenderRunner } from "#main/editing/render/runner/index.ts";
import type { EditSpec } from "#main/jobs/edit-spec/index.ts";
import type { Platform } from "#main/platform/types.ts";
import type { IssuedPaths } from "#main/services/security/issued-paths.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { RenderSpecWire } from "#main/shared/render-spec-wire.ts";
import type { StudioContext } from "#page/lib/edit-studio/sections/contract.ts";
import type {
  BedView,
  MadeEditView,
  Price,
  StudioState,
  VersionsView,
} from "#page/lib/edit-studio/studio-state.ts";
import type { BrandKitStore } from "../brand-kit/index.ts";
import type { StudioContextReader } from "../context.ts";
import type { StudioExport } from "../export/index.ts";
import type { LogoImage, ReadLogo } from "../logo-image.ts";
import type { StudioMedia } from "../media.ts";
import type { StudioPickers } from "../pickers.ts";
import type { StillsReader, StudioStills } from "../stills.ts";
import type { StudioStore } from "../store.ts";

export type StudioLane = Pick<
  EditingLane,
  | "studioSeed"
  | "priceOnCard"
  | "studioEditorSeed"
  | "editorTimeline"
  | "status"
  | "history"
  | "revert"
  | "revise"
  | "reviseOps"
  | "openInFinalCut"
  | "movieSaved"
  | "request"
  | "choicesSaid"
  | "setAside"
  | "bringBack"
  | "showInEditor"
>;
type Answered<T> = Extract<T, { ok: true }>;
export type PlanSeed = Answered<ReturnType<EditingLane["studioSeed"]>>;
export type MadeSeed = Answered<ReturnType<EditingLane["studioEditorSeed"]>>;

export interface SessionDeps {
  clock: Pick<Clock, "now">;
  platform: Pick<Platform, "id">;
  lane: StudioLane;
  context: StudioContextReader;
  stills: StillsReader;
  kit: BrandKitStore;
  store: StudioStore;
  pickers: StudioPickers;
  /** Lets the user choose a file of the brand kit. Resolves to null for none. */
  pickKitFile: (kind: "image" | "movie") => Promise<string | null>;
  issued: Pick<IssuedPaths, "has">;
  media: Pick<StudioMedia, "mint" | "drop" | "clear">;
  /** Previews of a bed of loops. */
  bed: Pick<RenderRunner, "renderBed" | "cancelBed"> & { folder: () => string | null };
  exporter: StudioExport;
  logoImage: ReadLogo;
  /** The music loops on this computer. Null where they can't be listed. */
  loopFiles: (() => Promise<readonly string[]>) | null;
  /** The folders that the loops lie in. */
  loopRoots: readonly string[];
  /** Asks the skin check again. Null where there is none. */
  proofRetry:
    | ((asked: {
        runId: string;
        what: string;
      }) => Promise<{ ok: true; card: string | null } | { ok: false; why: string }>)
    | null;
  say: (line: string) => void;
  /** Tells the page to read its state again. */
  changed: () => void;
}

export interface Picks {
  music: string | null;
  cameras: string[];
  reference: string | null;
  broll: string[];
  /** Chosen while the edit was priced. */
  subtitles: string | null;
}

export interface OpenEdit {
  seed: PlanSeed;
  /** After a new price, the new plan's run. */
  runId: string;
  /** The session's, at its opening. */
  generation: number;
  spec: EditSpec;
  ctx: StudioContext;
  /** Counts the changes of choice. */
  seq: number;
  pricing: boolean;
  /** A file panel is open. */
  picking: boolean;
  picks: Picks;
  preset: { id: string } | null;
  price: Price;
  stills: Promise<StudioStills>;
  /** Null while the edit is a plan. */
  made: MadeEdit | null;
}

export interface MadeEdit {
  seed: MadeSeed;
  edit: MadeEditView | null;
  /** With its paths. */
  renderSpec: RenderSpecWire | null;
  editWhy: string | null;
  /** When the timeline was read, or failed to be. */
  readAt: number;
  finalCut: { ready: boolean; done: boolean; failed?: true };
  opening: boolean;
  logo: Promise<LogoImage | null> | null;
  history: VersionsView | null;
  bed: BedView;
  /** The preview's file, once it is ready. */
  bedFile: string | null;
  bedWork: Promise<void> | null;
  change: LastChange;
}

/** The last change that a made edit was asked for. The window may close and open again meanwhile. */
export interface LastChange {
  /** It is on its way to the engine. */
  asking: boolean;
  /** It was taken. */
  asked: boolean;
  /** The run of the last one that was taken. */
  runId: string | null;
}

/** The session's own memory. */
export interface Studio {
  readonly deps: SessionDeps;
  open: OpenEdit | null;
  /** The edit that the page has read last. */
  shown: OpenEdit | null;
  /** The last plan that was closed with changes. Its picked files, and changes without a price, are there again when it opens. */
  left: OpenEdit | null;
  /** By the run of the made edit. */
  readonly changes: Map<string, LastChange>;
  /** Counts the accounts in this run of the app. */
  accounts: number;
  /** Rises with each edit that opens or closes, so that slower openings give up. */
  generation: number;
  /** An Undo or Redo is under way. */
  travelling: boolean;
  /** Settles once the last preview of a bed has ended. The exporter makes one at a time. */
  lastBed: Promise<void>;
}

export type Refusal = {
  ok: false;
  why: string;
  line?: string;
  errors?: string[];
  /** The change was taken, but its edit closed before the answer. */
  taken?: true;
};
/** A refusal that also carries the state. */
export type RefusedState = Omit<StudioState, "ok"> & { ok: false; why: string; line?: string };
export type Answer<More = object> = (StudioState & More) | Refusal | RefusedState;

export const refused = (why: string): Refusal => ({ ok: false, why });
export const CLOSED = refused("closed");
