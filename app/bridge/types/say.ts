/**
 * NAME     say: the cards and running jobs that Moxel shows beside him
 * PURPOSE  who sends a card, who paints it and who believes its place speak of the same fields
 * SCOPE    types only
 * NOTES    boxes are whole points of the overlay's window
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

/** What he works on, step by step; without steps the tape goes. */
export interface TapeMessage {
  steps: CardStep[];
  title?: string;
}

interface SayItem {
  /** New for each paint; the same when only a tick of the card has changed. */
  nonce: string;
  kind: CardKind;
  actions: CardAction[];
  skin?: MoxelSkin;
  geometry?: { menuBar: number };
  rows?: CardRow[];
  /** A PNG data address. */
  appIcon?: string;
  /** The full words behind the info mark. */
  detail?: string;
}
export interface SayCard extends SayItem {
  slot: "card";
  icon: string;
  text: string;
  dismissible?: boolean;
  /** A screen reader runs, and the card wants to be answered. */
  a11yFocus?: boolean;
  toggles?: CardToggle[];
}
export interface SayWork extends SayItem {
  slot: "work";
  key: string;
  kind: "progress";
  lead: string;
  sub: string;
  /** 0 to 1, or null while nobody knows. */
  progress: number | null;
  steps?: CardStep[];
}
export type SayMessage = SayCard | SayWork;

/** Without a slot every item goes, without a key every job. */
export interface SayClear {
  slot?: "card" | "work";
  key?: string;
}

/** Where an item and its buttons stand. */
export interface SayShown {
  nonce: string;
  rect: Box;
  buttons: (Box & { id: string })[];
}
/** How a button was pressed; "relay" is the main process itself. */
export type SayVia = "keyboard" | "pointer" | "assistive" | "relay";
