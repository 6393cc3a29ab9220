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
import {
  agentNotchConsentClear,
  agentNotchConsentInTurn,
  type NotchConsent,
} from "./agent-card/notch-consent.ts";
import { teamFeed } from "./team-page.ts";

const WAITING = "A step of your edit needs your OK. Its card comes as soon as there is room.";

/** The steps that wait for their answer, or for room. */
let asking: { offerId: string; consent: NotchConsent } | null = null;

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

/** Rejects if there was no room for the card. */
async function paintLaneReview(card: ReviewCard): Promise<void> {
  const { task, plan, offerId, onApprove, onCancel } = card;
  takeDown();
  const consent: NotchConsent = {
    plan: { kind: "lane", task, steps: plan },
    actions: [
      { id: "agent-approve", label: "Approve & run" },
      { id: "agent-cancel", label: "Cancel" },
    ],
    onApprove() {
      asking = null;
      onApprove("notch");
    },
    onCancel() {
      asking = null;
      onCancel();
    },
    onDismiss() {
      if (asking?.consent !== consent) return; // taken down here
      asking = null;
      onCancel("replaced");
    },
    onCovered: () => void showWithRoom(consent).catch(() => consent.onDismiss?.()),
  };
  asking = { offerId, consent };
  await showWithRoom(consent);
}

/** Shows the card once no other question is on screen. Rejects if that takes too long. */
async function showWithRoom(consent: NotchConsent): Promise<void> {
  const isWanted = () => asking?.consent === consent;
  const tellWait = () =>
    void window.ov.agentTell({ message: WAITING, kind: "warning" }).catch(() => {});
  if (!(await agentNotchConsentInTurn(consent, isWanted, tellWait)))
    throw new Error("the card was not shown");
}

function closeLaneReview(offerId: string): void {
  if (asking?.offerId === offerId) takeDown();
}

function takeDown(): void {
  const consent = asking?.consent;
  asking = null;
  if (consent) agentNotchConsentClear(consent);
}
