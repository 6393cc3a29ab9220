/**
 * NAME     landing-check: tests at draw time that a grounded point's element is still there
 * PURPOSE  A dialog can close while the model answers, and a ring around nothing misleads.
 * SCOPE    checkLanding, the last step of placing a turn's closing point
 * NOTES    One-way: it removes a ring and never moves one. Any failure keeps the point.
 */
import type { GroundedPoint } from "#bridge/types/overlay.ts";
import {
  AX_TARGET_LIMIT,
  type GroundRead,
  landingCandidates,
  landingCheckable,
  sanitizeAxLabel,
  sanitizeAxRole,
  sanitizeDecisionText,
  stillPresentInRead,
} from "#main/moxel/grounding/ax-ground/index.ts";
import type { SceneLedger } from "#main/moxel/grounding/scene-ledger/index.ts";
import type { Question } from "#main/moxel/question/question.ts";
import { abortError } from "#main/providers/human-error.ts";
import { noul, prob, type RouterModel } from "#main/providers/ixo/index.ts";
import { withTimeout } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";

const log = createLog("talk-mode");

export const LANDING_READ_TIMEOUT_MS = 1500;
export const LANDING_IXO_TIMEOUT_MS = 1200;
const PRESENCE_FLOOR = 0.4;

export interface LandingDeps {
  clock: Pick<Clock, "after">;
  routerModel: Pick<RouterModel, "isEnabled" | "decideSafe">;
  readFrontmost: (options: {
    timeoutMs: number;
    signal?: AbortSignal | undefined;
  }) => Promise<GroundRead>;
}

export interface LandingTurn {
  question: Pick<Question, "id" | "words" | "signal">;
  ledger: SceneLedger | null;
}

/** It has no coordinates, so the overlay has nothing to ring. */
export interface VetoedPoint {
  kind: "point";
  label: string;
  none: true;
  grounded: false;
  landingVeto: "ixo-absent";
}

/** Rejects with an "AbortError" when the turn is cancelled meanwhile. */
export async function checkLanding(
  point: GroundedPoint,
  turn: LandingTurn,
  deps: LandingDeps,
): Promise<GroundedPoint | VetoedPoint> {
  const isGone = await hasGone(point, turn, deps).catch((error: unknown) => {
    if (!turn.question.signal.aborted) log.warn("landing check failed:", error);
    return false;
  });
  if (turn.question.signal.aborted) throw abortError();
  if (!isGone) return point;
  const { label } = point;
  return { kind: "point", label, none: true, grounded: false, landingVeto: "ixo-absent" };
}

async function hasGone(
  point: GroundedPoint,
  { question, ledger }: LandingTurn,
  deps: LandingDeps,
): Promise<boolean> {
  const { routerModel } = deps;
  const { words, signal, id: turnId } = question;
  if (!point.grounded || !routerModel.isEnabled() || !landingCheckable(point, ledger)) return false;
  const targets = (await readFreshForLanding(signal, deps))?.targets;
  if (signal.aborted || !targets?.length) return false;
  // An element that is present can still score under the floor, so asking could only do harm.
  if (stillPresentInRead(point, targets)) return false;

  const elements = landingCandidates(point, targets, AX_TARGET_LIMIT).map((target, index) => ({
    id: target.token || `t${index}`,
    role: sanitizeAxRole(target.role),
    label: sanitizeAxLabel(target.label),
    ...target.bounds,
  }));
  const lookingFor =
    sanitizeAxLabel(point.groundLabel || point.label) || sanitizeDecisionText(words);
  const decision = await routerModel.decideSafe({
    state: { lookingFor, elements },
    questions: { present: noul("Is the specific element described still present on this screen?") },
    signal,
    turnId,
    timeoutMs: LANDING_IXO_TIMEOUT_MS,
    maxAttempts: 1,
  });
  const presence = prob(decision?.answers, "present");
  return presence !== null && presence < PRESENCE_FLOOR;
}

/** Resolves null if the read takes too long. */
function readFreshForLanding(
  signal: AbortSignal,
  { clock, readFrontmost }: LandingDeps,
): Promise<GroundRead | null> {
  const reading = readFrontmost({ timeoutMs: LANDING_READ_TIMEOUT_MS, signal });
  return withTimeout(clock, LANDING_READ_TIMEOUT_MS, reading);
}
