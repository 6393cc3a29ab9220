/**
 * NAME     push-door: the single path for every push to an overlay
 * PURPOSE  Secrets are redacted, a loading page misses nothing, and what was cleared before the page loaded is never
 *          shown.
 * SCOPE    Exports createOverlayDoor, for the fleet.
 * NOTES    Load state is tracked here, because the shell still reports "loading" in its load-finished event.
 */
import type { PayloadOf, PushTo } from "#bridge/channels.ts";
import type { Presented } from "../present-window.ts";
import { attempt } from "#main/shared/errors.ts";
import { isRecord } from "#main/shared/values.ts";
import type { Secrets } from "#main/moxel/question/secrets.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import { overlaySafe } from "./overlay-safe.ts";

export type OverlayPush = PushTo<"overlays">;

export interface OverlayDoor {
  /**
   * Redacts, sends and shows the overlay. Returns "deferred" while the page loads; `sent` then receives the
   * outcome.
   */
  sendOverlayEvent<C extends OverlayPush>(
    win: ShellWindow,
    channel: C,
    payload: PayloadOf<C>,
    sent?: (outcome: Presented) => void,
  ): Presented | "deferred";
  /**
   * Sends without showing the window. A page that is still loading misses the message, but queued messages that
   * it clears are dropped.
   */
  tellOverlay<C extends OverlayPush>(win: ShellWindow, channel: C, payload?: PayloadOf<C>): boolean;
  /** Like `tellOverlay`, but queued while the page loads. For lasting state. */
  informOverlay<C extends OverlayPush>(win: ShellWindow, channel: C, payload: PayloadOf<C>): void;
  /** Queues messages for a new window until its page has loaded. */
  awaitLoad(win: ShellWindow): void;
  hasLoaded(win: ShellWindow): boolean;
  /** Whether a drawing is queued for this window's page. */
  hasWaitingScene(win: ShellWindow): boolean;
  /** Moves the queue of a page that never loaded to its replacement. Cards are moved separately. */
  moveWaiting(from: ShellWindow, to: ShellWindow): void;
  /** Moves only the subtitles, which fit any display. */
  moveCaptions(from: ShellWindow, to: ShellWindow): void;
}

interface Waiting {
  channel: OverlayPush;
  payload: unknown;
  presents: boolean;
  sent?: ((outcome: Presented) => void) | undefined;
}

export function createOverlayDoor(
  secrets: Pick<Secrets, "hide">,
  present: (win: ShellWindow) => Presented,
): OverlayDoor {
  const waitingFor = new WeakMap<ShellWindow, Waiting[]>();

  /** A failure to redact never prevents delivery. */
  const safe = (payload: unknown): unknown =>
    attempt(() => overlaySafe(payload, secrets)) ?? payload;

  function deliver(win: ShellWindow, { channel, payload, presents }: Waiting): Presented {
    attempt(() => win.webContents.send(channel, payload)); // the page may be closing
    return (presents && attempt(() => present(win))) || "skipped";
  }

  return {
    sendOverlayEvent(win, channel, payload, sent) {
      const push: Waiting = { channel, payload: safe(payload) ?? {}, presents: true, sent };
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
      deliver(win, { channel, payload: safe(payload), presents: false });
      return true;
    },
    informOverlay(win, channel, payload) {
      const push: Waiting = { channel, payload: safe(payload), presents: false };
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
    hasWaitingScene: (win) =>
      waitingFor.get(win)?.some(({ channel }) => channel === "overlay:show") === true,
    moveWaiting(from, to) {
      const left = waitingFor.get(from)?.splice(0) ?? [];
      waitingFor.get(to)?.push(...left.filter(({ channel }) => channel !== "overlay:say"));
    },
    moveCaptions(from, to) {
      const captions = waitingFor.get(from)?.filter(({ channel }) => channel === "overlay:caption");
      const waiting = waitingFor.get(to);
      for (const caption of captions ?? []) {
        if (waiting) waiting.push(caption);
        else deliver(to, caption);
      }
    },
  };
}

function isGone(win: ShellWindow): boolean {
  return win.isDestroyed() || win.webContents.isDestroyed() || win.webContents.isCrashed();
}

/** The messages that a clear cancels. */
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
  // Otherwise the overlay would take the mouse with nobody left to end it.
  if (clear === "overlay:draw-end")
    return (
      push.channel === "overlay:draw-start" &&
      isRecord(push.payload) &&
      push.payload["mode"] === "talk"
    );
  return (
    clear === "overlay:say-clear" &&
    push.channel === "overlay:say" &&
    isRecord(push.payload) &&
    push.payload["slot"] === slot &&
    (key === undefined || push.payload["key"] === key)
  );
}
