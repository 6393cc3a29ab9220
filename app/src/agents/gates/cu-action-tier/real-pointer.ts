/**
 * NAME     real-pointer: rates a move, press or release of the real pointer
 * PURPOSE  No card can be answered while the button is held, so the question is asked at the press.
 * SCOPE    Exports tierPointer.
 * NOTES    A release that ends a drag may still ask, because the drop target is known only then. The loop first drags
 *          back to the start and releases, and repeats the drag on approval.
 */
import { isPasteItem } from "../step-effect/index.ts";
import { effectDecision } from "./effect-decision.ts";
import { dropOnField, pasteDecision } from "./paste.ts";
import { placePoint, refusalOf, switchOf } from "./placement.ts";
import { dropReading, hasMoved, inDialog, pressReading } from "./pointer.ts";
import { confirm, covered, deny } from "./types.ts";
import type { ProposedAction, TierContext, TierVerdict } from "./types.ts";

export function tierPointer(action: ProposedAction, ctx: TierContext): TierVerdict {
  const app = ctx.target?.app ?? "";
  const verb = action.steps[0]?.verb;
  const isPress = verb === "point_down";
  const isRelease = verb === "point_up";
  const point = action.point?.dip;
  if (!point) return isRelease ? covered("release", { app }) : deny("no-point", { app });

  const place = placePoint(point, ctx);
  const refused = refusalOf([place], app);
  if (refused) return refused;
  if (place.verdict === "switch" && isRelease) return deny("cross-app", { app, owner: place.app });
  const away = switchOf([place], app);
  if (away) return away;

  const hit = ctx.axAtPoint;
  const label = hit?.label ?? "";
  const drops = isRelease && !!ctx.pressAt && hasMoved(ctx.pressAt, point);
  const unplaced = place.verdict === "unknown";
  if ((isPress || drops) && isPasteItem(label, hit?.role)) {
    if (ctx.frameFresh === false) return deny("stale-frame", { app });
    const paste = pasteDecision(ctx, app, { verb: "click", label });
    return paste.tier === "covered" && unplaced
      ? confirm("no-probe", { app, verb: "click" })
      : paste;
  }
  const dropped = drops ? dropOnField(hit, ctx.axAtPress, ctx, app) : null;
  if (dropped) return dropped;

  const fx = isPress ? pressReading(ctx) : drops ? dropReading(hit, ctx) : null;
  const word = drops ? "drag" : "click";
  const decision = effectDecision(fx, ctx, { label, verb: word });
  if (decision?.tier === "deny") return decision;
  if (ctx.frameFresh === false) return deny("stale-frame", { app });
  const seen = { app, verb: word, ...(ctx.sceneUnread && { unread: true as const }) };
  if (unplaced && !isRelease) return confirm("no-probe", seen);
  if (isPress && ctx.frameFresh !== true) return confirm("frame-unverified", { ...seen, label });
  if (decision) return decision;
  if (isPress && ctx.sceneUnread) return confirm("no-probe", seen);
  if (isPress && inDialog(ctx)) return confirm("dialog", { app, label });
  if (isRelease) return covered("release", { app });
  return isPress ? covered("press", { app }) : covered("hover", { app });
}
