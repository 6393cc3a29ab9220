/**
 * NAME     panel: what the taskbar panel shows, and what its page may say
 * PURPOSE  the small surface's state means the same to the one who keeps it and to the page that draws it
 * SCOPE    types only
 */
export type NotchPhase =
  | "idle"
  | "hovering"
  /** The typing box is open. */
  | "expanded"
  | "listening"
  | "thinking"
  | "speaking";

export interface TapeStep {
  label: string;
  status: "pending" | "running" | "done" | "vetoed";
}
/** A start for the typing box that suits the app in front. */
export interface Pill {
  id: string;
  label: string;
  /** An SF Symbol's name; the panel shows the label alone. */
  symbol: string;
}

export type PanelView = "closed" | "status" | "compose" | "card";
/** The side of the screen with the taskbar. */
export type TaskbarEdge = "bottom" | "top" | "left" | "right";
/** What lies beneath the panel: the system's frosted glass, or the page's own ground. */
export type PanelBackdrop = "acrylic" | "solid";

/** The panel never asks: a card with answers is not shown there. */
export interface PanelNotice {
  text: string;
  actions: readonly [];
  kind: string;
  rows?: { icon: string; text: string }[];
  detail?: string;
  /** 0: until it is cleared. */
  timeoutMs: number;
}

export interface PanelModel {
  phase: NotchPhase;
  steps: readonly TapeStep[];
  pills: readonly Pill[];
  /** A new `seq` fills the box anew, also with the same text. */
  draft: { seq: number; text: string };
  skin: string;
  card: PanelNotice | null;
}
export interface PanelState extends PanelModel {
  v: 1;
  view: PanelView;
  /** The user opened the typing box: it takes the keyboard. */
  focus: boolean;
  edge: TaskbarEdge;
  backdrop: PanelBackdrop;
}

export type PanelEvent =
  | {
      event:
        | "loaded"
        | "statusClick"
        | "dismiss"
        | "cardDismiss"
        | "caret"
        | "hoverEnter"
        | "hoverLeave";
    }
  | { event: "composeSubmit" | "draftChanged" | "fileDrop"; text: string }
  | { event: "quickAction" | "cardAction"; id: string }
  /** How large the page would like its window. */
  | { event: "size"; height: number; width?: number };
