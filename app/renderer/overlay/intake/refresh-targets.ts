/**
 * NAME     refresh-targets: looks for a marked element again, on the screen as it is now
 * PURPOSE  A mark follows its control, and one that was not there yet is drawn once it is.
 * SCOPE    refreshTarget for an element without a place, followTarget for one that may have moved, isCovered
 */
import { type Box, boxCenter, type Size } from "#page/lib/common/geometry.ts";
import { api } from "../bridge.ts";
import { inkScale } from "../coordinates.ts";
import { type Outlined, targetOutlineBeat } from "../geometry/target-outline.ts";
import type { InkBeat, PlacedPoint } from "../scene/layer.ts";

/** Why a placed mark is not drawn. Any other failure means that the screen could not be read. */
const GONE = new Set<unknown>(["gone", "off-screen", "shut-menu", "covered"]);
const covered = new WeakSet<InkBeat | PlacedPoint>();

/** Whether the mark was left out because one of our own windows lies over its element. */
export const isCovered = (beat: InkBeat | PlacedPoint): boolean => covered.has(beat);

/** Returns null when the element is not visible. */
export async function refreshTarget(beat: InkBeat, viewBox: Size): Promise<InkBeat | null> {
  return (await lookForTarget(beat, viewBox)).mark;
}

/** `isHidden`: the element is there, but covered or out of view. */
export async function lookForTarget(
  beat: InkBeat,
  viewBox: Size,
): Promise<{ mark: InkBeat | null; isHidden: boolean }> {
  const reply = await ask(askedOf(beat));
  noteCover(beat, reply);
  return isFound(reply)
    ? { mark: outlineAt(reply, beat, viewBox), isHidden: false }
    : { mark: null, isHidden: reasonOf(reply) === "off-screen" || isCovered(beat) };
}

/**
 * Returns the mark where its element is now, or null if the element is gone. The mark is returned
 * unchanged if it belongs to no element, or if the screen cannot be read.
 */
export async function followTarget<T extends InkBeat | PlacedPoint>(
  beat: T,
  viewBox: Size,
): Promise<T | InkBeat | PlacedPoint | null> {
  const asked = beat.kind === "point" ? askedOfPoint(beat) : askedOf(beat);
  if (!asked.key && !asked.token) return beat;
  const reply = await ask({ ...asked, isPlaced: true });
  noteCover(beat, reply);
  if (!isFound(reply)) return isGone(reply) ? null : beat;
  if (beat.kind !== "point") return outlineAt(reply, beat, viewBox);
  return { ...beat, ...boxCenter(reply.bounds), bounds: reply.bounds };
}

interface Asked {
  label: string;
  token?: string | undefined;
  key?: string | undefined;
  edge?: string | undefined;
  /** The mark has a place already, so the slow search in a screenshot is not wanted. */
  isPlaced?: true;
}

function askedOf({ label, __token: token, __key: key, __edge: edge }: InkBeat): Asked {
  return { label, token, key, edge };
}

function askedOfPoint({ label, groundLabel = label, key }: PlacedPoint): Asked {
  return { label: groundLabel, key };
}

async function ask(asked: Asked): Promise<unknown> {
  try {
    return await api()?.moxelRefreshTarget(asked);
  } catch {
    return null;
  }
}

function outlineAt(reply: Outlined, beat: InkBeat, viewBox: Size): InkBeat | null {
  const { label, __token: token, __edge: edge, __askedMark: kind } = beat;
  const { __step: step, __intent: intent } = beat;
  return targetOutlineBeat(reply, {
    label,
    viewBox,
    k: inkScale(viewBox),
    ...(token ? { token } : {}),
    ...(edge ? { edge } : {}),
    ...(kind ? { kind } : {}),
    ...(intent ? { intent } : {}),
    ...(step === undefined ? {} : { step }),
  });
}

/** Whether the beat refers to an element, resolved or not. */
export function followsElement(beat: { kind: string }): beat is InkBeat {
  return "__token" in beat || "__unresolvedPlaceholder" in beat;
}

function isFound(reply: unknown): reply is { bounds: Box; role?: string; key?: string } {
  return typeof reply === "object" && reply !== null && "ok" in reply && reply.ok === true;
}

function noteCover(beat: InkBeat | PlacedPoint, reply: unknown): void {
  if (reasonOf(reply) === "covered") covered.add(beat);
  else covered.delete(beat);
}

function isGone(reply: unknown): boolean {
  return GONE.has(reasonOf(reply));
}

function reasonOf(reply: unknown): unknown {
  return typeof reply === "object" && reply !== null && "reason" in reply ? reply.reason : null;
}
