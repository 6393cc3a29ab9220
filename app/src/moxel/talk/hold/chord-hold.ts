/**
 * NAME     chord-hold: opens a talk hold, and closes it however it ends
 * PURPOSE  One path closes the microphone and lets Moxel speak again, whatever ended the hold.
 * SCOPE    createTalkHold, for the talk chord and the Speak button. The words are settled in chord-release.ts.
 * NOTES    For held keys, "Listening" shows from the first frame: until then nothing is heard. A click on the Speak
 *          button shows it at once, or it would seem to have done nothing while the microphone opens.
 */
import { BYTES_PER_SAMPLE, SAMPLE_RATE } from "#main/audio/pcm.ts";
import { computeReleaseMicNotice, hasLostSound } from "#main/moxel/gates/mic-recovery.ts";
import type { SpeechHold } from "#main/moxel/gates/speech-hold.ts";
import type { Questions } from "#main/moxel/question/questions.ts";
import type { TurnLog } from "#main/diagnostics/turn-log.ts";
import type { ResidentFeed } from "#main/overlay/resident-feed.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { SttEngine } from "#main/speech/gates/stt-route.ts";
import type { TalkStt } from "#main/speech/talk-stt/index.ts";
import { DOUBLE_CLICK_MS } from "#page/lib/common/double-click.ts";
import type { TurnState } from "../turn-state.ts";
import type { ReleasedHold } from "./chord-release.ts";
import { armTalkHoldStops, HOLD_LIMITS } from "./hold-stops.ts";
import { HOLD_WORDS } from "./hold-words.ts";
import type { HoldDrawing } from "./talk-drawing.ts";
import type { MicReport, TalkMic } from "./talk-mic.ts";

const log = createLog("talk");

/** "speak": the Speak button, which holds without keys. */
export type HoldSource = keyof typeof HOLD_LIMITS;

export interface TalkHold {
  /** Does nothing while the talk switch is off. Any other reason for not opening is reported. */
  onTalkChordHold(): void;
  onTalkChordRelease(durationMs: number): void;
  /** Starts a hold without keys, or ends the one that it started. */
  notchSpeakTapped(): void;
  /** Ends the hold as if its keys had come up. Returns false if none is open. */
  closeTalkHold(): boolean;
  /** The same for a click, except for the second half of the double-click that opened the hold. */
  clicked(): boolean;
  /** Discards the open hold, and the words of one that is still settling. */
  dropHolds(): void;
  isHolding(): boolean;
}

export interface TalkHoldDeps {
  clock: Pick<Clock, "now" | "after">;
  turn: Pick<TurnState, "talkHoldAt" | "talkKeysAt">;
  questions: Pick<Questions, "current">;
  isTalkOn: () => boolean;
  isMicRefused: () => boolean;
  /** Null if nothing can transcribe until the user signs in. */
  talkEngine: () => SttEngine | null;
  openHoldStt: (engine: SttEngine, turnId: string) => TalkStt;
  mic: TalkMic;
  speechHold: Pick<SpeechHold, "opened" | "closed">;
  residentFeed: Pick<ResidentFeed, "turn" | "heard" | "mic">;
  turnLog: Pick<TurnLog, "begin" | "mark" | "end">;
  drawing: Pick<HoldDrawing, "start" | "end">;
  /** Supersedes the previous turn and starts the new one's screenshots and reads. */
  beginTurn: () => void;
  /** Undoes `beginTurn` for a hold that no turn follows: drops its screenshots and lets a held run go on. */
  abandonTurn: () => void;
  showListening: (isOn: boolean) => void;
  /** Passes a frame to the main window. */
  previewFrame: (chunk: { seq: number; pcm: Buffer }) => void;
  runHold: () => { hold(): void; keysUp(): void } | undefined;
  /** While a run is live, an earlier hold may still turn out to have said "stop". */
  isRunLive: () => boolean;
  notice: (message: string, kind: "info" | "warning" | "error") => void;
  askToSignIn: () => void;
  settle: (hold: ReleasedHold) => Promise<void>;
}

interface OpenHold {
  source: HoldSource;
  stt: TalkStt;
  heldSince: number;
  logTurn: string | null;
  disarm: () => void;
}

