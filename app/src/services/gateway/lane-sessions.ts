/**
 * NAME     lane-sessions: the metered sessions of meetings and dictation
 * PURPOSE  Opens a session once, sends a heartbeat every minute and closes it at the end.
 * SCOPE    createLaneSessions. The notetaker starts and stops the meeting session; dictation requests an id per call.
 * NOTES    A caller that gets null sends its call without a session. Does nothing when signed out.
 */
import type { Clock } from "#main/shared/clock.ts";
import { withTimeout } from "#main/shared/async.ts";
import { GatewayError, isTransient, refusalFor } from "./errors.ts";
import type { Beat, MeteredLanes, SessionKind } from "./lanes.ts";

export const MEETING_BEAT_MS = 60_000;
export const DICTATION_BEAT_MS = 60_000;
/** The gateway closes a dictation session at ten minutes. */
export const DICTATION_MAX_AGE_MS = 540_000;
export const DICTATION_IDLE_MS = 180_000;
/** The longest that a dictation call waits for its session. */
export const DICTATION_WAIT_MS = 1_000;
/** Longest delay that closing the sessions adds to a sign-out. */
const STOP_WAIT_MS = 2_000;

export interface LaneSessionsDeps {
  /** Null when signed out or not using the gateway. Called at each use; returns one object per sign-in. */
  lanes: () => Pick<MeteredLanes, "sessions"> | null;
  /** Shows the error to the user. A gateway refusal carries the action to offer. */
  report: (kind: SessionKind, error: unknown) => void;
  clock: Pick<Clock, "now" | "after" | "every">;
}

export interface LaneSessions {
  meeting: {
    /**
     * Call when capture begins. `refused` is called once the gateway has refused the session permanently; with
     * `hadNone`, at once.
     */
    start(refused?: (hadNone: boolean) => void): void;
    /** Call when capture and its recap are over. Resolves once the close has succeeded or failed. */
    stop(): Promise<void>;
    ensure(): Promise<string | null>;
    id(): string | null;
    /** False after `stop`, or once the gateway has refused the session permanently. */
    wanted(): boolean;
    /** Call when the gateway no longer knows this session. `ensure` then opens another. */
    forget(id: string | null): void;
  };
  dictation: {
    /** Warms the session when dictation starts. */
    ensure(): Promise<string | null>;
    /** Returns the session id for one call, waiting briefly if a session is opening. */
    idWithin(): Promise<string | null>;
    /** Call when the gateway no longer knows this session. */
    forget(id: string | null): void;
    /** Returns why no session could be opened, or null after a success. */
    refusal(): unknown;
  };
  /** Closes both sessions at sign-out or quit, with a bounded wait. */
  stopAll(): Promise<void>;
}

interface Open {
  id: string;
  openedAt: number;
  usedAt: number;
  /** The lanes of the account that opened the session. */
  lanes: Pick<MeteredLanes, "sessions">;
}

/** Manages one kind of session. At most one is open, and a response only applies to the session it was sent for. */
function createLane(kind: SessionKind, beatMs: number, deps: LaneSessionsDeps) {
  const { clock } = deps;
  const lane = {
    open: null as Open | null,
    opening: null as Promise<string | null> | null,
    /** Generation, increased by every `end`. An open that completes in a later generation is discarded. */
    run: 0,
    beating: null as (() => void) | null,

    startClock(beat: () => unknown): void {
      lane.beating ??= clock.every(beatMs, beat);
    },
    stopClock(): void {
      lane.beating?.();
      lane.beating = null;
    },

    /** Never returns a session opened by an earlier sign-in. */
    id: (): string | null => (lane.open && lane.open.lanes === deps.lanes() ? lane.open.id : null),

    forget(id: string | null): void {
      if (lane.open?.id === id) lane.open = null;
    },

    /** Calls `failed` with the error if no session could be opened. */
    ensure(failed: (error: unknown) => void): Promise<string | null> {
      const lanes = deps.lanes();
      if (lane.open && lane.open.lanes !== lanes) void lane.end();
      if (!lanes) return Promise.resolve(null);
      if (lane.open) return Promise.resolve(lane.open.id);
      if (lane.opening) return lane.opening;
      const { run } = lane;
      const opening = lanes.sessions
        .open(kind)
        .then(({ sessionId: id }) => {
          const openedAt = clock.now();
          const opened: Open = { id, openedAt, usedAt: openedAt, lanes };
          if (lane.run === run) {
            lane.open = opened;
            return id;
          }
          // No longer wanted: close it, or it would keep being billed.
          void close(opened);
          return null;
        })
        .catch((error: unknown) => {
          if (lane.run === run) failed(error);
          return null;
        })
        .finally(() => {
          if (lane.opening === opening) lane.opening = null;
        });
      lane.opening = opening;
      return opening;
    },

    /** Forgets the session and closes it at the gateway. */
    async end(): Promise<void> {
      const { open } = lane;
      lane.run += 1;
      lane.open = null;
      lane.opening = null;
      if (open) await close(open);
    },

    /** Sends a heartbeat. Returns null if the session continues or the response is for an older session. */
    async beat(): Promise<{ ended: "again" | "for-good"; error: unknown } | null> {
      const { open } = lane;
      if (!open) return null;
      let answer: Beat;
      try {
        answer = await open.lanes.sessions.beat(open.id);
      } catch (error) {
        if (lane.open !== open || isTransient(error)) return null;
        lane.open = null;
        // The user has signed in again since, so a new session is needed.
        const isOfLastSignIn = error instanceof GatewayError && error.code === "auth_required";
        return { ended: isOfLastSignIn ? "again" : "for-good", error };
      }
      if (lane.open !== open || answer.continue) return null;
      lane.open = null;
      const refusal = refusalFor(answer.code);
      return refusal ? { ended: "for-good", error: refusal } : { ended: "again", error: null };
    },
  };
  return lane;
}

