/**
 * NAME     placement: determines whose window a point of an action lands in
 * PURPOSE  A run acts only in its own app, not on Ottervale's cards, a notification or another app's window.
 * SCOPE    Exports placePoint and switchOf.
 */
import { containsPoint, type Point } from "#page/lib/common/geometry.ts";
import { secondApp } from "./second-app.ts";
import { deny } from "./types.ts";
import type { TierContext, TierDetail, TierVerdict } from "./types.ts";

export type Placement =
  | { verdict: "in-app" }
  /** no window was probed */
  | { verdict: "unknown" }
  | {
      verdict: "deny";
      why: "own-surface" | "foreign-layer" | "no-window" | "cross-app";
      owner?: string;
      notice?: true;
    }
  | { verdict: "switch"; app: string; bundle: string; pid: number };

/** `ctx.probe` must be the probe of this point. */
export function placePoint(dip: Point, ctx: TierContext): Placement {
  const { probe, target } = ctx;
  const own = ctx.ownRects?.find((rect) => containsPoint(rect, dip));
  if (own?.why === "notice-column") return { verdict: "deny", why: "foreign-layer", notice: true };
  if (own) return { verdict: "deny", why: "own-surface" };
  const inMenuBar = ctx.menuRects?.some((rect) => containsPoint(rect, dip)) === true;
  // The menu bar is a system window, so the item's pid identifies the app.
  if (inMenuBar || (probe?.menu && probe.menu.pid === target?.pid)) return { verdict: "in-app" };
  if (!probe) return { verdict: "unknown" };
  if (!Number.isInteger(probe.pid) || probe.pid <= 0 || !Number.isInteger(probe.windowId))
    return { verdict: "deny", why: "no-window" };
  if (ctx.ownPids?.includes(probe.pid)) return { verdict: "deny", why: "own-surface" };
  if (probe.pid === target?.pid) return { verdict: "in-app" };
  if (probe.layer !== 0) return { verdict: "deny", why: "foreign-layer" };
  const second = secondApp(probe.owner, ctx);
  return second
    ? { verdict: "switch", ...second, pid: probe.pid }
    : { verdict: "deny", why: "cross-app", owner: probe.owner };
}

/** The refusal of the first point that may not be acted on. */
export function refusalOf(places: readonly Placement[], app: string): TierVerdict | null {
  for (const place of places) {
    if (place.verdict !== "deny") continue;
    const detail: TierDetail = {
      app,
      ...(place.owner !== undefined && { owner: place.owner }),
      ...(place.notice && { notice: true }),
    };
    return deny(place.why, detail);
  }
  return null;
}

/** Returns a switch when all points lie in one allowed second app. A drag between apps is refused. */
export function switchOf(places: readonly Placement[], app: string): TierVerdict | null {
  const first = places.find((place) => place.verdict === "switch");
  if (!first) return null;
  const together = places.every((place) => place.verdict === "switch" && place.pid === first.pid);
  return together
    ? {
        tier: "switch",
        why: "second-app",
        detail: { app: first.app, bundle: first.bundle, pid: first.pid, from: app },
      }
    : deny("cross-app", { app, owner: first.app });
}