export function createTalkHold(deps: TalkHoldDeps): TalkHold {
  const { clock, turn, mic, speechHold, residentFeed, turnLog, drawing } = deps;
  let open: OpenHold | null = null;
  /** The recognisers of the open hold and of those whose words are still settling. */
  const unsettled = new Set<TalkStt>();

  function closeUnsettled(): void {
    for (const stt of unsettled) stt.close();
    unsettled.clear();
  }

  function openHold(source: HoldSource): void {
    if (!deps.isTalkOn()) return;
    const engine = deps.talkEngine();
    if (!engine) return deps.askToSignIn();
    if (deps.isMicRefused()) return deps.notice(HOLD_WORDS.micRefused, "error");
    dropOpenHold();
    // First, so that the first word does not wait for the screenshots, and a failure interrupts nothing.
    if (!mic.startTalkMicTap({ frame: onFrame, lost: onMicLost }))
      return deps.notice(HOLD_WORDS.noMicrophone, "warning");

    const heldSince = clock.now();
    turn.talkHoldAt = heldSince;
    if (!deps.isRunLive()) closeUnsettled();
    attempt(deps.beginTurn);
    const stt = deps.openHoldStt(engine, deps.questions.current()?.id ?? "");
    const since = source === "chord" ? heldSince - turn.talkKeysAt : 0;
    const logTurn = turnLog.begin({ via: source, since });
    const disarm = armTalkHoldStops(stt, HOLD_LIMITS[source], { clock, close: closeTalkHold });
    open = { source, stt, heldSince, logTurn, disarm };
    unsettled.add(stt);
    speechHold.opened("talk");
    residentFeed.turn("listen", { src: "chord" });
    if (source === "speak") attempt(() => deps.showListening(true));
    // Drawing takes the mouse, which the user needs to press the Speak button again.
    if (source === "chord") attempt(() => drawing.start());
    attempt(() => deps.runHold()?.hold());
  }

  function onFrame(pcm: Buffer, seq: number): void {
    if (seq === 0) attempt(() => deps.showListening(true));
    attempt(() => open?.stt.sendAudio(pcm));
    attempt(() => residentFeed.mic(pcm));
    deps.previewFrame({ seq, pcm });
  }

  function onMicLost(why: "failed" | "taken"): void {
    if (why === "taken") abandonOpenHold();
    else if (open) release(open, { isMicLost: true });
  }

  function stopListening(hold: OpenHold) {
    const report = mic.stopTalkMicTap();
    open = null;
    hold.disarm();
    speechHold.closed("talk");
    residentFeed.turn("release", { src: "chord" });
    attempt(() => deps.runHold()?.keysUp());
    log.debug(`the microphone captured ${report?.bytes ?? 0} bytes`);
    if (hold.source === "chord" && report)
      turnLog.mark(holdTimes(turn.talkKeysAt, hold.heldSince, report), hold.logTurn);
    return { report, pinDrawing: drawing.end() };
  }

  /** `keysMs`: the input helper's measure, if the user ended the hold by letting go. */
  function release(hold: OpenHold, end: { keysMs?: number; isMicLost?: boolean }): void {
    const { report, pinDrawing } = stopListening(hold);
    const releasedAt = clock.now();
    const durationMs = end.keysMs ?? releasedAt - hold.heldSince;
    // A hold that nobody ended may just have been forgotten, so only a dead microphone is reported then.
    const bytes = end.keysMs !== undefined && report?.isMute ? 0 : (report?.bytes ?? 0);
    const isSilent = computeReleaseMicNotice({ durationMs, bytes, started: report !== null });
    // The system may have asked about the microphone during this very hold.
    const lost = deps.isMicRefused() ? "micRefused" : "noMicrophone";
    const silence = report?.bytes ? "noSound" : "noFrames";
    const micTrouble = end.isMicLost ? lost : isSilent ? silence : null;
    const capturedMs = ((report?.bytes ?? 0) / BYTES_PER_SAMPLE / SAMPLE_RATE) * 1000;
    const lostSound = hasLostSound({ durationMs, capturedMs });
    deps
      .settle({ ...hold, releasedAt, durationMs, micTrouble, lostSound, pinDrawing })
      .catch((error: unknown) => log.error("the release failed:", error))
      .finally(() => unsettled.delete(hold.stt));
  }

  function closeTalkHold(): boolean {
    if (!open) return false;
    release(open, {});
    return true;
  }

  function clicked(): boolean {
    const isDoubleClick =
      open?.source === "speak" && clock.now() - open.heldSince < DOUBLE_CLICK_MS;
    return isDoubleClick || closeTalkHold();
  }

  function dropOpenHold(): void {
    if (!open) return;
    const { stt, logTurn } = open;
    stopListening(open);
    stt.close();
    unsettled.delete(stt);
    residentFeed.heard("chord", "");
    turnLog.end("stopped", logTurn);
    deps.showListening(false);
  }

  function abandonOpenHold(): void {
    if (!open) return;
    dropOpenHold();
    attempt(deps.abandonTurn);
  }

  return {
    onTalkChordHold: () => openHold("chord"),
    onTalkChordRelease(keysMs) {
      if (open?.source === "chord") release(open, { keysMs });
    },
    notchSpeakTapped() {
      if (open?.source === "speak") clicked();
      else if (deps.isTalkOn()) openHold("speak");
      else deps.notice(HOLD_WORDS.off, "info");
    },
    closeTalkHold,
    clicked,
    dropHolds() {
      abandonOpenHold();
      closeUnsettled();
    },
    isHolding: () => open !== null,
  };
}

/** Milliseconds from the key press to the hold, to asking the main window for the microphone, and to its first frame. */
function holdTimes(keysAt: number, heldSince: number, { pageTimes }: MicReport) {
  if (!pageTimes) return {};
  const moments = { gate: heldSince, open: pageTimes.openAt, first: pageTimes.firstAt };
  return Object.fromEntries(
    Object.entries(moments).flatMap(([name, at]) =>
      at !== null && at >= keysAt ? [[name, at - keysAt] as const] : [],
    ),
  );
}
