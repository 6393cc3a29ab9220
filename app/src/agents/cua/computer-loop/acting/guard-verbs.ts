/**
 * NAME     guard-verbs: checks every input verb once more at the moment it is called
 * PURPOSE  A Stop, a held talk key or a card that has just come up must reach the verb that is about to act.
 * SCOPE    guardVerbs, pointWhy, verbWhy, postedFor, settleReturns
 * NOTES    Letting a button go is never checked and never waits: it only removes input.
 */
import type { OwnRect } from "#main/agents/gates/cu-action-tier/index.ts";
import { containsPoint, type Point } from "#page/lib/common/geometry.ts";
import type { PressArgs, VerbRefusal } from "../../input-helper/types.ts";
import { isAlive, isBrowserTarget, pause, type Run } from "../run-state.ts";
import type { MappedAction } from "../../screen-control/map-member.ts";
import type { ActVerbs } from "../types.ts";

/** An app needs this long to show the next line after a Return. */
const RETURN_SETTLE_MS = 120;

interface Checks {
  /** Waits while the user is talking. Null when no one is. */
  holdWait: () => Promise<void> | null;
  /** Why the run may not act any more, or null. */
  verbWhy: () => string | null;
  /** Why none of these points may be acted on, or null. */
  pointWhy: (points: readonly Point[]) => string | null;
}

export function guardVerbs(verbs: ActVerbs, { holdWait, verbWhy, pointWhy }: Checks): ActVerbs {
  function guard<Args, Result>(
    verb: (args: Args) => Promise<Result>,
    pointsOf: (args: Args) => readonly (Point | null)[] = () => [],
  ): (args: Args) => Promise<Result | VerbRefusal> {
    return async (args) => {
      await waitFor(holdWait);
      const reason = verbWhy() ?? pointWhy(pointsOf(args).filter((point) => point !== null));
      return reason === null ? verb(args) : { ok: false, reason };
    };
  }
  const { click, drag, scroll, press, type, move, down, up, releaseHeld } = verbs;
  return {
    click: guard(click, (at) => [at]),
    drag: guard(drag, ({ from, to }) => [from, to]),
    scroll: guard(scroll, (at) => [pointIn(at)]),
    press: guard(press),
    type: guard(type),
    move: guard(move, (at) => [at]),
    down: guard(down, (at) => [pointIn(at)]),
    up,
    releaseHeld,
  };
}

async function waitFor(holdWait: Checks["holdWait"]): Promise<void> {
  try {
    await holdWait();
  } catch {
    // A hold that cannot be read is no hold. The other checks still stand.
  }
}

const pointIn = (args?: Partial<Point>): Point | null =>
  args?.x !== undefined && args.y !== undefined ? { x: args.x, y: args.y } : null;

/** Why the run may not act any more. */
export function verbWhy(run: Run): string | null {
  if (!isAlive(run)) return "aborted";
  const { enabled, computerUse } = run.options.settings().cua;
  return enabled && computerUse ? null : "cua-disabled";
}

/** Ottervale's own surfaces are read afresh: a card may have come up since the step was rated. */
export function pointWhy(run: Run, points: readonly Point[]): string | null {
  if (points.length === 0) return null;
  let own: readonly OwnRect[];
  try {
    own = run.options.ownRects(run.target.displayId);
  } catch {
    return "own-surface-unread";
  }
  const hit = points
    .map((point) => own.find((rect) => containsPoint(rect, point)))
    .find((rect) => rect !== undefined);
  if (!hit) return null;
  return hit.why === "notice-column" ? "notice-column" : "own-surface";
}

/**
 * Types a list by events that are sent to the app. On the real keyboard a list app can lose the first letters of a line
 * while it makes the next row.
 */
export function postedFor(run: Run, verbs: ActVerbs, { member, steps }: MappedAction): ActVerbs {
  const typesList = member === "type" && steps.some(({ verb }) => verb === "press");
  if (!typesList || !run.options.hid || isBrowserTarget(run.target)) return verbs;
  const { signal } = run;
  return {
    ...verbs,
    type: (args) => verbs.type({ ...args, hid: false, signal }),
    press: (args) => verbs.press({ ...args, hid: false, signal }),
  };
}

/** Waits after each Return of a typed text, until the app takes the next line. */
export function settleReturns(run: Run, verbs: ActVerbs, { member }: MappedAction): ActVerbs {
  if (member !== "type") return verbs;
  return {
    ...verbs,
    async press(args: PressArgs) {
      const done = await verbs.press(args);
      const isReturn = /^(?:return|enter)$/iu.test(args.keys);
      if (isReturn && done.ok && done.tier !== "hid" && args.hid !== true)
        await pause(run, RETURN_SETTLE_MS);
      return done;
    },
  };
}
