/**
 * NAME     context: what the steps of a first-use proof share
 */
import type { ToolDeps } from "#main/jobs/editor-app.ts";
import { customLutHarvest } from "#main/editing/story/harvest/index.ts";
import type { Readback } from "#main/editing/readback/index.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import type { FinalCutApp } from "../find-final-cut.ts";
import type { GuideDefinition, GuideEnd } from "../guide.ts";
import type { CheckMedia } from "./check-projects.ts";
import type { AppFolders } from "./sample-check.ts";
import type { HandKind, ProofStore } from "./store.ts";

/** How a card was answered. */
export type Via = "click" | "voice";

export interface ProofDeps {
  clock: Clock;
  store: ProofStore;
  tools: ToolDeps;
  /** Reads a project back from the user's own export. */
  read: Readback;
  /** Leads the user through a step by hand. */
  guide: (definition: GuideDefinition) => Promise<GuideEnd>;
  /** The only library that anything is imported into. */
  scratchLibrary: () => string;
  /** Exports are expected in this folder. */
  proofDir: () => string;
  samplePaths: () => AppFolders;
}

interface Card {
  hash: string;
  version: string;
  finalCut: FinalCutApp;
  media: CheckMedia | null;
}
export type ProofCard = Card & { kind: "proof"; check: string; sha: string; needsLut: boolean };
export type LookCard = Card & { kind: "look"; project: string | null };
export type HandCard = Card & { kind: "hand"; kinds: readonly HandKind[]; project: string | null };
export type PendingCard = ProofCard | LookCard | HandCard;

export interface ProofContext extends ProofDeps {
  versionOf: (finalCut: FinalCutApp | null) => Promise<string | null>;
  /** The last card that was offered. No other can be answered. */
  pending: PendingCard | null;
  /** A round trip or a walk through the steps by hand is under way. */
  isBusy: boolean;
}

export interface CardAnswer {
  hash: string | null;
  via: Via;
}
export interface Refused {
  ok: false;
  why: string;
  /** Can be said to the user. */
  line?: string;
}
export const refused = (why: string, line?: string): Refused => ({
  ok: false,
  why,
  ...(line && { line }),
});

/** The card that an answer belongs to. A job's yes carries another hash, and answers none. */
export function answeredCard<Kind extends PendingCard["kind"]>(
  { pending }: ProofContext,
  kind: Kind,
  { hash, via }: CardAnswer,
): { ok: true; card: Extract<PendingCard, { kind: Kind }> } | Refused {
  if (pending?.kind !== kind) return refused("not-asked");
  if (via !== "click" && via !== "voice") return refused("not-approved");
  if (hash !== pending.hash) return refused("not-this-card");
  return { ok: true, card: pending as Extract<PendingCard, { kind: Kind }> };
}

/** Runs one piece of work at a time. */
export async function whileBusy<Result>(
  proof: ProofContext,
  work: () => Promise<Result>,
): Promise<Result> {
  proof.isBusy = true;
  try {
    return await work();
  } finally {
    proof.isBusy = false;
  }
}

/** No Custom LUT effect is known yet. */
export function needsLut({ store }: ProofContext): boolean {
  return !attempt(() => customLutHarvest(store.harvest()));
}

/**
 * Sets each check project apart: "2026-12-27 at 14.05.00". More digits in a row can read as a card
 * number, which is left out of what the user is shown.
 */
export function stampOf({ clock }: ProofContext): string {
  const time = new Date(clock.now()).toISOString();
  return time.slice(0, 19).replace("T", " at ").replaceAll(":", ".");
}
