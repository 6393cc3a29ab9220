/**
 * NAME     offer: finds out after a delivery what this Final Cut Pro still has to show
 */
import { sha256 } from "#main/shared/values.ts";
import type { FinalCutApp } from "../find-final-cut.ts";
import { type CheckMedia, SCRATCH_EVENT } from "./check-projects.ts";
import { needsLut, type ProofContext } from "./context.ts";
import { fittingClip, type HandOffer, handOffer } from "./hand-steps.ts";
import { checkFacts, EFFECTS } from "./read-back/index.ts";
import { readCheck } from "./round-trip.ts";
import { sampleCheck } from "./sample-check.ts";
import { proofFolder } from "./scratch-library.ts";

export interface ProofAsk {
  finalCut: FinalCutApp;
  /** The check project that the job wrote. */
  check: string | null;
  media: CheckMedia | null;
  /** The edit's colour waits for the Custom LUT effect. */
  lut?: boolean;
  /** The touch-up is held, and wrote no check project: the app's own clip takes its place. */
  sample?: boolean;
}
export type ProofOffer =
  | { kind: "proof"; hash: string; count: number; effects: string[] }
  | HandOffer;

/** The offered card replaces the one before it. Null when there is nothing to show. */
export async function offerProof(proof: ProofContext, ask: ProofAsk): Promise<ProofOffer | null> {
  // A file written now could be taken for the export that a running check waits for.
  if (proof.isBusy) return null;
  const { finalCut, lut = false, sample = false } = ask;
  const dir = !ask.check && sample ? proofFolder(proof) : null;
  const own = dir ? sampleCheck({ ...proof.samplePaths(), dir }) : null;
  const { check, media } = own ?? ask;
  if (!check && !lut) return null;
  const version = await proof.versionOf(finalCut);
  if (!version) return null;
  const entry = proof.store.get(version);

  const text = check && !entry?.ran ? await readCheck(check) : null;
  if (proof.isBusy) return null;
  const effects = text === null ? [] : effectsOf(text);
  if (check && text !== null && effects.length > 0) {
    const sha = sha256(text);
    const hash = sha256(JSON.stringify({ card: "proof", ver: version, check: sha, effects }));
    const card = { hash, version, finalCut, media, check, sha };
    proof.pending = { kind: "proof", ...card, needsLut: needsLut(proof) };
    return { kind: "proof", hash, count: effects.length, effects };
  }
  const clip = lut && needsLut(proof) && !entry?.lutProject ? fittingClip(media) : null;
  if (clip) {
    if (entry?.handDeclined) return null;
    const kinds = ["custom-lut"] as const;
    const hash = sha256(
      JSON.stringify({ card: "proof-hand", ver: version, kinds, media: clip.file }),
    );
    proof.pending = { kind: "hand", hash, version, finalCut, kinds, media: clip, project: null };
    return { kind: "hand", hash, kinds };
  }
  if (!entry?.ran) return null;
  // The steps by hand come after the look at the masks, which still waits for its answer.
  if (proof.pending?.kind === "look" && proof.pending.version === version) return null;
  return handOffer(proof, { version, finalCut, media, project: entry.project ?? null });
}

/** The names of the effects that a check project tries. None for any other project. */
function effectsOf(text: string): string[] {
  const facts = checkFacts(text);
  if (!facts.ok || facts.event !== SCRATCH_EVENT) return [];
  return [...new Set(facts.steps.flatMap(({ effect }) => (effect ? EFFECTS[effect].label : [])))];
}
