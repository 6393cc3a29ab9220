/**
 * NAME     state: the panel's state, and what the app's commands change in it
 * PURPOSE  All that is known of the panel stands in one record, and a table says what follows what.
 * SCOPE    Panel, step, COMMANDS, viewOf and modelOf, for the transport.
 */
import type { NotchPhase, PanelModel, PanelView } from "#bridge/types/panel.ts";
import { DEFAULT_SKIN, PHASES, skinOf } from "#main/notch/notch-helper/protocol.ts";
import { createLog } from "#main/shared/log.ts";
import { createStep } from "#main/shared/steps.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import { cleanCard, cleanPills, cleanSteps, cut } from "./clean.ts";
import { COMPOSE_MAX } from "./limits.ts";

type State = NotchPhase | "expanded-over-listening" | "dismissed" | "ended";
type Event = NotchPhase | "unknown" | "dismiss" | "end";

const ANY_PHASE = {
  idle: "idle",
  hovering: "hovering",
  expanded: "expanded",
  listening: "listening",
  thinking: "thinking",
  speaking: "speaking",
  end: "ended",
} as const;

export const step = createStep<State, Event>(createLog("panel"), "panel", {
  idle: ANY_PHASE,
  hovering: ANY_PHASE,
  listening: { ...ANY_PHASE, expanded: "expanded-over-listening" },
  thinking: ANY_PHASE,
  speaking: ANY_PHASE,
  expanded: { ...ANY_PHASE, dismiss: "dismissed" },
  /** The typing box opened over a recording, which shows again once the box is closed. */
  "expanded-over-listening": {
    ...ANY_PHASE,
    expanded: "expanded-over-listening",
    dismiss: "listening",
  },
  /** The user has closed the typing box, and the app has not moved on yet. */
  dismissed: { ...ANY_PHASE, unknown: "expanded" },
  ended: {},
});

export class Panel implements Omit<PanelModel, "phase"> {
  state: State = "idle";
  /** Also until the app first asks for the panel. */
  isHidden = true;
  isDictating = false;
  /** The next view is the one that the user's chord opens. */
  isFront = false;
  /** What must still come before the panel reports that it is ready. */
  readonly awaited = new Set(["show", "page"]);
  /** When the app last set the phase, and when the user last closed the typing box. On the monotonic clock, in ms. */
  activeAt = -Infinity;
  dismissedAt = -Infinity;
  steps: PanelModel["steps"] = [];
  pills: PanelModel["pills"] = [];
  draft: PanelModel["draft"] = { seq: 0, text: "" };
  skin = DEFAULT_SKIN;
  card: PanelModel["card"] = null;
}

/** Returns what changes, besides the state. */
type Command = (command: UnknownRecord, panel: Panel) => Partial<Panel> | void;

/** The commands that change what is shown. */
export const COMMANDS: ReadonlyMap<unknown, Command> = new Map<unknown, Command>([
  ["show", () => ({ isHidden: false })],
  ["hide", () => ({ isHidden: true })],
  [
    "setActivity",
    ({ phase }, panel) => step(panel, PHASES.find((it) => it === phase) ?? "unknown"),
  ],
  ["dictating", ({ on }) => ({ isDictating: on === true })],
  ["tape", ({ steps }) => ({ steps: cleanSteps(steps) })],
  [
    "tapeClear",
    (_command, panel) => {
      step(panel, "idle");
      return { steps: [] };
    },
  ],
  ["card", ({ card }) => ({ card: cleanCard(card) })],
  ["cardClear", () => ({ card: null })],
  [
    "draft",
    ({ text: words, selected }, { draft }) => {
      const text = cut(words, COMPOSE_MAX);
      return { draft: { seq: draft.seq + 1, text, ...(selected === true && { selected }) } };
    },
  ],
  ["pills", ({ pills }) => ({ pills: cleanPills(pills) })],
  ["skin", ({ skin }) => ({ skin: skinOf(skin) })],
]);

/** When idle the panel covers no app, and a live microphone is always indicated on screen. */
export function viewOf({ state, isHidden, isDictating, card }: Panel): PanelView {
  if (isHidden) return "closed";
  if (card) return "card";
  if (state === "expanded" || state === "expanded-over-listening") return "compose";
  const isBusy = state === "listening" || state === "thinking" || state === "speaking";
  return isBusy || isDictating ? "status" : "closed";
}

export function modelOf(panel: Panel): PanelModel {
  const { state, isDictating, steps, pills, draft, skin, card } = panel;
  const phase = PHASES.find((known) => known === state) ?? "expanded";
  return { phase: isDictating ? "listening" : phase, steps, pills, draft, skin, card };
}
