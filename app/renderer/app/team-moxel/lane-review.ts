/**
 * NAME     lane-review: asks on Moxel's card whether the steps inside an editor may run
 * PURPOSE  An edit's steps go through the same approval and the same run as every other plan.
 * SCOPE    startLaneReview, once
 */
import {
  type BridgeDeps,
  type ReviewCard,
  VideoOperatorBridge,
} from "#page/lib/video-lane/operator-bridge/index.ts";
import { runApprovedPlan } from "../agent-plans/plan-flow.ts";
import { askForPlan, type PlanCard } from "./agent-card/notch-consent.ts";
import { teamFeed } from "./team-page.ts";

/** The steps that wait for their answer. */
let asking: { offerId: string; card: PlanCard } | null = null;

export function startLaneReview(): void {
  const { ov } = window;
  const bridge = new VideoOperatorBridge(bridgeDeps());
  ov.on("editing:operator-offer", (offer) => void bridge.offer(offer));
  ov.on("editing:operator-stop", (offer) => void bridge.stop(offer));
}

function bridgeDeps(): BridgeDeps {
  const { cua, editing } = window;
  return {
    showReview: paintLaneReview,
    before: (offer) => editing.operatorPrepare(offer),
    runApprovedPlan: (task, plan, { onSession }) =>
      runApprovedPlan(task, plan, { noRetry: true, onSession }),
    execVeto: (sessionId) => cua.execVeto(sessionId),
    started(report) {
      teamFeed.videoTeam({ type: "operator", phase: "running" });
      return editing.operatorStarted(report);
    },
    ended(report) {
      const { sessionId, outcome } = report;
      const ok = outcome === "done";
      if (sessionId !== null) teamFeed.videoTeam({ type: "operator", phase: "done", ok });
      return editing.operatorEnded(report);
    },
    closeReview: closeLaneReview,
  };
}

async function paintLaneReview({ task, plan, ...review }: ReviewCard): Promise<void> {
  const { offerId, onApprove, onCancel } = review;
  takeDown();
  const card = askForPlan({ kind: "lane", task, steps: plan });
  asking = { offerId, card };
  void card.answer.then((answer) => {
    if (asking?.card !== card) return; // taken down here
    asking = null;
    if (answer === "approved") onApprove("notch");
    else onCancel(answer === "unshown" ? "replaced" : undefined);
  });
}

function closeLaneReview(offerId: string): void {
  if (asking?.offerId === offerId) takeDown();
}

function takeDown(): void {
  const card = asking?.card;
  asking = null;
  card?.close();
}
