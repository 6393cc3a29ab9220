/**
 * NAME     act-layer: has the character show each action before the input lands
 * PURPOSE  The user sees where the agent is about to act.
 * SCOPE    createActLayer. The plan runner and screen control call `driveAction` around each action.
 * NOTES    Waits for the overlay, but never long, and never fails a run.
 */
import type { ActionBefore } from "#bridge/types/acts.ts";
import {
  dipBoundsToSceneLocal,
  dipToSceneLocal,
  displayForPoint,
} from "#main/moxel/grounding/action-scene.ts";
import type { OverlayEntry, OverlayFleet } from "#main/overlay/fleet/index.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { isNumber } from "#main/shared/values.ts";
import type { Shell } from "#main/shell/contract.ts";
import type { Box } from "#page/lib/common/geometry.ts";

/** The overlay acknowledges within 1.3 seconds, the end of an earlier gesture included. */
export const ACTION_ACK_TIMEOUT_MS = 1500;

/** Points are global and device-independent. */
export interface ActInfo {
  /** "park" moves the character off the target. */
  phase: "before" | "after" | "park" | "end";
  /** Absent for typing, a key or a scroll. */
  x?: number | undefined;
  y?: number | undefined;
  /** The element under the point. */
  bounds?: Box | null | undefined;
  /** With "end": how the run ended. */
  ok?: boolean | undefined;
}

export interface ActLayer {
  /** Resolves once the overlay has shown a "before", or could not in time. Otherwise at once. Never rejects. */
  readonly driveAction: (info: ActInfo) => Promise<void>;
}

interface Deps {
  clock: Pick<Clock, "after">;
  screen: Pick<
    Shell["screen"],
    "getAllDisplays" | "getCursorScreenPoint" | "getDisplayNearestPoint"
  >;
  fleet: Pick<OverlayFleet, "forEachMoxelOverlay" | "overlayForDisplay" | "sendOverlayEvent">;
  /** Calls back with each token that an overlay has acknowledged. */
  onActionSeen: (listener: (token: string) => void) => unknown;
}

export function createActLayer({ clock, screen, fleet, onActionSeen }: Deps): ActLayer {
  const waiting = new Map<string, () => void>();
  let lastToken = 0;
  /** The overlay that showed the last "before". */
  let last: OverlayEntry | null = null;
  onActionSeen((token) => waiting.get(token)?.());

  const lastAlive = (): OverlayEntry | null => (last && !last.win.isDestroyed() ? last : null);

  function overlayFor({ x, y }: ActInfo): OverlayEntry | null {
    if (isNumber(x) && isNumber(y))
      return fleet.overlayForDisplay(displayForPoint(screen.getAllDisplays(), x, y));
    // Typing goes to the window that was acted in before.
    const cursor = () => screen.getDisplayNearestPoint(screen.getCursorScreenPoint());
    return lastAlive() ?? fleet.overlayForDisplay(cursor());
  }

  function announce(info: ActInfo): Promise<void> {
    const left = lastAlive();
    last = overlayFor(info);
    if (!last) return Promise.resolve();
    // A run can move on to an app on another display. The character does not stay behind.
    if (left && left.win !== last.win)
      attempt(() => fleet.sendOverlayEvent(left.win, "overlay:action", { phase: "end", ok: true }));
    const { win, display } = last;
    const { x, y, bounds } = info;
    const token = ++lastToken;
    const message: ActionBefore = {
      phase: "before",
      token,
      ...(isNumber(x) && isNumber(y) && dipToSceneLocal({ x, y }, display)),
      ...(isNumber(x) && bounds && { bounds: dipBoundsToSceneLocal(bounds, display) }),
    };
    return new Promise((resolve) => {
      const done = (): void => {
        waiting.delete(String(token));
        cancel();
        resolve();
      };
      const cancel = clock.after(ACTION_ACK_TIMEOUT_MS, done);
      waiting.set(String(token), done);
      if (!attempt(() => fleet.sendOverlayEvent(win, "overlay:action", message))) done();
    });
  }

  return {
    async driveAction(info) {
      const { phase, ok = false } = info;
      if (phase === "before") return attempt(() => announce(info));
      if (phase === "end") {
        last = null;
        attempt(() =>
          fleet.forEachMoxelOverlay(
            (win) => void fleet.sendOverlayEvent(win, "overlay:action", { phase, ok }),
          ),
        );
        return;
      }
      const entry = lastAlive();
      if (entry) attempt(() => fleet.sendOverlayEvent(entry.win, "overlay:action", { phase }));
    },
  };
}
