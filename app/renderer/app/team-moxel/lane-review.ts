/**
 * NAME     lane-review: asks on Moxel's card whether the steps inside an editor may run
 * PURPOSE  An edit's steps go through the same approval and the same run as every other plan.
 * SCOPE    startLaneReview, once
 */
import { VideoOperatorBridge } from "#page/lib/video-lane/operator-bridge/index.ts";
import { runApprovedPlan } from "../agent-plans/plan-flow.ts";
import { agentNotchConsent, agentNotchConsentClear } from "./agent-card/notch-consent.ts";

let cardOffer: string | null = null;

export function startLaneReview(): void {
  const { ov, cua, editing } = window;
  const bridge = new VideoOperatorBridge({
    async showReview({ task, plan, offerId, onApprove, onCancel }) {
      cardOffer = offerId;
      const isShown = await agentNotchConsent({
        plan: { kind: "lane", task, steps: plan },
        actions: [
          { id: "agent-approve", label: "Approve & run" },
          { id: "agent-cancel", label: "Cancel" },
        ],
        onApprove: () => onApprove("card"),
        onCancel: () => onCancel(),
      });
      if (!isShown) throw new Error("the card was not shown");
    },
    before: (offer) => editing.operatorPrepare(offer),
    runApprovedPlan: (task, plan, { onSession }) =>
      runApprovedPlan(task, plan, { noRetry: true, onSession }),
    execVeto: (sessionId) => cua.execVeto(sessionId),
    started: (report) => editing.operatorStarted(report),
    ended: (report) => editing.operatorEnded(report),
    closeReview(offerId) {
      if (cardOffer !== offerId) return;
      cardOffer = null;
      agentNotchConsentClear();
    },
  });
  ov.on("editing:operator-offer", (offer) => void bridge.offer(offer));
  ov.on("editing:operator-stop", (offer) => void bridge.stop(offer));
}
