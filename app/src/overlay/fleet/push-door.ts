/**
 * NAME     push-door: the one way anything is pushed to an overlay
 * PURPOSE  no secret is written over the screen, a page that is still loading misses nothing, and what was cleared before
 *          it could be shown never shows
 * SCOPE    createOverlayDoor for the fleet; everybody else pushes through `services.overlays`
 * NOTES    whether a page has loaded is kept here: the shell still says "loading" when it tells that the load has finished
 */
import type { PayloadOf, PushTo } from "#bridge/channels.ts";
import type { Presented } from "../present-window.ts";
import { attempt } from "#main/shared/errors.ts";
import { isRecord } from "#main/shared/values.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { _overlaySafe } from "./overlay-safe.ts";

export type OverlayPush = PushTo<"overlays">;

export interface OverlayDoor {
  /**
   * Describes secrets, sends and puts the overlay on screen. "deferred": its page still loads; `sent` hears the outcome.
   */
  sendOverlayEvent<C extends OverlayPush>(
    win: ShellWindow,
    channel: C,
    payload: PayloadOf<C>,
    sent?: (outcome: Presented) => void,
  ): Presented | "deferred";
  /**
   * Only tells the page, and never brings its window on screen. A page that still loads doesn't hear it, and what waits
   * for that page but is cleared by this is dropped.
   */
  tellOverlay<C extends OverlayPush>(win: ShellWindow, channel: C, payload?: PayloadOf<C>): boolean;
  /** As `tellOverlay`, for a lasting fact that a page has to hear even if it still loads. */
  informOverlay<C extends OverlayPush>(win: ShellWindow, channel: C, payload: PayloadOf<C>): void;
  /** A new window: what is sent waits until its page has loaded. */
  awaitLoad(win: ShellWindow): void;
  hasLoaded(win: ShellWindow): boolean;
  /** What waited for a page that never came goes to its successor; its cards have a way of their own. */
  moveWaiting(from: ShellWindow, to: ShellWindow): void;
}

interface Waiting {
  channel: OverlayPush;
  payload: unknown;
  presents: boolean;
  sent?: ((outcome: Presented) => void) | undefined;
}

export function createOverlayDoor(present: (win: ShellWindow) => Presented): OverlayDoor {
  const waitingFor = new WeakMap<ShellWindow, Waiting[]>();

  function deliver(win: ShellWindow, { channel, payload, presents }: Waiting): Presented {
    attempt(() => win.webContents.send(channel, payload)); // the page may be going
    return (presents && attempt(() => present(win))) || "skipped";
  }

  return {
    sendOverlayEvent(win, channel, payload, sent) {
      const described = attempt(() => _overlaySafe(payload)) ?? payload ?? {};
      const push: Waiting = { channel, payload: described, presents: true, sent };
      const waiting = waitingFor.get(win);
      if (!waiting) return deliver(win, push);
      if (channel === "overlay:say") forget(waiting, "overlay:say-clear", payload);
      waiting.push(push);
      return "deferred";
    },
    tellOverlay(win, channel, payload) {
      const waiting = waitingFor.get(win);
      if (waiting) {
        forget(waiting, channel, payload);
        return false;
      }
      if (isGone(win)) return false;
      deliver(win, { channel, payload, presents: false });
      return true;
    },
    informOverlay(win, channel, payload) {
      const push: Waiting = { channel, payload, presents: false };
      const waiting = waitingFor.get(win);
      if (waiting) waiting.push(push);
      else if (!isGone(win)) deliver(win, push);
    },
    awaitLoad(win) {
      waitingFor.set(win, []);
      win.webContents.once("did-finish-load", () => {
        const waiting = waitingFor.get(win) ?? [];
        waitingFor.delete(win);
        for (const push of waiting) {
          const outcome = deliver(win, push);
          push.sent?.(outcome);
        }
      });
    },
    hasLoaded: (win) => !waitingFor.has(win),
    moveWaiting(from, to) {
      const left = (waitingFor.get(from) ?? []).filter(({ channel }) => channel !== "overlay:say");
      waitingFor.delete(from);
      waitingFor.get(to)?.push(...left);
    },
  };
}

function isGone(win: ShellWindow): boolean {
  return win.isDestroyed() || win.webContents.isDestroyed() || win.webContents.isCrashed();
}

/** What a clear takes off the screen, had it been there. */
const SCENE: ReadonlySet<OverlayPush> = new Set([
  "overlay:show",
  "overlay:board",
  "overlay:caption",
  "overlay:walkthrough:advance",
]);

function forget(waiting: Waiting[], clear: OverlayPush, how: unknown): void {
  const kept = waiting.filter((push) => !isCleared(push, clear, how));
  waiting.splice(0, waiting.length, ...kept);
}

function isCleared(push: Waiting, clear: OverlayPush, how: unknown): boolean {
  const { slot, key, keepAct } = isRecord(how) ? how : {};
  if (clear === "overlay:clear")
    return SCENE.has(push.channel) || (push.channel === "overlay:action" && keepAct !== true);
  if (clear === "overlay:tape-clear") return push.channel === "overlay:tape";
  if (clear === "overlay:draw-cancel") return push.channel === "overlay:draw-start";
  return (
    clear === "overlay:say-clear" &&
    push.channel === "overlay:say" &&
    isRecord(push.payload) &&
    push.payload["slot"] === slot &&
    (key === undefined || push.payload["key"] === key)
  );
}
