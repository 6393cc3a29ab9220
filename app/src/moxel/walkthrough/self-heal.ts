/**
 * NAME     self-heal: finds a planned step's control again when its name has changed
 * PURPOSE  If "Save as PDF" became "Save PDF", the step is retargeted to that control.
 * SCOPE    healStep, detectMismatch, findFuzzyTarget, findNearest
 */
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { isAbort } from "#main/providers/human-error.ts";
import type { RouterModel } from "#main/providers/ixo/index.ts";
import type { Point } from "#main/shell/contract.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { boxCenter } from "#page/lib/common/geometry.ts";
import { type GroundTarget, resolvePointViaIxo } from "../grounding/ax-ground/index.ts";
import type { CompanionObservation, PlanAnswer, StepScene } from "./types.ts";
import { KIND_ROLES, labelParts } from "../grounding/label-check/index.ts";

/**
 * One full word out of two scores 0.5 and passes; one partial word out of two scores 0.25 and
 * doesn't.
 */
const FUZZY_THRESHOLD = 0.4;
/** Points. */
const SPATIAL_TOLERANCE_PX = 150;
/** Timeout of the single router model call. */
const IXO_HEAL_TIMEOUT_MS = 1200;
/** Minimum length of a partial word match. */
const PART_MIN = 3;

export type Mismatch<T> =
  | { matched: true; target: T }
  | { matched: false; reason: "no-label" | "no-targets" | "label-absent" };

/**
 * Looks for the same label, apart from case, spacing and punctuation. If several controls share
 * it, the first in the observation is returned.
 */
export function detectMismatch<T extends GroundTarget>(
  label: string | undefined,
  observation: { targets: readonly T[] } | null,
): Mismatch<T> {
  if (!label) return { matched: false, reason: "no-label" };
  if (!observation) return { matched: false, reason: "no-targets" };
  const wanted = norm(label);
  const target = observation.targets.find((it) => norm(it.label) === wanted);
  return target ? { matched: true, target } : { matched: false, reason: "label-absent" };
}

/**
 * Scores each control by the words it shares with the label and returns the best. "Save as PDF"
 * against "Save PDF" shares two words, and 2 / 3 passes. A label without usable words finds
 * nothing.
 */
export function findFuzzyTarget<T extends GroundTarget>(
  label: string | undefined,
  targets: readonly T[],
): { target: T; score: number } | null {
  const wanted = tokensOf(label);
  let best: { target: T; score: number } | null = null;
  if (wanted.length === 0) return best;
  for (const target of targets) {
    const own = tokensOf(target.label);
    const shared = wanted.reduce((sum, word) => sum + likeness(word, own), 0);
    // Dividing by the longer word count lowers the score for extra words on either side, so a
    // single common word can't match a long label.
    const score = shared / Math.max(wanted.length, own.length);
    // The comparison with the best so far is strict, so on equal scores the earlier control stays.
    if (score >= FUZZY_THRESHOLD && score > (best?.score ?? 0)) best = { target, score };
  }
  return best;
}

/**
 * Rates one wanted word: 1 if the control has it, 0.5 if one word contains the other, as with
 * "save" and "saved", and otherwise 0.
 */
function likeness(word: string, own: readonly string[]): number {
  if (own.includes(word)) return 1;
  const isPart = (part: string, whole: string): boolean =>
    part.length >= PART_MIN && whole.includes(part);
  // PART_MIN applies to the contained word, so the "as" of "save as" gains nothing from "paste".
  return own.some((its) => isPart(its, word) || isPart(word, its)) ? 0.5 : 0;
}

function findByRole<T extends GroundTarget>(role: string, targets: readonly T[]): T[] {
  const wanted = role.toLowerCase();
  // An empty role selects nothing, and a control without a role never matches.
  return wanted ? targets.filter((target) => target.role?.toLowerCase() === wanted) : [];
}

/**
 * Measures to the middle of each box, so a large control can be too far away even when its edge is
 * close. Controls without bounds are skipped, and the first of equally near ones wins.
 */
export function findNearest<T extends GroundTarget>(
  x: number,
  y: number,
  targets: readonly T[],
): { target: T; distance: number } | null {
  let best: { target: T; distance: number } | null = null;
  for (const target of targets) {
    if (!target.bounds) continue;
    const middle = boxCenter(target.bounds);
    const distance = Math.hypot(middle.x - x, middle.y - y);
    if (distance <= SPATIAL_TOLERANCE_PX && distance < (best?.distance ?? Infinity))
      best = { target, distance };
  }
  return best;
}

// ---- healing --------------------------------------------------------------------------------------------------------

export type Healing =
  | { healed: true; strategy: "fuzzy" | "router" | "nearest" | "replan"; patchedStep: StepScene }
  | { healed: false; strategy: "aborted"; reason: "aborted" }
  | { healed: false; strategy: "none"; reason: "nothing-like-it" };

/**
 * Everything is optional: without a model or a replan function, healStep skips that strategy.
 */
interface HealOptions {
  signal?: AbortSignal;
  turnId?: string;
  model?: Pick<RouterModel, "decideSafe"> | null;
  /** Plans the same screen once more. */
  replan?: (about: {
    step: StepScene;
    observation: CompanionObservation;
  }) => Promise<PlanAnswer | null>;
}

