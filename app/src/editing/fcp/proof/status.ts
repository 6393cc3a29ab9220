/**
 * NAME     status: where a Final Cut Pro's first-use proof stands, and asking it again
 * PURPOSE  The Edit Studio shows it beside the skin touch-up. A retry proves nothing by itself.
 */
import { sha256 } from "#main/shared/values.ts";
import type { FinalCutApp } from "../find-final-cut.ts";
import type { CheckMedia } from "./check-projects.ts";
import { type ProofContext, type Refused, refused } from "./context.ts";
import { handKinds, type HandOffer, handOffer } from "./hand-steps.ts";
import { EFFECTS } from "./read-back/index.ts";
import type { HandKind, ProofEntry, RetryKind } from "./store.ts";

export interface ProofStatus {
  version: string;
  ran: boolean;
  /** The effects' names in Final Cut. */
  proven: string[];
  /**
   * Set by the first thing that is lacking: a run, the mask keys, then the user's verdict.
   */
  masks: "not-run" | "not-back" | "to-look" | "proven" | "said-no";
  held: { what: string; why: string }[];
  handOpen: HandKind[];
  handDeclined: boolean;
  retry: RetryKind[];
}
export type RetryEnd =
  | {
      ok: true;
      what: RetryKind;
      /** Final Cut may show another project by now. */
      look?: { hash: string; project: string | null };
      hand?: HandOffer | null;
    }
  | Refused;

/**
 * Null only when no version can be told. A version with no entry yet still gets a status, with ran
 * false and empty lists.
 */
export async function statusOf(
  proof: ProofContext,
  { finalCut, media = null }: { finalCut: FinalCutApp | null; media?: Partial<CheckMedia> | null },
): Promise<ProofStatus | null> {
  const version = await proof.versionOf(finalCut);
  if (!version) return null;
  const entry = proof.store.get(version);
  // The ids come from the stored entry, so one that EFFECTS doesn't know is dropped from the names
  // instead of failing the lookup.
  const ids = Object.keys(entry?.effects ?? {});
  return {
    version,
    ran: entry?.ran === true,
    proven: ids.flatMap((id) => (isEffect(id) ? EFFECTS[id].label : [])),
    masks: masksOf(entry),
    held: (entry?.held ?? []).map(({ what, why }) => ({ what, why })),
    handOpen: handKinds(proof, version, media),
    handDeclined: Boolean(entry?.handDeclined),
    retry: retriesOf(entry),
  };
}

/**
 * An own-property test, so that an id such as "constructor" isn't taken for an effect.
 */
const isEffect = (id: string): id is keyof typeof EFFECTS => Object.hasOwn(EFFECTS, id);

/**
 * The order matters: maskLook means something only once a run has brought the keys back. Null is
 * an unanswered look and false is a no, so the two must not be merged.
 */
function masksOf(entry: ProofEntry | null): ProofStatus["masks"] {
  if (!entry?.ran) return "not-run";
  if (!entry.maskKeys) return "not-back";
  if (entry.maskLook === null) return "to-look";
  return entry.maskLook ? "proven" : "said-no";
}

/**
 * A look can be asked again until the answer was yes, and needs a project to look at. After a run
 * with mask keys, a no and project "Check", this gives look and round-trip.
 */
function retriesOf(entry: ProofEntry | null): RetryKind[] {
  if (!entry) return [];
  const { maskKeys, maskLook, project, handDeclined, ran } = entry;
  return [
    ...(maskKeys && maskLook !== true && project ? ["look" as const] : []),
    ...(handDeclined ? ["hand" as const] : []),
    ...(ran ? ["round-trip" as const] : []),
  ];
}

/**
 * Refuses while a proof is running, then lets the store reopen the question; a null from there
 * means there was nothing to ask again. Only a look leaves a pending card.
 */
export async function retryProof(
  proof: ProofContext,
  { finalCut, what, media }: { finalCut: FinalCutApp; what: RetryKind; media: CheckMedia | null },
): Promise<RetryEnd> {
  if (proof.isBusy) return refused("busy");
  const version = await proof.versionOf(finalCut);
  if (!version) return refused("no-final-cut");
  const entry = proof.store.retry(version, what);
  if (!entry) return refused("nothing-to-retry");
  const project = entry.project ?? null;
  if (what === "round-trip") return { ok: true, what }; // the next touch-up brings its card
  if (what === "hand") {
    return { ok: true, what, hand: handOffer(proof, { version, finalCut, media, project }) };
  }
  const at = proof.clock.now();
  // The retry mark keeps this hash apart from the one runProof makes, even for the same version at
  // the same moment.
  const hash = sha256(JSON.stringify({ card: "proof-look", ver: version, at, retry: true }));
  // Replaces whatever card was pending, so an answer to an earlier one no longer fits.
  proof.pending = { kind: "look", hash, version, finalCut, media, project };
  return { ok: true, what, look: { hash, project } };
}
