/**
 * NAME     types: what the talk engine takes, emits and returns
 * PURPOSE  The hold, the routing and the event handlers depend on these records, not on the engine.
 * SCOPE    Types only. TalkEngine is the interface that TalkMode implements.
 */
import type { SceneBeat } from "#bridge/types/overlay.ts";
import type { GroundRead } from "#main/moxel/grounding/ax-ground/index.ts";
import type { Question } from "#main/moxel/question/question.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { Box, Rect } from "#page/lib/common/geometry.ts";
import type { ActLint } from "../act-lint.ts";

export interface TalkEngine {
  /** Starts capturing every display. Replaces a phase that is already open. */
  startOpenPhase(): OpenPhase;
  /** Drops the open phase and its screenshots. */
  discard(): void;
  /** Pins a selected area for the next commit. `box`: native pixels of the primary display. */
  pinRegion(picture: string, box?: Box | null): void;
  clearPinnedRegion(): void;
  /** Returns the pinned box while the pin is fresh, without consuming it. */
  peekRegionBox(): Box | null;
  /** Answers the turn. Rejects with the provider's error, or an "AbortError" on cancel. */
  commit(question: Question, options?: CommitOptions): Promise<CommitResult>;
  /** One quiet call without screen or history. Leaves the open phase and the pin alone. */
  sideTurn(question: Question, options?: SideTurnOptions): Promise<SideTurnResult>;
}

// ---- screens ----

export interface TalkDisplay {
  /** "primary" when the displays could not be listed. */
  id: number | "primary";
  bounds?: Rect;
  scaleFactor?: number;
  isCursorDisplay?: boolean;
  /** False for a display known not to be the primary one. */
  isPrimary?: boolean;
}

/** The capture writes the screenshot's size and scale into this record. */
export interface ScreenMeta {
  index: number;
  cursor: boolean;
  primary: boolean;
  imageWidth?: number;
  imageHeight?: number;
  /** Native pixels per screenshot pixel. */
  resizeScale?: number;
}

export interface CaptureRequest {
  index: number;
  display: TalkDisplay;
  meta: ScreenMeta;
}

/** Both maps are keyed "screen1", "screen2" and so on, in that order. */
export interface OpenPhase {
  startedAt: number;
  /** The result of `startMic`. Never rejects. */
  mic: Promise<unknown>;
  /** Data URLs. Never reject. */
  screenshots: ReadonlyMap<string, Promise<string | null>>;
  screenMeta: ReadonlyMap<string, ScreenMeta>;
}

// ---- a turn ----

/** A live walkthrough, as the model is told of it. */
export interface WalkState {
  goal?: string;
  /** "region" when the walkthrough answers a circled area. */
  ask?: string | null;
  titles?: readonly (string | null | undefined)[];
  reached?: number;
}

interface CallOptions {
  /** The turn's route: "teach", "point", "guide", "chat", "general" and so on. */
  intent?: string | null | undefined;
  directive?: string | null | undefined;
  /** The words are shown as subtitles, which need room at the bottom. */
  captioned?: boolean | undefined;
  /** Moxel may act in other apps. */
  acting?: boolean | undefined;
}

export interface CommitOptions extends CallOptions {
  /** The accessibility read made during the hold. */
  axRead?: GroundRead | null | undefined;
  /** Plan a lesson before drawing it. */
  planSplit?: boolean | undefined;
  /** Plan a guide before drawing it. */
  guideSplit?: boolean | undefined;
  walk?: WalkState | null | undefined;
  /** The mark that the user's words asked for, such as "strike". */
  asked?: string | null | undefined;
  /** Keep only the narration of the reply's drawing. */
  noInk?: boolean | undefined;
  /** Emit no events. */
  quiet?: boolean | undefined;
  /**
   * Called before a lesson is drawn, with its plan (empty when there is none). May replace the
   * draw call's free-space block and plan, as the teaching board does.
   */
  afterPlan?: ((plan: string) => { space?: string; plan?: string } | null) | undefined;
}

export interface CommitResult {
  /** The whole reply. */
  raw: string;
  /** The visible prose. */
  text: string;
  /** The intent of the answer call: "teach-draw" or "guide-draw" after a plan. */
  intent: string | null;
  /** The beats of the final show, the closing point last. */
  beats: readonly SceneBeat[];
  /** The text of the reply's closing task tag: the model's verdict that the user wants an action. */
  task: string | null;
  /** A sentence that claimed an action was removed from the reply. */
  claimed: boolean;
  lint: ActLint;
}

export interface SideTurnOptions extends CallOptions {
  /** The selected text. */
  source?: UnknownRecord | undefined;
  /** Replaces the signal of the question. */
  signal?: AbortSignal | undefined;
  /** Allows the reply to say that the words are not about the selection. */
  rewriteOther?: boolean | undefined;
  onToken?: ((chunk: string) => void) | undefined;
}

export interface SideTurnResult {
  raw: string;
  /** The call that answered carried `rewriteOther`. */
  other: boolean;
}

// ---- events ----

/** Ungrounded beats are in screenshot pixels, grounded ones in global points. */
export interface TalkShow {
  beats: readonly SceneBeat[];
  append?: boolean;
  /** Painted while the model is still writing. The final show has no such mark. */
  streamed?: true;
  /** On the final show: how many beats of its first scene were already streamed. */
  paintedCount?: number;
  lane?: string;
  asked?: string;
  /** What the reply says before its drawing, which is a lesson or begins with a spoken line. On the first show, and again on the final one. */
  opening?: SpokenText;
}

export interface SpokenText {
  text: string;
  lang: string | null;
}

export type PlanKind = "teach" | "guide";

export interface TalkModeEvents {
  token: [chunk: string];
  "plan-line": [SpokenText & { kind: PlanKind }];
  "overlay:show": [TalkShow];
  /** The first sentence, while the rest is still being written. */
  "tts:first": [SpokenText];
  /** `rest` is null when the final prose no longer opens with `ahead`. */
  "tts:rest": [SpokenText & { ahead: string; rest: string | null }];
  "tts:speak": [SpokenText];
  /** Always last. `said` is all that Moxel says, as a text to read. `spoken` is "none" when no speech event was emitted. */
  "answer:done": [{ lint: ActLint; said: string; spoken: "none" | "prose" }];
}
