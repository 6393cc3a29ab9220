/**
 * NAME     view: derives the taskbar panel's view from its state
 * PURPOSE  Every state renders something valid, and all user-facing text is in one table.
 * SCOPE    panelView, WORDS; pure
 */
import type {
  NotchPhase,
  PanelBackdrop,
  PanelState,
  PanelView as View,
  TapeStep,
  TaskbarEdge,
} from "#bridge/types/panel.ts";
import type { MoxelSkin } from "#bridge/types/settings.ts";
import { moxelResolveSkin } from "#page/lib/moxel/character/skins.ts";

export const WORDS = Object.freeze({
  hintLead: "Hold",
  hintKeys: "Ctrl+Win",
  hintKeysOnMac: "fn+Control",
  hintTail: "to talk",
  greetingLead: "How can I help",
  greetingTail: "right now?",
  attach: "Add a file",
  placeholder: "Ask me about anything on your screen…",
  field: "Ask Ottervale",
  speak: "Speak",
  send: "Send",
  settings: "Settings",
  listening: "Listening",
  thinking: "Thinking",
  speaking: "Speaking",
  dismiss: "Dismiss",
});

/** Sent as a question's text, it is the Speak button. */
export const MIC_SENTINEL = "__mic_toggle__";

export interface PanelView {
  view: View;
  /** The typing box takes the keyboard. */
  focus: boolean;
  /** The status text, or empty. */
  status: string;
  phase: NotchPhase | "";
  edge: TaskbarEdge;
  backdrop: PanelBackdrop;
  draft: PanelState["draft"];
  skin: MoxelSkin;
  steps: readonly TapeStep[];
  pills: readonly { id: string; label: string }[];
  notice: string | null;
  /** Shows the hint about the talk keys. */
  isTalkOn: boolean;
}

/** Before the first state has come. */
export const CLOSED: PanelView = panelView({});

export function panelView({
  view = "closed",
  phase = "idle",
  focus = false,
  edge = "bottom",
  backdrop = "solid",
  draft = { seq: 0, text: "" },
  skin,
  steps = [],
  pills = [],
  card = null,
  isTalkOn = true,
}: Partial<PanelState>): PanelView {
  const isActive = phase === "listening" || phase === "thinking" || phase === "speaking";
  const isCompose = view === "compose";
  return {
    view,
    focus: focus && isCompose,
    status: isActive ? WORDS[phase] : "",
    phase: isActive ? phase : "",
    edge,
    backdrop,
    draft,
    skin: moxelResolveSkin(skin),
    steps: isCompose ? steps : [],
    pills: isCompose ? pills : [],
    notice: view === "card" && card ? card.text : null,
    isTalkOn,
  };
}
