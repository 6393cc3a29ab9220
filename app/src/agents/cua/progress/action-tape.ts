/**
 * NAME     action-tape: shows a run's steps on the overlays, with a Stop while it can be stopped
 * PURPOSE  The user always sees what the agent is doing, and can end it.
 * SCOPE    createActionTape. Screen control shows a pill in a corner of its display instead.
 * NOTES    Never changes a run: a tape that cannot be shown is skipped.
 */
import type { CardStep, TapeMessage } from "#bridge/types/say.ts";
import type { OverlayFleet } from "#main/overlay/fleet/index.ts";
import type { OverlayArea } from "#main/platform/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { isCount } from "#main/shared/values.ts";
import type { Shell } from "#main/shell/contract.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { rectToBox } from "#page/lib/common/geometry.ts";
import {
  type PillCorner,
  pillInsets,
  type PillInsets,
  setPillInsets,
} from "../computer-prompt/index.ts";
import { canVeto, type ExecSession, type ExecSessionSnapshot } from "../exec-session/index.ts";

const APP_MAX = 40;
const NOTE_MAX = 120;
/** How long the tape shows the end of a run. */
const END_SHOWN_MS = 2500;
/** A plan that nobody approves by then is no longer wanted. */
const PREVIEW_SHOWN_MS = 45_000;

export interface TapeMeta {
  /** The task, or what one action does. */
  title?: string | undefined;
  sessionId?: string | undefined;
  status?: string | undefined;
  canVeto?: boolean | undefined;
  /** The steps are only planned. */
  isPreview?: boolean | undefined;
  /** Set for screen control, whose pill shows the fields below. */
  mode?: "computer" | undefined;
  displayId?: number | undefined;
  corner?: PillCorner | undefined;
  app?: string | undefined;
  note?: string | undefined;
  /** The number of steps so far. */
  step?: number | undefined;
}

export interface ActionTape {
  /** A tape whose status is a final one is cleared soon after. */
  readonly driveTape: (steps: readonly CardStep[], meta: TapeMeta) => void;
  readonly clearTape: () => void;
  /** Shows a session from now until its end. Returns a function that shows it again when only `meta` has changed. */
  readonly followSession: (
    session: ExecSession,
    meta: (snapshot: ExecSessionSnapshot) => TapeMeta,
  ) => () => void;
  readonly isUp: () => boolean;
}

interface Deps {
  clock: Pick<Clock, "after">;
  screen: Pick<Shell["screen"], "getAllDisplays">;
  fleet: Pick<
    OverlayFleet,
    "forEachMoxelOverlay" | "overlayForDisplay" | "sendOverlayEvent" | "tellOverlay"
  >;
  area: () => Pick<OverlayArea, "workAreaInsets">;
}

export function createActionTape({ clock, screen, fleet, area }: Deps): ActionTape {
  let isUp = false;
  /** The display that alone shows the tape; null if all do. */
  let shownOn: number | null = null;
  let cancelClear = () => {};

  const displayOf = (displayId: number | undefined) =>
    screen.getAllDisplays().find(({ id }) => id === displayId) ?? null;

  /** What the system's bar takes of the display. The pill is drawn, and told to the model, clear of it. */
  function cuPillInset(displayId: number | undefined): PillInsets | null {
    const display = attempt(() => displayOf(displayId));
    const system = display && attempt(() => area().workAreaInsets(display.bounds));
    if (!display || !system) return null;
    const bounds = rectToBox(display.bounds);
    const inset = pillInsets(system, bounds);
    const hasBar = inset.bottom > 0 || inset.left > 0 || inset.right > 0;
    setPillInsets(bounds, hasBar ? inset : null);
    return hasBar ? inset : null;
  }

  function cuTapeFields(meta: TapeMeta): Partial<TapeMessage> {
    if (meta.mode !== "computer") return {};
    const { corner, app = "", note = "", step, displayId } = meta;
    const inset = cuPillInset(displayId);
    return {
      mode: "computer",
      corner: corner === "bl" ? "bl" : "br",
      app: cutText(app, APP_MAX),
      note: cutText(note, NOTE_MAX),
      step: isCount(step) ? step : 0,
      ...(inset && { inset }),
    };
  }

  function driveTape(steps: readonly CardStep[], meta: TapeMeta): void {
    const { status } = meta;
    cancelClear();
    if (status && !canVeto(status)) cancelClear = clock.after(END_SHOWN_MS, clearTape);
    if (meta.isPreview) cancelClear = clock.after(PREVIEW_SHOWN_MS, clearTape);
    const wasUp = isUp;
    isUp = true;
    const message: TapeMessage = {
      steps: [...steps],
      sessionId: meta.sessionId ?? null,
      status: status ?? null,
      canVeto: meta.canVeto === true,
      title: meta.title?.replace(/^./u, (first) => first.toUpperCase()) || null,
      ...cuTapeFields(meta),
    };
    attempt(() => {
      const display = message.mode ? displayOf(meta.displayId) : null;
      const entry = display && fleet.overlayForDisplay(display);
      const before = shownOn;
      shownOn = entry ? display.id : null;
      // A run can move on to an app on another display.
      if (entry && wasUp && before !== shownOn)
        fleet.forEachMoxelOverlay((win) => {
          if (win !== entry.win) fleet.tellOverlay(win, "overlay:tape-clear", {});
        });
      if (entry) fleet.sendOverlayEvent(entry.win, "overlay:tape", message);
      else
        fleet.forEachMoxelOverlay(
          (win) => void fleet.sendOverlayEvent(win, "overlay:tape", message),
        );
    });
  }

  /** Sends without showing the overlays, which may be hidden. */
  function clearTape(): void {
    cancelClear();
    isUp = false;
    attempt(() =>
      fleet.forEachMoxelOverlay((win) => void fleet.tellOverlay(win, "overlay:tape-clear", {})),
    );
  }

  return {
    driveTape,
    clearTape,
    followSession(session, meta) {
      const show = (snapshot: ExecSessionSnapshot): void => {
        const { id, tape, status, canVeto: canStop } = snapshot;
        driveTape(tape, { sessionId: id, status, canVeto: canStop, ...meta(snapshot) });
      };
      show(session.toJSON());
      session.subscribe(show);
      return () => {
        const now = session.toJSON();
        if (now.canVeto) show(now); // another run may have the tape by now
      };
    },
    isUp: () => isUp,
  };
}
