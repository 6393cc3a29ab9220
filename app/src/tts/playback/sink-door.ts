/**
 * NAME     sink-door: the only path by which audio reaches the playback page
 * PURPOSE  Chunks carry no generation. The speaker that last announced a line owns the player, and the pushes of any
 *          other are dropped. The app has one speaker, the pump; a journey may play sound of its own.
 * SCOPE    createSinkDoor; each speaker calls `speaker(listener)` once
 * NOTES    Every announced line ends exactly once: by its speaker's `done` with a reason or `clear`,
 *          or else by a call of `onOver`, even if the page never reports.
 */
import type { TtsDone, TtsPlaying } from "#bridge/types/speech.ts";
import type { Send } from "#main/app/channel-registry.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";

type LineOver = "ended" | "taken" | "lost";

export interface SinkListener {
  /** The line has become audible. */
  onHeard(gen: number): void;
  /**
   * "ended": the page has let go of the line. "taken": another speaker has cut it off. "lost": its page has crashed or
   * was reloaded.
   */
  onOver(gen: number, why: LineOver): void;
  /** The page let go of the line without playing any of it. Called after `onOver`. */
  onUnplayable?(gen: number): void;
  /** The user pressed Stop. Returns whether this speaker had anything to stop. */
  onStop(): boolean;
}

export interface SinkSpeaker {
  /** Announces a line and takes the player. The page halts whatever it was playing. */
  playing(line: TtsPlaying): void;
  /** Returns false, and sends nothing, unless this speaker owns the player. */
  chunk(bytes: Uint8Array): boolean;
  /**
   * Without a reason, the line plays to its end. With one, it is over at once. Sends nothing while
   * another speaker owns the player.
   */
  done(result: TtsDone): void;
  /** Silences the player for every owner. */
  clear(): void;
  /** The generation of this speaker's line in the player, or 0. */
  gen(): number;
}

export interface SinkDoor {
  speaker(listener: SinkListener): SinkSpeaker;
  /** The generation of the line in the player, or 0. */
  liveGen(): number;
  /** Takes the page's playback report. */
  report(gen: number, state: "playing" | "ended"): void;
  /** Passes the user's Stop to every speaker. Returns whether anything was stopped. */
  stopAll(): boolean;
  /** Ends the line of a page that crashed or was reloaded. */
  pageGone(): void;
}

interface Held extends TtsPlaying {
  owner: SinkListener;
  bytes: number;
  isHeard?: true;
  cancelDeadline?: () => void;
}

/** The lowest data rates that voices use, so that a deadline never cuts a line short. */
const MIN_MP3_BYTES_PER_MS = 4;
const MIN_PCM_BYTES_PER_MS = 32;
const DEADLINE_SLACK_MS = 5000;
const SUPERSEDED: TtsDone = { ok: true, reason: "superseded" };

export function createSinkDoor(send: Send, clock: Pick<Clock, "after">): SinkDoor {
  const listeners: SinkListener[] = [];
  let held: Held | null = null;
  let seq = 0;

  return {
    speaker,
    liveGen: () => held?.gen ?? 0,
    report(gen, state) {
      const line = held;
      if (line?.gen !== gen) return;
      if (state === "playing") {
        line.isHeard = true;
        attempt(() => line.owner.onHeard(gen));
        return;
      }
      end("ended");
      if (!line.isHeard) attempt(() => line.owner.onUnplayable?.(gen));
    },
    stopAll: () => listeners.map((listener) => attempt(() => listener.onStop())).includes(true),
    pageGone: () => end("lost"),
  };

  function speaker(me: SinkListener): SinkSpeaker {
    listeners.push(me);
    const vacate = () => (held?.owner === me ? void release() : end("taken"));
    return {
      gen: () => (held?.owner === me ? held.gen : 0),
      playing(line) {
        vacate();
        held = { ...line, owner: me, bytes: 0 };
        send("moxel:tts:playing", line);
      },
      chunk(mp3) {
        if (held?.owner !== me) return false;
        held.bytes += mp3.length;
        send("moxel:tts:audio-chunk", { seq: ++seq, mp3 });
        return true;
      },
      done(result) {
        if (held && held.owner !== me) return;
        send("moxel:tts:done", result);
        if (result.reason || !result.ok) release();
        else if (held) awaitEnd(held);
      },
      clear() {
        if (!held) return;
        vacate();
        send("moxel:tts:done", SUPERSEDED);
      },
    };
  }

  function awaitEnd(line: Held): void {
    if (line.bytes === 0) return end("ended"); // the page reports nothing for a line without audio
    const bytesPerMs = line.mime === "audio/mpeg" ? MIN_MP3_BYTES_PER_MS : MIN_PCM_BYTES_PER_MS;
    const longestMs = line.bytes / bytesPerMs / (line.rate || 1);
    line.cancelDeadline?.();
    line.cancelDeadline = clock.after(longestMs + DEADLINE_SLACK_MS, () => {
      send("moxel:tts:done", SUPERSEDED);
      end("ended");
    });
  }

  function end(why: LineOver): void {
    const line = release();
    if (line) attempt(() => line.owner.onOver(line.gen, why));
  }

  function release(): Held | null {
    const line = held;
    held = null;
    line?.cancelDeadline?.();
    return line;
  }
}
