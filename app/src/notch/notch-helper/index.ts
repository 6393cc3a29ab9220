/**
 * NAME     notch-helper: the main process's client for the small surface (the notch, or the panel on Windows)
 * PURPOSE  Starts the surface and sends it commands. Secrets in a notice are redacted.
 * SCOPE    Exports createNotchHelper.
 * NOTES    Commands to a surface that is down are dropped, so the caller that starts one resends the state.
 */
import type { Secrets } from "#main/moxel/question/secrets.ts";
import { overlaySafe } from "#main/overlay/fleet/overlay-safe.ts";
import type { NotchStart } from "#main/platform/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { heldPhase } from "../gates/recording-hold.ts";
import type { Card } from "./card-rules.ts";
import { type NotchEvent, type NotchPhase, type Pill, skinOf, type TapeStep } from "./protocol.ts";
import { runSurface, type SurfaceProcess } from "./surface-process.ts";

const log = createLog("notch-helper");

/** Methods that send a command return whether a surface is running. */
export interface NotchHelper {
  /** Starts the surface. One that already runs keeps its first listener. Returns false if it cannot start. */
  ensureHelper(onEvent: (event: NotchEvent) => void): boolean;
  show(): boolean;
  hide(): boolean;
  stop(): void;

  setActivity(phase: NotchPhase): boolean;
  /** Returns the last requested phase. */
  activity(): NotchPhase;
  /** While a meeting is recorded the surface never goes idle. */
  setRecording(on: boolean): boolean;
  recording(): boolean;

  /** Shows that the microphone is live, in an open typing box too, which `setActivity` would close. */
  dictating(on: boolean): boolean;

  draft(text: string, how?: { selected: boolean }): boolean;
  contextPills(pills: readonly Pill[]): boolean;
  tape(steps: readonly TapeStep[]): boolean;
  tapeClear(): boolean;
  model(text: string): boolean;
  setSkin(skin: unknown): boolean;
  /** Turns reports of other apps' microphone use on or off. */
  micWatch(on?: boolean): boolean;
  /** A tap on the app's own tray icon. */
  trayTap(kind?: string): boolean;
  /** Tells the surface that the next phase was opened by the user's talk chord. */
  chordTap(): boolean;

  /** Shows a notice on the surface itself, which can be seen while the overlays are hidden. It can't ask anything. */
  notice(card: Card): boolean;
  noticeClear(): boolean;
  /** "lost": the surface has exited, and its notice with it. */
  onNoticeGone(heard: (how: "closed" | "lost") => void): void;
}

export function createNotchHelper(deps: {
  /** Returns null on a system without such a surface. */
  start: () => NotchStart | null;
  clock: Pick<Clock, "after">;
  secrets: Pick<Secrets, "hide">;
}): NotchHelper {
  let surface: SurfaceProcess | null = null;
  let noticeGone = (_how: "closed" | "lost"): void => {};
  let lastPhase: NotchPhase = "idle";
  let isRecording = false;

  const write: SurfaceProcess["write"] = (command) => surface?.write(command) ?? false;
  const tellPhase = () => write({ cmd: "setActivity", phase: heldPhase(lastPhase, isRecording) });

  return {
    ensureHelper(onEvent) {
      if (surface) return true;
      const started = deps.start();
      if (!started?.child) {
        reportRefusal(started);
        return false;
      }
      const tell = (event: NotchEvent) => {
        try {
          onEvent(event);
        } catch (error) {
          log.error(`${event.event} failed:`, error);
        }
      };
      const mine = runSurface(started.child, {
        clock: deps.clock,
        heard(event) {
          // An answer from here would not prove that the user has seen the question.
          if (event.event === "cardDismiss") noticeGone("closed");
          tell(event);
        },
        lost(how) {
          if (surface === mine) surface = null;
          noticeGone("lost");
          tell({ event: "error", message: how });
        },
      });
      surface = mine;
      return true;
    },
    show: () => write({ cmd: "show" }),
    hide: () => write({ cmd: "hide" }),
    stop() {
      if (!surface) return;
      surface.stop();
      surface = null;
      noticeGone("lost");
    },

    setActivity(phase) {
      lastPhase = phase;
      return tellPhase();
    },
    activity: () => lastPhase,
    setRecording(on) {
      isRecording = on;
      return tellPhase();
    },
    recording: () => isRecording,

    dictating: (on) => write({ cmd: "dictating", on }),

    draft: (text, how) => write({ cmd: "draft", text, ...(how?.selected && { selected: true }) }),
    contextPills: (pills) => write({ cmd: "pills", pills }),
    tape: (steps) => write({ cmd: "tape", steps }),
    tapeClear: () => write({ cmd: "tapeClear" }),
    model: (text) => write({ cmd: "model", text }),
    setSkin: (skin) => write({ cmd: "skin", skin: skinOf(skin) }),
    micWatch: (on) => write({ cmd: "micWatch", token: on === false ? "off" : "on" }),
    trayTap: (kind) => write({ cmd: "tray", kind: kind === "settings" ? "settings" : "open" }),
    chordTap: () => write({ cmd: "chordTap" }),

    notice: (card) => write({ cmd: "card", card: overlaySafe(card, deps.secrets) }),
    noticeClear: () => write({ cmd: "cardClear" }),
    onNoticeGone(heard) {
      noticeGone = heard;
    },
  };
}

function reportRefusal(start: NotchStart | null): void {
  const { why = "unsupported", path = "", detail = "" } = start ?? {};
  if (why === "binary-missing")
    log.error(`binary not found or not executable at ${path} ${detail}`);
  else if (why === "integrity") log.error("integrity check failed — refusing to spawn");
  else log.error(`spawn failed: ${detail || why}`);
}
