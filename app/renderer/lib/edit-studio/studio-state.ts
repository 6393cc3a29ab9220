/**
 * NAME     studio-state: what the main process tells the Edit Studio's page of the open edit
 * PURPOSE  The page draws from nothing else. No path is in it, and not the words that the edit was asked with.
 * SCOPE    Types only
 */
import type { Spec, StudioContext } from "./sections/contract.ts";

export interface StudioState {
  ok: true;
  spec: Spec;
  ctx: StudioContext;
  /** The preset that was laid or saved last. */
  preset: { id: string } | null;
  price: Price;
  presets: { builtIn: NamedPreset[]; saved: NamedPreset[] };
  plan: PlanSummary | null;
  /** Absent while a plan is open. */
  mode?: "editor";
  /** The rest only for an edit that was made. Null when its timeline couldn't be read. */
  edit?: MadeEditView | null;
  editWhy?: string | null;
  finalCut?: FinalCutState;
  export?: ExportState;
  /** `left`: the last change ended without a new version. `replaced`: another change took its place. */
  ask?: {
    busy: boolean;
    asked: boolean;
    change?: ChangeState;
    left?: boolean;
    replaced?: boolean;
  };
  history?: VersionsView | null;
  bed?: BedView;
}

export interface NamedPreset {
  id: string;
  name: string;
}

export interface Price {
  /**
   * `stale`: a choice was changed since. `making` and `made`: the edit is or was made as it is here.
   * `opening`: that edit is about to be shown. Only the page says so.
   */
  state: "none" | "pricing" | "priced" | "stale" | "failed" | "making" | "made" | "opening";
  /** The cost, and after the last " · " the time. */
  line: string | null;
  /** The sentence to show for a failure. */
  why: string | null;
}

export interface PlanSummary {
  /** What the plan leaves out. */
  blocked: { ask: string; why: string }[];
}

export interface MadeEditView {
  /** The same for all versions of an edit, until the account changes. */
  id: string;
  revision: number;
  project: string | null;
  /** The render spec, with the address of each file that plays. */
  spec: object;
  /** What the app's own export leaves out. */
  held: readonly unknown[];
  /** What can be changed by hand. */
  handles: object | null;
  handlesOmitted: string | null;
  /** `gone`: the brand kit no longer holds the edit's logo. */
  logo?: { has: true } | { gone: true };
}

export interface FinalCutState {
  /** Final Cut Pro can take the edit. */
  ready: boolean;
  /** Final Cut Pro has the edit. */
  done: boolean;
  failed?: true;
  opening: boolean;
}

export type ExportState =
  | { state: "idle" | "choosing" | "stopped" }
  | { state: "running"; frac: number; eta_s: number | null }
  | {
      state: "done";
      name: string;
      duration_s: number;
      bytes: number;
      srtMissed?: true;
      /** The names of the fonts that this computer lacks. */
      fontsMissed?: string;
    }
  /** Without words, the page says only that the export stopped. */
  | { state: "failed"; words: string | null };

/** A change on its way to the engine, one whose card waits for its yes, and one that is being made. */
export type ChangeState = "asking" | "waiting" | "making";

export interface VersionsView {
  back: { version: number } | null;
  forward: { version: number } | null;
}

/** `gone`: one of its loops is no longer on this computer. */
export type BedView =
  | { state: "none" | "making" | "unavailable" | "gone" }
  | { state: "ready"; url: string };
