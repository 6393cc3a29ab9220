/**
 * NAME     card-action: what a tap on one of the lane's cards does
 */
import { isLaneAction, linesFor } from "#main/editing/cards/index.ts";
import { brollAnswer } from "../broll/answer.ts";
import { brollOpen } from "../broll/chooser.ts";
import type { Lane } from "../context.ts";
import { importAnswer } from "../delivery/final-cut-import.ts";
import { timelineAnswer } from "../delivery/timeline-wait.ts";
import { exportAnswer, openMovie, projectFileAction } from "../export/result-actions.ts";
import { approve, decline } from "../plan/approval.ts";
import { proofAnswer } from "../proofs/answer.ts";
import { openInFinalCut } from "../revision/later-import.ts";
import { budgetAnswer } from "../run/budget.ts";
import { confirmAnswer } from "../run/confirm.ts";
import { resume } from "../run/recover.ts";
import { declineCarryOn } from "../run/stop.ts";
import { showInEditor } from "../spoken-turns/kept-edit.ts";
import { storyApprove, storyDecline, storySortOnly } from "../story/approval.ts";
import { organiseAnswer } from "../story/organise.ts";
import { storyAnother, storyOpen } from "../story/storyboard.ts";
import { dropCards } from "./card-queue.ts";
import { tell } from "./questions.ts";

/** A tap answers the card at the head, and names the hash that the card was queued with. */
export async function cardAction(lane: Lane, id: string): Promise<boolean> {
  // A tap counts only if its id is one of the lane's actions and the head card itself carries that
  // action. With an empty queue, or a head card without that button, the answer is false and
  // nothing is changed. If a carry-on card has no "video-start" action, a "video-start" tap ends
  // here.
  const head = lane.cards[0];
  if (!isLaneAction(id) || !head?.card.actions.some((action) => action.id === id)) return false;
  // Taken from the head before any await, so the answer stays tied to the tapped card even if the
  // queue changes while a handler runs.
  const { runId, hash } = head;
  const via = "click";
  switch (id) {
    case "video-start":
    case "video-revise-yes":
      // The hash is null when the card was queued without one, because showCard defaults to that.
      await approve(lane, { runId, via, plan_hash: hash });
      return true;
    case "video-change":
    case "video-cancel":
    case "video-revise-no":
      // Three refusals share this call, and only "video-change" passes change as true.
      // "video-cancel" and "video-revise-no" both pass false.
      decline(lane, runId, { change: id === "video-change" });
      return true;
    case "video-budget-yes":
    case "video-budget-no":
      await budgetAnswer(lane, { runId, yes: id === "video-budget-yes", via });
      return true;
    case "video-confirm-yes":
    case "video-confirm-no":
      // The card's hash serves as the id of the question here, not as the hash of a plan.
      await confirmAnswer(lane, { runId, yes: id === "video-confirm-yes", via, askId: hash });
      return true;
    case "video-carry-on":
      await resume(lane, runId, { via });
      return true;
    case "video-carry-stop":
      await declineCarryOn(lane, runId, via);
      return true;
    case "video-import-yes":
    case "video-import-no":
      importAnswer(lane, { runId, yes: id === "video-import-yes", via });
      return true;
    case "video-organise-yes":
    case "video-organise-later":
      await organiseAnswer(lane, { runId, yes: id === "video-organise-yes", via });
      return true;
    case "video-story-approve":
      await storyApprove(lane, { runId, via, plan_hash: hash });
      return true;
    case "video-story-sort":
      await storySortOnly(lane, runId);
      return true;
    case "video-story-no":
    case "video-board-no":
      storyDecline(lane, runId);
      return true;
    case "video-story-another":
      await storyAnother(lane, runId);
      return true;
    case "video-story-open":
      storyOpen(lane, runId);
      return true;
    case "video-broll-accept":
    case "video-broll-none": {
      // This card's two plain answers cover the whole set. "video-broll-choose" settles nothing
      // here and only calls brollOpen.
      const accept = id === "video-broll-accept" ? "all" : "none";
      await brollAnswer(lane, { runId, via, set_hash: hash, accept });
      return true;
    }
    case "video-broll-choose":
      brollOpen(lane, runId);
      return true;
    case "video-timeline-no":
      timelineAnswer(lane, runId, via);
      return true;
    case "video-export-yes":
    case "video-export-no":
      exportAnswer(lane, { runId, yes: id === "video-export-yes", via });
      return true;
    case "video-open-movie":
      await openMovie(lane, runId);
      return true;
    case "video-show-edit":
      // Dropped by kind, so cards of another kind for the same run stay queued. It comes before
      // the await, so the next card can be painted while the editor is still being asked.
      dropCards(lane, runId, head.kind);
      await showEdit(lane, runId);
      return true;
    case "video-fcp-open":
      await openInFinalCut(lane, runId, via);
      return true;
    case "video-proof-yes":
    case "video-proof-no":
      // The three proof cards share one handler and differ by kind: "proof", "proof-look" or
      // "proof-hand". A new pair of ids must pass its own kind.
      await proofAnswer(lane, { runId, kind: "proof", yes: id === "video-proof-yes", via, hash });
      return true;
    case "video-look-yes":
    case "video-look-no":
      await proofAnswer(lane, {
        runId,
        kind: "proof-look",
        yes: id === "video-look-yes",
        via,
        hash,
      });
      return true;
    case "video-hand-yes":
    case "video-hand-no":
      await proofAnswer(lane, {
        runId,
        kind: "proof-hand",
        yes: id === "video-hand-yes",
        via,
        hash,
      });
      return true;
    case "video-open-project":
      await projectFileAction(lane, runId, "open");
      return true;
    case "video-show-file":
      await projectFileAction(lane, runId, "reveal");
      return true;
    case "video-file-done":
      // The button only dismisses the card. If that empties the queue the screen is cleared,
      // otherwise a new head is painted.
      dropCards(lane, runId, head.kind);
      return true;
  }
}

/** The tap has taken the card down, so a refusal has to be told. */
async function showEdit(lane: Lane, runId: string): Promise<void> {
  // Looked up before the await, so that tell compares this same run object with the lane's. If the
  // account changes in the meantime, nothing is said.
  const run = lane.runs.get(runId);
  const { ok, error } = await showInEditor(lane, runId);
  if (ok || !run) return;
  const { off, editorOffOpen, editorRefused } = linesFor(run.lang);
  // The error "off" picks off, any other non-empty error picks editorOffOpen, and a refusal
  // without an error picks editorRefused.
  tell(lane, run, error === "off" ? off : error ? editorOffOpen : editorRefused);
}
