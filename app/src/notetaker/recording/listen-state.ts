/**
 * NAME     listen-state: starts and stops taking notes
 * PURPOSE  Every way of starting or stopping comes through here, so each does the same things in the same order.
 * SCOPE    createListenState, for the Notetaker's wire.
 * NOTES    A recording passes through these states. A new one can start while earlier ones are finishing.
 *
 *            state      | entered by                        | a start        | a stop
 *            -----------|-----------------------------------|----------------|------------
 *            off        | launch; the summary is settled    | -> waiting     | nothing
 *            waiting    | a start                           | nothing        | -> finishing
 *            recording  | the first frame of the microphone | nothing        | -> finishing
 *            finishing  | a stop                            | opens the next | nothing
 *
 *          A start whose microphone stays silent, or whose session is refused, goes from waiting to off, and nothing of
 *          it is kept.
 */
import type { ListenPush } from "#bridge/types/speech.ts";
import type { Send } from "#main/app/channel-registry.ts";
import type { LaneSessions } from "#main/services/gateway/lane-sessions.ts";
import { createLog } from "#main/shared/log.ts";
import type { EngineMode } from "#main/speech/engine/types.ts";
import type { NativeCapture } from "../capture/native-capture.ts";
import type { Discussion, Discussions } from "./discussion.ts";
import type { Records } from "./records.ts";
import type { MicWait } from "./mic-wait.ts";
import type { Watchdog } from "./watchdog.ts";

const log = createLog("notetaker");

/** The speech engine of one recording, and the turns that it still holds back. */
export interface Ears {
  readonly mode: EngineMode;
  /** Resolves once the last words are in the transcript. */
  finish(): Promise<void>;
  /** Transcribes nothing more. What is on its way still arrives. */
  disable(): void;
  /** Drops everything that is not in the transcript yet. */
  stop(): void;
}

interface Deps<Hearing> {
  send: Send;
  discussions: Discussions;
  records: Pick<Records, "changed" | "save" | "remove">;
  /** Says why nothing could be transcribed now; null if a recording may start. */
  refusal: () => string | null;
  /** `gaveUp` is called when nothing more can be transcribed. The user has been told why. */
  startEars: (discussion: Discussion, gaveUp: () => void) => Hearing;
  meeting: Pick<LaneSessions["meeting"], "start" | "stop">;
  native: Pick<NativeCapture, "startNativeMicCapture" | "startNativeSystemCapture" | "stop">;
  micWait: Pick<MicWait, "begin" | "cancel">;
  watchdog: Pick<Watchdog, "reset">;
  /** Writes the summary. Resolves once it is filed or given up. */
  recap: (discussion: Discussion) => Promise<void> | undefined;
  /** What runs beside a recording. It cannot prevent a start or a stop. */
  neighbours: {
    started(isFresh: boolean): void;
    /** Called before `stopped`, while the live cues still know the meeting. */
    digest(): string;
    stopped(): void;
  };
}

export interface ListenState<Hearing extends Ears = Ears> {
  readonly capturing: () => boolean;
  /** Also true while the words of an ended recording are transcribed and summarised. */
  readonly isBusy: () => boolean;
  /** Resolves once the ended recordings are in their transcripts, or given up. */
  readonly lastWords: () => Promise<void>;
  /** Of the running recording. */
  readonly ears: () => Hearing | null;
  readonly applyListenState: (on: boolean) => boolean;
  /** Stops a recording that never began, and keeps nothing of it. */
  readonly undo: () => void;
  /** What the page's capture follows; null when no notes are taken. */
  readonly push: () => Extract<ListenPush, { active: true }> | null;
  /**
   * The account has changed: ends its recording, and drops what its recordings still have in flight. Returns true if that
   * was words of an ended one.
   */
  readonly forget: () => boolean;
  /** The app quits. */
  readonly close: () => void;
}

interface Ending {
  keepsNothing: boolean;
  /** The gateway refused the session at once, so there was no recording at all. */
  isRefused?: boolean;
}

interface Recording<Hearing> {
  discussion: Discussion;
  /** The current discussion before the start. */
  earlier: Discussion;
  ears: Hearing;
  isFresh: boolean;
  /** Its last words are in the transcript. */
  isWhole: boolean;
}