const ABORTED = { healed: false, strategy: "aborted", reason: "aborted" } as const;

/** Tries the strategies from cheapest to most expensive. */
export async function healStep(
  step: StepScene,
  observation: CompanionObservation,
  { signal, turnId, model, replan }: HealOptions = {},
): Promise<Healing> {
  if (signal?.aborted) return ABORTED;
  const { targets } = observation;
  const label = labelOfStep(step);
  // The three strategies that find a control on the screen differ just in name, so they share this
  // result; replan brings a scene of its own instead.
  const aimedAt = (strategy: "fuzzy" | "router" | "nearest", at: string): Healing => ({
    healed: true,
    strategy,
    patchedStep: patchStep(step, at),
  });

  const fuzzy = findFuzzyTarget(label, targets)?.target.label;
  if (fuzzy) return aimedAt("fuzzy", fuzzy);

  if (model) {
    // Just the model sees the narrowed list. The fuzzy and nearest strategies search all controls.
    const among = { ...observation, targets: filterByKind(label, targets) };
    const options = {
      model,
      timeoutMs: IXO_HEAL_TIMEOUT_MS,
      ...(signal && { signal }),
      ...(turnId && { turnId }),
    };
    // Passes the spoken text along with the label, since the old name alone has just failed to
    // match. An abort error counts as no choice; other errors reject healStep.
    const meant = await resolvePointViaIxo(wordsOfStep(step, label), among, options).catch(
      (error: unknown) => {
        if (!isAbort(error)) throw error;
        return null;
      },
    );
    // The session may have ended during the wait, so this check comes before the choice is used
    // and before the remaining strategies run. An abort error that leaves this signal untouched
    // lets healing go on.
    if (signal?.aborted) return ABORTED;
    if (meant) return aimedAt("router", meant.groundLabel);
  }

  const place = placeOf(step);
  // Stays empty if the step gives no position, no control is within reach or the nearest one has
  // no label. Each of these leads on to the new plan.
  const nearest = place && findNearest(place.x, place.y, targets)?.target.label;
  if (nearest) return aimedAt("nearest", nearest);

  const plan = await replan?.({ step, observation });
  if (signal?.aborted) return ABORTED;
  // Answers that advance or restate carry a scene, and those that hold or end don't.
  return plan && "scene" in plan
    ? { healed: true, strategy: "replan", patchedStep: plan.scene }
    : { healed: false, strategy: "none", reason: "nothing-like-it" };
}

/**
 * A label set on the step itself wins, which is how a patched step reports its new control.
 * Otherwise the first beat with a token decides. ReplayLog and stepFingerprint use this as well.
 */
export function labelOfStep({ targetLabel, beats = [] }: StepScene): string {
  return targetLabel || beats.flatMap((beat) => ("token" in beat ? beat.label : []))[0] || "";
}

/**
 * The narration describes the action better than the title, which is used only when there is none.
 * "Store it" with the narration "Press it." becomes "Store it. Press it.".
 */
function wordsOfStep({ title, beats = [] }: StepScene, label: string): string {
  const said = beats.flatMap((beat) => (beat.kind === "narrate" ? beat.text : []));
  return [label, ...(said.length ? said : [title])].join(". ");
}

/** Restricts "the Share menu" to menus, as long as there is any menu. */
function filterByKind(label: string, targets: readonly GroundTarget[]): readonly GroundTarget[] {
  // A label whose head word names no known kind of control gives no roles, and then the full list
  // is returned.
  const roles = KIND_ROLES.get(labelParts(label).head) ?? [];
  const found = [...roles].flatMap((role) => findByRole(role, targets));
  return found.length ? found : targets;
}

/** Uses only a position given in the step, since the pointer may be anywhere. */
function placeOf({ beats = [] }: StepScene): Point | null {
  // The first beat with a position wins. A box counts by its middle, and a point anchored to its
  // target has no x and is passed over.
  for (const beat of beats) {
    if ("bounds" in beat && beat.bounds) return boxCenter(beat.bounds);
    if (beat.kind === "point" && "x" in beat) return { x: beat.x, y: beat.y };
  }
  return null;
}

/**
 * Points the step at another control and leaves its title and spoken text unchanged. It builds new
 * beats, so the step passed in isn't modified.
 */
function patchStep(step: StepScene, label: string): StepScene {
  const patched = (beat: SceneBeat): SceneBeat => {
    // Beats with a token take the whole label, because the overlay searches the screen by it. The
    // anchored pointer's caption is cut to 40 characters, the limit the planner uses too.
    if ("token" in beat) return { ...beat, label };
    return "anchor" in beat ? { ...beat, label: cutText(label, 40) } : beat;
  };
  return { ...step, targetLabel: label, beats: (step.beats ?? []).map(patched) };
}

/** Drops non-Latin letters. */
function norm(label: string | undefined): string {
  // "Save as…" becomes "save as": each run of other characters turns into one space, so words stay
  // apart.
  return (label ?? "")
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, " ")
    .trim();
}

function tokensOf(label: string | undefined): string[] {
  // Splitting an empty string yields one empty word, which the filter removes; otherwise a blank
  // label would count as having a word.
  return norm(label).split(" ").filter(Boolean);
}
