/**
 * NAME     proof: has Final Cut Pro show once, in a library of its own, which effects it keeps
 * PURPOSE  Nothing goes into the user's edits that their own Final Cut was not shown to keep.
 * SCOPE    createProof. The lane puts its cards up; an answer names the card that it belongs to.
 */
import type { FinalCutApp } from "../find-final-cut.ts";
import { answeredCard, type CardAnswer, type ProofContext, type ProofDeps } from "./context.ts";
import { createVersionReader } from "./final-cut-version.ts";
import { handOffer, runHandSteps } from "./hand-steps.ts";
import { offerProof, type ProofAsk } from "./offer.ts";
import { type ProofYes, runProof } from "./round-trip.ts";
import { retryProof, statusOf } from "./status.ts";

export type { ProofOffer } from "./offer.ts";
export type FinalCutProof = ReturnType<typeof createProof>;

export function createProof(deps: ProofDeps) {
  const proof: ProofContext = {
    ...deps,
    versionOf: createVersionReader(deps.tools),
    pending: null,
    isBusy: false,
  };
  return {
    offer: (ask: ProofAsk) => offerProof(proof, ask),
    /** The round trip through the Scratch library. */
    run: (answer: ProofYes) => runProof(proof, answer),
    /** The user's answer whether the masks sit on the face. */
    async look({ yes, ...answer }: CardAnswer & { yes: boolean }) {
      const answered = answeredCard(proof, "look", answer);
      if (!answered.ok) return answered;
      const { version, finalCut, media, project } = answered.card;
      proof.pending = null;
      proof.store.look(version, yes);
      const hand = handOffer(proof, { version, finalCut, media, project });
      return { ok: true as const, onFace: yes, hand };
    },
    hand: (answer: CardAnswer & { yes: boolean }) => runHandSteps(proof, answer),
    /** What a touch-up of that recording may rely on. */
    async provenFor({ finalCut, media }: { finalCut: FinalCutApp | null; media: string }) {
      const version = await proof.versionOf(finalCut);
      return version ? proof.store.provenFor(version, { media }) : null;
    },
    status: (asked: Parameters<typeof statusOf>[1]) => statusOf(proof, asked),
    retry: (asked: Parameters<typeof retryProof>[1]) => retryProof(proof, asked),
  };
}
