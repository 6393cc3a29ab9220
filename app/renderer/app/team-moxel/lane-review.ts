/**
 * NAME     lane-review: asks on Moxel's card whether the steps inside an editor may run
 * PURPOSE  An edit's steps go through the same approval and the same run as every other plan.
 * SCOPE    startLaneReview, once
 */
import {
  type ReviewCard,
  VideoOperatorBridge,
} from "#page/lib/video-lane/operator-bridge/index.ts";
import { runApprovedPlan } from "../agent-plans/plan-flow.ts";
import { agentNotchConsent, agentNotchConsentClear } from "./agent-card/notch-consent.ts";

/** Another card can be in the way. */
const SHOW_AGAIN_MS = 5000;
const MAX_TRIES = 12;
const WAITING = "A step of your edit needs your OK. Its card comes as soon as there is room.";

let cardOffer: string | null = null;

export function startLaneReview(): void {
  const { ov, cua, editing } = window;

  async function show({ task, plan, offerId, onApprove, onCancel }: ReviewCard): Promise<void> {
    cardOffer = offerId;
    for (let tries = 0; tries < MAX_TRIES; tries += 1) {
      const isShown = await agentNotchConsent({
        plan: { kind: "lane", task, steps: plan },
        actions: [
          { id: "agent-approve", label: "Approve & run" },
          { id: "agent-cancel", label: "Cancel" },
        ],
        onApprove: () => onApprove("card"),
        onCancel: () => onCancel(),
        onReplaced: () => onCancel("replaced"),
      });
      if (isShown || cardOffer !== offerId) return;
      if (tries === 0) void ov.agentTell({ message: WAITING, kind: "warning" }).catch(() => {});
      await new Promise((resolve) => setTimeout(resolve, SHOW_AGAIN_MS));
      if (cardOffer !== offerId) return; // taken back meanwhile
    }
    throw new Error("the card was not shown");
  }

  const bridge = new VideoOperatorBridge({
    showReview: show,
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