export function createListenState<Hearing extends Ears>(deps: Deps<Hearing>): ListenState<Hearing> {
  const { send, discussions, native, micWait, watchdog, neighbours } = deps;
  let recording: Recording<Hearing> | null = null;
  /** Maps each ended recording to the arrival of its last words. */
  const finishing = new Map<Recording<Hearing>, Promise<void>>();

  function beside(task: () => void): void {
    try {
      task();
    } catch (error) {
      log.error("a neighbour failed:", error);
    }
  }

  function push(): Extract<ListenPush, { active: true }> | null {
    if (!recording) return null;
    const { ears, isFresh, discussion } = recording;
    return { active: true, tier: ears.mode, fresh: isFresh, id: discussion.id };
  }

  function start(): void {
    // A recording that hears nothing would look like any other, and the call would go by.
    const refusal = deps.refusal();
    if (refusal) return send("notice", { message: refusal, kind: "error" });
    const earlier = discussions.current();
    const isFresh = discussions.ntOpenDiscussion();
    const discussion = discussions.current();
    watchdog.reset();
    deps.meeting.start(sessionRefused);
    const gaveUp = () => {
      if (recording?.discussion === discussion) stop({ keepsNothing: false });
    };
    const ears = deps.startEars(discussion, gaveUp);
    recording = { discussion, earlier, isFresh, ears, isWhole: false };
    const state = push();
    if (state) send("listen:state", state);
    micWait.begin();
    native.startNativeSystemCapture();
    native.startNativeMicCapture();
    beside(() => neighbours.started(isFresh));
    // Only now is it known which call the recording belongs to, and so which of two meetings at the same time.
    beside(() => void discussions.invitedTo(discussion));
  }

  function stop({ keepsNothing, isRefused = false }: Ending): void {
    const ended = recording;
    if (!ended) return;
    const { discussion } = ended;
    if (!keepsNothing) {
      deps.records.changed(discussion);
      deps.records.save(); // while it still counts as running, so that it ends now
    }
    recording = null;
    micWait.cancel();
    watchdog.reset();
    native.stop();
    beside(() => (discussion.digest = neighbours.digest()));
    if (keepsNothing) {
      ended.ears.stop();
      discussion.clear();
      deps.records.remove(discussion.id);
    }
    if (isRefused) discussions.reopen(ended.earlier);
    // The page closes its microphone at once, whatever is left to do here.
    const how = { ...(keepsNothing && { wipe: true }), ...(isRefused && { isRefused }) };
    send("listen:state", { active: false, ...how });
    beside(() => neighbours.stopped());
    void (keepsNothing ? endSession() : finish(ended)).catch((error: unknown) =>
      log.error("a recording did not finish:", error),
    );
  }

  /** For example when the month's hours have run out. The user has been told. */
  function sessionRefused(hadNone: boolean): void {
    const isRefused = hadNone && recording?.discussion.transcript.length === 0;
    stop({ keepsNothing: isRefused, isRefused });
    // Their requests would only be refused again, each with a sentence of its own.
    for (const { ears } of finishing.keys()) ears.disable();
  }

  async function finish(ended: Recording<Hearing>): Promise<void> {
    const lastWords = ended.ears.finish();
    finishing.set(ended, lastWords);
    try {
      await lastWords;
      ended.isWhole = true;
      // Not after an account change, which took it out.
      if (finishing.has(ended)) await deps.recap(ended.discussion);
    } finally {
      finishing.delete(ended);
      await endSession();
    }
  }

  /** Every recording under way uses the same session. */
  async function endSession(): Promise<void> {
    if (!recording && finishing.size === 0) await deps.meeting.stop();
  }

  return {
    push,
    capturing: () => recording !== null,
    isBusy: () => recording !== null || finishing.size > 0,
    lastWords: () => Promise.allSettled(finishing.values()).then(() => {}),
    ears: () => recording?.ears ?? null,
    applyListenState(on) {
      if (on && !recording) start();
      if (!on) stop({ keepsNothing: false });
      return recording !== null;
    },
    undo: () => stop({ keepsNothing: true }),
    forget() {
      const isMissingWords = [...finishing.keys()].some(({ isWhole }) => !isWhole);
      stop({ keepsNothing: false });
      for (const { ears, discussion } of finishing.keys()) {
        ears.stop();
        discussion.clear();
      }
      finishing.clear();
      return isMissingWords;
    },
    close() {
      recording?.ears.stop();
      for (const { ears } of finishing.keys()) ears.stop();
    },
  };
}
