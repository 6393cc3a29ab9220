/**
 * NAME     offer: asks after a delivery whether the editor may show once what it keeps
 * PURPOSE  Each proof runs only on its own card's yes. The yes to an edit never counts for it.
 */
import {
  HELD_SKIN,
  PROOF_LINES,
  proofCard,
  proofHandCard,
  proofLookCard,
} from "#main/editing/cards/index.ts";
import { findFinalCut, type FinalCutApp } from "#main/editing/fcp/find-final-cut.ts";
import { rational } from "#main/editing/fcp/media-time.ts";
import type { CheckMedia } from "#main/editing/fcp/proof/check-projects.ts";
import type { ProofOffer } from "#main/editing/fcp/proof/index.ts";
import { dropCards, showCard } from "../cards/card-queue.ts";
import { ask, dropQuestions } from "../cards/questions.ts";
import { isGone, type Lane } from "../context.ts";
import type { EditRun } from "../run/run-record.ts";
import { offerPremiereProof } from "./premiere-proof.ts";

export async function offerProof(lane: Lane, run: EditRun): Promise<void> {
  const { delivery, editor = "finalcut", lutHeld, lutClip } = run;
  if (editor === "premiere" && delivery?.import?.status === "verified") {
    return offerPremiereProof(lane, run);
  }
  const { finalCutProof, flags } = lane.deps;
  if (!finalCutProof || editor !== "finalcut" || flags().ownStepsOff) return;
  const check = delivery?.check ?? null;
  const sample = !check && run.notes?.["skin"]?.startsWith(HELD_SKIN) === true;
  const lut = !check && !sample && lutHeld === true && lutClip !== undefined;
  if (!check && !sample && !lut) return;
  const finalCut = await finalCutOf(lane, run);
  if (!finalCut) return;
  const media = lut ? lutClip : mediaOf(run);
  const offer = await finalCutProof
    .offer({ finalCut, check, media, lut, sample })
    .catch(() => null);
  if (offer && !isGone(lane, run)) showProof(lane, run, offer);
}

/** Only the last offer can be answered, whichever edit it came from. */
function dropEarlier(lane: Lane): void {
  for (const kind of ["proof", "proof-look", "proof-hand"] as const) {
    for (const { id, editor } of lane.runs.values()) {
      if (editor === "premiere") continue; // has a proof of its own
      dropQuestions(lane, id, kind);
      dropCards(lane, id, kind);
    }
  }
}

/** The Final Cut Pro that the edit went into, else the one on this computer. */
export async function finalCutOf({ deps }: Lane, run: EditRun): Promise<FinalCutApp | null> {
  if (!deps.finalCut) return null;
  const { finalCut: id } = run;
  return findFinalCut({ ...deps.finalCut, ...(id && { ids: [id] }) });
}

export function mediaOf({ file, source }: EditRun): CheckMedia | null {
  const fps = rational(source?.fps);
  if (!file || !source || !fps) return null;
  const { width, height, duration_s } = source;
  return { file, width, height, duration_s, fps };
}

export function showProof(
  lane: Lane,
  run: EditRun,
  offer: ProofOffer | { kind: "look"; hash: string; project?: string | null },
): void {
  const { hash } = offer;
  const options = { later: true, hash };
  dropEarlier(lane);
  switch (offer.kind) {
    case "proof": {
      const { count } = offer;
      showCard(lane, run, "proof", proofCard({ count }), hash);
      ask(lane, run, "proof", PROOF_LINES.ask(count), PROOF_LINES.askNotice, options);
      return;
    }
    case "look":
      showCard(lane, run, "proof-look", proofLookCard(offer), hash);
      ask(lane, run, "proof-look", PROOF_LINES.look, PROOF_LINES.lookNotice, options);
      return;
    case "hand":
      showCard(lane, run, "proof-hand", proofHandCard(offer), hash);
      ask(lane, run, "proof-hand", PROOF_LINES.hand, PROOF_LINES.handNotice, options);
  }
}
