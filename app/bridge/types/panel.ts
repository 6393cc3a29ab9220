/**
 * NAME     panel: the taskbar panel's state and events
 * PURPOSE  The main process and the panel page share one definition of the state.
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
/** A suggested prompt for the typing box, suited to the frontmost app. */
export interface Pill {
  id: string;
  label: string;
  /** An SF Symbol's name; the panel shows the label alone. */
  symbol: string;
}

export type PanelView = "closed" | "status" | "compose" | "card";
/** The side of the screen with the taskbar. */
export type TaskbarEdge = "bottom" | "top" | "left" | "right";
/** The panel's background: the system's acrylic material, or the page's own solid colour. */
export type PanelBackdrop = "acrylic" | "solid";

/** A notice has no buttons: cards that ask a question are not shown in the panel. */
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
  /** A new `seq` refills the box, even with the same text. */
  draft: { seq: number; text: string; selected?: boolean };
  skin: string;
  card: PanelNotice | null;
}
export interface PanelState extends PanelModel {
  v: 1;
  view: PanelView;
  /** The user opened the typing box, so it takes keyboard focus. */
  focus: boolean;
  edge: TaskbarEdge;
  backdrop: PanelBackdrop;
  /** Questions can be asked by holding the talk keys. */
  isTalkOn: boolean;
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
  /** The window size that the page requests. */
  | { event: "size"; height: number; width?: number };
