/**
 * NAME     contract: the agent's hands, and everything that stops them
 * PURPOSE  All runs share one input helper, one registry of sessions and one pointer hold.
 * SCOPE    Types only; the `agent` feature.
 */
import type { AgentAsks } from "#main/moxel/routing/tasks/agent.ts";
import type { AgentCards } from "#main/moxel/routing/neighbours.ts";
import type { PolicyEvaluator } from "#main/agents/cua/agent-policy/index.ts";
import type { PlanRunner, RunVerbs } from "#main/agents/cua/plan-runner/index.ts";
import type { CardAsks } from "#main/agents/cua/consent/card-ask.ts";
import type { CardNeighbours } from "#main/agents/cua/consent/neighbours.ts";
import type { PlanCards } from "#main/agents/cua/consent/plan-cards.ts";
import type { ComputerAudit } from "#main/agents/cua/audit/computer-audit.ts";
import type { ExecSessions } from "#main/agents/cua/exec-session/index.ts";
import type { InputHelper } from "#main/agents/cua/input-helper/index.ts";
import type { HandWatch } from "#main/agents/cua/interruptions/hand-watch.ts";
import type { PointerHolds } from "#main/agents/cua/interruptions/pointer-hold.ts";
import type { TalkHold } from "#main/agents/cua/interruptions/talk-hold.ts";
import type { PlanApprovals } from "#main/agents/cua/plan-approval/index.ts";
import type { ActLayer } from "#main/agents/cua/progress/act-layer.ts";
import type { ActionTape } from "#main/agents/cua/progress/action-tape.ts";
import type { NoticeBook } from "#main/agents/cua/screen-control/notice-book.ts";
import type { Parts } from "../core/parts.ts";

export interface Agent {
  readonly helper: InputHelper;
  readonly sessions: ExecSessions;
  readonly pointerHolds: PointerHolds;
  readonly talkHold: TalkHold;
  /** Makes the hand watch of one screen-control run. */
  readonly createHandWatch: (onHand: () => void) => HandWatch;
  /** When the last input of any kind came, on the clock of `now`. Exact to about a second. */
  readonly lastInputAt: (now: number) => number | null;
  /** Changes with every display change. Screenshots of an earlier epoch are stale. */
  readonly displayEpoch: () => number;
  /** Whether the app in front takes a password. */
  readonly holdsSecureInput: (frontPid: number) => Promise<boolean>;
  /** What the agent did, for the user to look up. */
  readonly audit: ComputerAudit;
  readonly cards: AgentConsent;
  readonly tape: ActionTape;
  /** Runs the steps of every lane. */
  readonly runner: PlanRunner;
  /** The user's policy as it stands now. Load it at the start of each run. */
  readonly loadPolicy: () => PolicyEvaluator;
  /** The checks of the accessibility lane around the helper's verbs. */
  readonly checkedVerbs: RunVerbs;
  readonly acts: ActLayer;
  /** The system's windows that screen control looks through. */
  readonly cuNoticeBook: NoticeBook;
  readonly parts: Parts<CardNeighbours>;
}

/** Every question of the agent, and the user's answers. */
export interface AgentConsent
  extends
    AgentCards,
    PlanCards,
    Pick<AgentAsks, "isAsking">,
    Pick<
      CardAsks,
      "askAgentCard" | "askForWords" | "askJobCard" | "resolveAgentCardAsk" | "isOpen"
    > {
  /** The plans that the user has approved. A run of a plan consumes its approval. */
  readonly approvals: PlanApprovals;
}
