/**
 * NAME     resident-feed: sends live signals to the character on the primary display
 * PURPOSE  Moxel listens, thinks and speaks in step with each turn, even when phases are reported late.
 * SCOPE    Exports createResidentFeed.
 * NOTES    A signal never shows or builds a window, and never carries the user's words. Each call returns whether a
 *          message was sent; phases advance either way.
 */
import type { TtsEnvelope } from "#bridge/types/speech.ts";
import type { TurnPhase, TurnSource, TurnStep } from "#bridge/types/resident.ts";
import type { PayloadOf } from "#bridge/channels.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { ShellWindow } from "#main/shell/contract.ts";
import type { ExpressionWire } from "#page/lib/moxel/expression.ts";
import { type JobStream, readJobSignal } from "./job-signal.ts";

const PRIMARY_CACHE_MS = 1_000;
const JOB_DEDUPE_MS = 1_000;
const KIND = /^[a-z][a-z-]{0,23}$/;

export const RESIDENT_CHANNELS = {
  envelope: "overlay:envelope",
  expression: "overlay:expression",
  turn: "overlay:turn",
  userLevel: "overlay:user-level",
  job: "overlay:job",
} as const;
type Channel = (typeof RESIDENT_CHANNELS)[keyof typeof RESIDENT_CHANNELS];

export interface ResidentFeed {
  /** "listen" opens a turn of the talk chord; every other phase belongs to the open turn of its source. */
  turn: (phase: Exclude<TurnPhase, "heard">, from?: { src?: TurnSource }) => boolean;
  /** Reports that the turn's words are known. The words themselves are not sent. */
  heard: (src: TurnSource, words: string) => boolean;
  /** A frame of the talk microphone: 16-bit mono at 16 kHz. */
  mic: (frame: Buffer) => boolean;
  /** An event as it was pushed on that stream. */
  job: (stream: JobStream, event: unknown) => boolean;
  /** Forwards a validated message with the loudness of Moxel's voice. */
  envelope: (message: TtsEnvelope) => boolean;
  /** Sends the body language of a line that is about to be spoken. The words themselves are not sent. */
  says: (line: string, gen: number, language?: string | null) => boolean;
}

export interface VoiceMeter {
  /** Returns null if there is nothing new to send. */
  push(frame: Buffer): { level: number; speaking: boolean } | null | undefined;
  reset(): void;
}

export interface ResidentFeedDeps {
  clock: Pick<Clock, "now" | "monotonic">;
  /** Returns the primary display's overlay without building one. */
  primary: () => ResidentWindow | null;
  enabled: () => boolean;
  meter: () => VoiceMeter | null;
  /** Classifies the words as a kind of small talk. */
  kindOf: (words: string) => string | null;
  /** Returns "greet" if the words open with a greeting. */
  leadOf: (words: string) => string | null;
  /** Reads a line's words into gestures and a tone. */
  expressionOf: (line: string, gen: number, language?: string | null) => ExpressionWire | null;
}
export type ResidentWindow = Pick<ShellWindow, "isDestroyed"> & {
  readonly webContents: Pick<ShellWindow["webContents"], "isDestroyed" | "isLoading" | "send">;
};

/** For each phase, the phases that it may directly follow. */
const AFTER = {
  release: ["listen"],
  composing: ["heard"],
  done: ["heard", "composing"],
  error: ["heard", "composing"],
} as const satisfies Partial<Record<TurnPhase, readonly TurnPhase[]>>;

export function createResidentFeed(deps: ResidentFeedDeps): ResidentFeed {
  const { clock } = deps;
  let open: { seq: number; src: TurnSource; phase: TurnPhase } | null = null;
  let primary: { win: ResidentWindow | null; foundAt: number } = { win: null, foundAt: -Infinity };
  let lastJob = { said: "", at: -Infinity };
  let meter: VoiceMeter | null = null;

  function target(): ResidentWindow | null {
    const now = clock.monotonic();
    if (now - primary.foundAt >= PRIMARY_CACHE_MS || !canHear(primary.win))
      primary = { win: attempt(deps.primary) ?? null, foundAt: now };
    return canHear(primary.win) ? primary.win : null;
  }

  function send<C extends Channel>(channel: C, payload: PayloadOf<C>): boolean {
    if (attempt(deps.enabled) === false) return false;
    const win = target();
    return win !== null && attempt(() => (win.webContents.send(channel, payload), true)) === true;
  }
  function sendTurn(step: TurnStep): boolean {
    if (!open) return false;
    const { seq, src } = open;
    return send("overlay:turn", { v: 1, src, seq, at: clock.now(), ...step });
  }
  function sendLevel(level: number, speaking: boolean): boolean {
    const { seq = 0 } = open ?? {};
    return send("overlay:user-level", { v: 1, level, speaking, seq, at: clock.now() });
  }
  function openTurn(src: TurnSource, phase: TurnPhase): void {
    open = { seq: (open?.seq ?? 0) + 1, src, phase };
  }

  return {
    turn(phase, { src = "chord" } = {}) {
      if (phase === "listen") {
        if (src !== "chord") return false;
        openTurn(src, phase);
        attempt(() => meter?.reset());
        return sendTurn({ phase });
      }
      if (open?.src !== src || !AFTER[phase].some((last) => last === open?.phase)) return false;
      open.phase = phase;
      const went = sendTurn({ phase });
      if (phase === "release") sendLevel(0, false); // lowers Moxel's ears
      return went;
    },

    heard(src, words) {
      if (src !== "chord") {
        if (open?.phase === "listen") return false; // the chord is held
        openTurn(src, "heard");
      } else {
        if (open?.src !== src || open.phase !== "release") return false;
        open.phase = "heard";
      }
      const empty = words.trim() === "";
      const named = empty ? null : attempt(() => deps.kindOf(words));
      const kind = named && KIND.test(named) ? named : null;
      const lead = !empty && !kind && attempt(() => deps.leadOf(words)) === "greet";
      return sendTurn({ phase: "heard", kind, empty, lead });
    },

    mic(frame) {
      if (open?.phase !== "listen") return false;
      meter ??= attempt(deps.meter) ?? null;
      const read = attempt(() => meter?.push(frame));
      if (!read || !Number.isFinite(read.level)) return false;
      const level = Math.round(Math.min(1, Math.max(0, read.level)) * 100) / 100;
      return sendLevel(level, read.speaking);
    },

    job(stream, event) {
      const signal = readJobSignal(stream, event);
      if (!signal) return false;
      const said = JSON.stringify(signal);
      const now = clock.monotonic();
      if (said === lastJob.said && now - lastJob.at < JOB_DEDUPE_MS) return false;
      lastJob = { said, at: now };
      return send("overlay:job", { v: 1, ...signal, at: clock.now() });
    },

    envelope: (message) => send("overlay:envelope", message),

    says(line, gen, language) {
      if (attempt(deps.enabled) === false) return false;
      const expression = attempt(() => deps.expressionOf(line, gen, language));
      return expression ? send("overlay:expression", expression) : false;
    },
  };
}

/** A loading page would miss the signal; it gets the next one. */
function canHear(win: ResidentWindow | null): win is ResidentWindow {
  if (!win) return false;
  const isUp = () =>
    !win.isDestroyed() && !win.webContents.isDestroyed() && !win.webContents.isLoading();
  return attempt(isUp) === true;
}