async function close({ id, lanes }: Open): Promise<void> {
  // If the close fails, the gateway expires the session three minutes after the last heartbeat.
  await lanes.sessions.close(id).catch(() => {});
}

export function createLaneSessions(deps: LaneSessionsDeps): LaneSessions {
  const { clock, report } = deps;
  const meeting = createLane("meeting", MEETING_BEAT_MS, deps);
  const dictation = createLane("dictation", DICTATION_BEAT_MS, deps);
  let wanted = false;
  let onRefused: (hadNone: boolean) => void = () => {};
  /** Dictation reports only its first failure until a session opens again. */
  let quiet = false;
  let refusal: unknown = null;

  // ---- the meeting --------------------------------------------------------------------------------------------------

  function giveUpMeeting(error: unknown, hadNone = false): void {
    wanted = false;
    meeting.stopClock();
    report("meeting", error);
    onRefused(hadNone);
  }

  function openMeeting(isBackground: boolean): Promise<string | null> {
    return meeting.ensure((error) => {
      if (!wanted) return;
      if (!isTransient(error)) giveUpMeeting(error, !isBackground);
      else if (!isBackground) report("meeting", error); // the next beat tries again
    });
  }

  async function beatMeeting(): Promise<void> {
    if (!deps.lanes()) return;
    if (meeting.open) {
      const end = await meeting.beat();
      if (!end) return;
      if (end.ended === "for-good") {
        if (wanted) giveUpMeeting(end.error);
        return;
      }
    }
    if (wanted) await openMeeting(true);
  }

  async function stopMeeting(): Promise<void> {
    wanted = false;
    meeting.stopClock();
    await meeting.end();
  }

  // ---- dictation ----------------------------------------------------------------------------------------------------

  async function ensureDictation(): Promise<string | null> {
    const old = dictation.open;
    if (old && clock.now() - old.openedAt >= DICTATION_MAX_AGE_MS) void endDictation();
    const id = await dictation.ensure((error) => {
      refusal = error;
      if (!quiet) report("dictation", error);
      quiet = true;
    });
    if (id && dictation.open?.id === id) {
      quiet = false;
      refusal = null;
      dictation.open.usedAt = clock.now();
      dictation.startClock(beatDictation);
    }
    return id;
  }

  async function beatDictation(): Promise<void> {
    const { open } = dictation;
    if (!open) return dictation.stopClock();
    if (clock.now() - open.usedAt >= DICTATION_IDLE_MS) return endDictation();
    if (!deps.lanes()) return;
    const end = await dictation.beat();
    if (end?.ended === "for-good" && !quiet) {
      quiet = true;
      report("dictation", end.error);
    }
  }

  async function endDictation(): Promise<void> {
    dictation.stopClock();
    await dictation.end();
  }

  return {
    meeting: {
      start(refused = () => {}) {
        wanted = true;
        onRefused = refused;
        meeting.startClock(beatMeeting);
        void openMeeting(false);
      },
      stop: stopMeeting,
      ensure: async () => (wanted ? openMeeting(true) : null),
      id: meeting.id,
      wanted: () => wanted,
      forget: (id) => meeting.forget(id),
    },
    dictation: {
      ensure: ensureDictation,
      idWithin: () => withTimeout(clock, DICTATION_WAIT_MS, ensureDictation()),
      forget: (id) => dictation.forget(id),
      refusal: () => refusal,
    },
    async stopAll() {
      await withTimeout(clock, STOP_WAIT_MS, Promise.all([stopMeeting(), endDictation()]));
    },
  };
}
