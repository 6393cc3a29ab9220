/**
 * NAME     refresh-targets: looks for a marked element again, on the screen as it is now
 * PURPOSE  A mark follows its control, and one that was not there yet is drawn once it is.
 * SCOPE    refreshTarget, for code that paints marks
 */
import type { Box, Size } from "#page/lib/common/geometry.ts";
import { api } from "../bridge.ts";
import { inkScale } from "../coordinates.ts";
import { targetOutlineBeat } from "../geometry/target-outline.ts";
import type { InkBeat } from "../scene/layer.ts";

/** Returns null when the element is not visible. */
export async function refreshTarget(beat: InkBeat, viewBox: Size): Promise<InkBeat | null> {
  const { label, __token: token, __key: key, __edge: edge, __askedMark: kind } = beat;
  const { __step: step, __intent: intent } = beat;
  let reply: unknown = null;
  try {
    reply = await api()?.moxelRefreshTarget({ label, token, key, edge });
  } catch {
    // treated as not found
  }
  if (!isFound(reply)) return null;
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
