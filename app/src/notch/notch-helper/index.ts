/**
 * NAME     index: the main process's side of the small surface where he is always at home
 * PURPOSE  starts it, tells it what to show, and keeps the books of whose card is up
 * SCOPE    createNotchHelper; everybody else reaches it as `services.notchHelper`
 * NOTES    a surface that is down hears nothing, and nothing waits for it: who starts one tells it everything again.
 *          Cards go to the card surface; only where none is set do they go to the small one.
 */
import type { NotchStart } from "#main/platform/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { heldPhase } from "../gates/recording-hold.ts";
import { type CardDesk, type CardTaker, createCardDesk } from "./card-owner.ts";
import { type NotchEvent, type NotchPhase, type Pill, skinOf, type TapeStep } from "./protocol.ts";
import { runSurface, type SurfaceProcess } from "./surface-process.ts";

const log = createLog("notch-helper");

/** What writes to the surface answers whether one runs. */
export interface NotchHelper extends Omit<CardDesk, "surfaceGone"> {
  /** Starts the surface unless one runs, which keeps its first listener. False when none could be started. */
  ensureHelper(onEvent: (event: NotchEvent) => void): boolean;
  show(): boolean;
  hide(): boolean;
  stop(): void;

  setActivity(phase: NotchPhase): boolean;
  /** The last phase that was asked for. */
  activity(): NotchPhase;
  /** While a meeting is recorded the surface never rests. */
  setRecording(on: boolean): boolean;
  recording(): boolean;

  draft(text: string): boolean;
  contextPills(pills: readonly Pill[]): boolean;
  tape(steps: readonly TapeStep[]): boolean;
  tapeClear(): boolean;
  model(text: string): boolean;
  setSkin(skin: unknown): boolean;
  /** Whether it reports the other apps that use the microphone. */
  micWatch(on?: boolean): boolean;
  /** A tap on the app's own tray icon. */
  trayTap(kind?: string): boolean;
  /** The person's own talk chord opens what the next phase shows. */
  chordTap(): boolean;

  /** Answers whether cards now go there. */
  setCardSurface(surface: CardTaker | null): boolean;
}

export function createNotchHelper(deps: {
  /** Null from a system that has no such surface. */
  start: () => NotchStart | null;
  clock: Pick<Clock, "after">;
}): NotchHelper {
  let surface: SurfaceProcess | null = null;
  let cardSurface: CardTaker | null = null;
  let lastPhase: NotchPhase = "idle";
  let isRecording = false;

  const write: SurfaceProcess["write"] = (command) => surface?.write(command) ?? false;
  const ownCards: CardTaker = {
    show: (card) => write({ cmd: "card", card }) && "shown",
    clear: () => write({ cmd: "cardClear" }),
  };
  const cards = createCardDesk(() => cardSurface ?? ownCards);
  const tellPhase = () => write({ cmd: "setActivity", phase: heldPhase(lastPhase, isRecording) });
  const cardWentToo = () => {
    if (!cardSurface) cards.surfaceGone();
  };

  return {
    ...cards,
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
          // on the card surface nothing is answered but by the user's own hand, which this is no proof of
          if (!cardSurface && isOfCard(event)) cards.surfaceEvent(event);
          tell(event);
        },
        lost(how) {
          if (surface === mine) surface = null;
          cardWentToo();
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
      cardWentToo();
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

    draft: (text) => write({ cmd: "draft", text }),
    contextPills: (pills) => write({ cmd: "pills", pills }),
    tape: (steps) => write({ cmd: "tape", steps }),
    tapeClear: () => write({ cmd: "tapeClear" }),
    model: (text) => write({ cmd: "model", text }),
    setSkin: (skin) => write({ cmd: "skin", skin: skinOf(skin) }),
    micWatch: (on) => write({ cmd: "micWatch", token: on === false ? "off" : "on" }),
    trayTap: (kind) => write({ cmd: "tray", kind: kind === "settings" ? "settings" : "open" }),
    chordTap: () => write({ cmd: "chordTap" }),

    setCardSurface(next) {
      cardSurface = next;
      return next !== null;
    },
  };
}

type OfCard = Parameters<CardDesk["surfaceEvent"]>[0];

function isOfCard(event: NotchEvent): event is OfCard {
  return event.event.startsWith("card");
}

function reportRefusal(start: NotchStart | null): void {
  const { why = "unsupported", path = "", detail = "" } = start ?? {};
  if (why === "binary-missing")
    log.error(`binary not found or not executable at ${path} ${detail}`);
  else if (why === "integrity") log.error("integrity check failed — refusing to spawn");
  else log.error(`spawn failed: ${detail || why}`);
}
