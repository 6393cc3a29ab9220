/**
 * NAME     say: the cards and running jobs shown beside Moxel
 * PURPOSE  Shared by the code that sends a card, paints it and uses its reported position.
 * SCOPE    types only
 * NOTES    Boxes are whole points of the overlay's window.
 */
import type { Box } from "#page/lib/common/geometry.ts";
import type { MoxelSkin } from "./settings.ts";

export type CardKind = "info" | "warning" | "error" | "done" | "ask" | "progress";

export interface CardAction {
  id: string;
  label: string;
  /** Its effect can't be reversed. */
  tone?: "danger";
}
export interface CardRow {
  /** A row-icon key, as in "clock". */
  icon: string;
  text: string;
}
export interface CardToggle {
  id: string;
  label: string;
  on: boolean;
}
export interface CardStep {
  label: string;
  status: string;
}

/** The steps that Moxel is working through. A message without steps or a status removes the tape. */
export interface TapeMessage {
  steps: CardStep[];
  title?: string | null;
  /** The run that Stop ends. */
  sessionId?: string | number | null;
  /** "pending", "running", "done", "failed" or "vetoed". */
  status?: string | null;
  /** True while the run can still be stopped. */
  canVeto?: boolean;
  /** A screen-control run, shown as a pill. The fields below are only for the pill. */
  mode?: "computer";
  corner?: "br" | "bl";
  app?: string;
  note?: string;
  /** The number of steps so far. */
  step?: number;
  /** The system's bars on that display, in points. */
  inset?: { bottom: number; left: number; right: number };
}

/** A task that the user has approved. The overlay that holds Moxel starts it, once. */
export interface VoiceTaskMessage {
  task: string;
  approved: boolean;
  /** The talk turn that asked. */
  turnId?: string;
  /** The area that the user selected, in global points. */
  regionBox?: { x: number; y: number; w: number; h: number };
  /** Type the rewrite that the main process holds for these words. */
  typePayload?: true;
  /** Pick up the job with the id `resume`. */
  job?: { boxMs: number; resume: string };
  /** The offer of screen control for a task that a planned run left unfinished. */
  handover?: {
    /** Screen control can run here. Otherwise `unavailable` may say why. */
    available: boolean;
    unavailable?: string;
    /** Screen control is switched on. */
    computerUse?: boolean;
    app?: string;
    pid?: number | null;
    displayId?: number | null;
  };
}

interface SayItem {
  /** New for each paint; unchanged when only a checkbox on the card changed. */
  nonce: string;
  kind: CardKind;
  actions: CardAction[];
  skin?: MoxelSkin;
  geometry?: { menuBar: number };
  rows?: CardRow[];
  /** A PNG data URL. */
  appIcon?: string;
  /** The full text behind the info icon. */
  detail?: string;
}
export interface SayCard extends SayItem {
  slot: "card";
  icon: string;
  text: string;
  dismissible?: boolean;
  /** A screen reader is running and the card expects a response. */
  a11yFocus?: boolean;
  toggles?: CardToggle[];
}
export interface SayWork extends SayItem {
  slot: "work";
  key: string;
  kind: "progress";
  lead: string;
  sub: string;
  /** 0 to 1, or null when unknown. */
  progress: number | null;
  steps?: CardStep[];
}
export type SayMessage = SayCard | SayWork;

/** Without a slot, clears every item; without a key, every job. */
export interface SayClear {
  slot?: "card" | "work";
  key?: string;
}

/** The bounds of an item and its buttons. */
export interface SayShown {
  nonce: string;
  rect: Box;
  buttons: (Box & { id: string })[];
  /** The user has opened its full words. */
  isReading?: true;
}
/** How a button was pressed. */
export type SayVia = "keyboard" | "pointer" | "assistive";
