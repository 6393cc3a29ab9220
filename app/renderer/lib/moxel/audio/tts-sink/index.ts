/**
 * NAME     index: plays Moxel's speech
 * PURPOSE  The main window plays every line, even while hidden, and reports when the audio really
 *          starts and ends, and how loud it is.
 * SCOPE    createTtsSink, once per page. It dispatches `moxel-tts-notice` and `moxel-voice` on the window.
 * NOTES    A new line stops the previous one.
 */
import type { SpeechEnd, TtsDone, TtsPlaying } from "#bridge/types/speech.ts";
import type { MainSurfaces } from "#page/bridges.ts";
import { attempt } from "#page/lib/common/attempt.ts";
import { createLog } from "#page/lib/common/log.ts";
import type { PcmLane } from "../pcm-lane.ts";
import { endMsg } from "../voice-envelope/messages.ts";
import { explain, type Say } from "./explain.ts";
import { createOutputRoute } from "./lead-in.ts";
import type { Playback, PlaybackOptions, SpokenLine } from "./playback.ts";
import { createStopPill } from "./stop-pill.ts";
import { pcmRateOf, playStream } from "./streaming-lane.ts";
import { playWholeFile } from "./whole-file-lane.ts";

export interface TtsSink {
  stop(): void;
  /** Returns the sentence for a line that was not spoken, or an empty text. */
  explain(reason: string | undefined): string;
}

type PlaybackState = "playing" | "ended";

declare global {
  interface WindowEventMap {
    "moxel-tts-notice": CustomEvent<{ message: string; reason: string | undefined }>;
    "moxel-voice": CustomEvent<{ state: PlaybackState; gen: number }>;
  }
}

interface Deps {
  doc: Document;
  ov: Pick<MainSurfaces["ov"], "on">;
  moxel: Pick<MainSurfaces["moxel"], "ttsStop" | "ttsPlayback" | "ttsEnvelope">;
  /** Reads whether Moxel's face follows the voice. */
  readLifeOn: () => Promise<boolean>;
  say: Say;
}

/** The line whose audio is still arriving. */
interface Incoming extends SpokenLine {
  chunks: Uint8Array<ArrayBuffer>[];
  stream: PcmLane | null;
}
/** The line that a lane is playing, or is about to. */
interface Sounding {
  gen: number;
  playback: Playback | null;
  isHeard: boolean;
  isFollowed: boolean;
}

const CUT: ReadonlySet<SpeechEnd | undefined> = new Set(["stopped", "superseded", "meeting-live"]);
const UNSAID: ReadonlySet<SpeechEnd | undefined> = new Set(["empty-text", "tts-off"]);

const log = createLog("tts-sink");

export function createTtsSink({ doc, ov, moxel, readLifeOn, say }: Deps): TtsSink {
  const pill = createStopPill(doc, stop);
  const route = createOutputRoute();
  let incoming: Incoming | null = null;
  let sounding: Sounding | null = null;
  let isLifeOn = true;

  refreshLife();
  // Sent while a line is still being fetched, so that the lead-in costs it no time.
  ov.on("moxel:tts:wake", () => void (sounding?.isHeard || route.wake()));
  ov.on("moxel:tts:playing", onAnnounced);
  ov.on("moxel:tts:audio-chunk", ({ mp3 }) => onChunk(bytesOf(mp3)));
  ov.on("moxel:tts:done", onDone);

  function onAnnounced({ gen, mime, rate = 1 }: TtsPlaying): void {
    halt("superseded");
    const line = { gen, mime: mime || "audio/mpeg", rate: rate >= 0.5 && rate <= 2 ? rate : 1 };
    pill.show();
    const sampleRate = pcmRateOf(line.mime);
    const stream = sampleRate ? play(line, (options) => playStream(sampleRate, options)) : null;
    if (stream || !sampleRate) incoming = { ...line, chunks: [], stream };
  }

  /** Chunks still under way when a line was stopped find no incoming line, and are dropped. */
  function onChunk(bytes: Uint8Array<ArrayBuffer> | null): void {
    if (!bytes?.length) return;
    if (incoming?.stream) incoming.stream.push(bytes);
    else incoming?.chunks.push(bytes);
  }

  function onDone({ ok, reason }: TtsDone): void {
    const line = incoming;
    incoming = null;
    if (CUT.has(reason)) halt(reason);
    else if (ok === false || UNSAID.has(reason)) {
      if (line?.stream) halt("failed");
      pill.hide();
    } else {
      if (line?.stream) line.stream.end();
      else if (line?.chunks.length) play(line, (options) => playWholeFile(line.chunks, options));
      else pill.hide();
      return;
    }
    const message = explain(reason, say);
    if (message) dispatch("moxel-tts-notice", { message, reason });
  }

  /** Returns null, with the line reported as ended, if the lane cannot start. */
  function play<Lane extends Playback>(
    { gen, mime, rate }: SpokenLine,
    startLane: (options: PlaybackOptions) => Lane,
  ): Lane | null {
    const line: Sounding = { gen, playback: null, isHeard: false, isFollowed: isLifeOn };
    sounding = line;
    refreshLife();
    const live = () => sounding === line;
    const options: PlaybackOptions = {
      gen,
      mime,
      rate,
      live,
      route,
      voiceOut: line.isFollowed ? (message) => moxel.ttsEnvelope(message) : null,
      onPlaying() {
        if (!live() || line.isHeard) return;
        line.isHeard = true;
        route.markHeard();
        report("playing", gen);
      },
      onFinished() {
        if (live()) halt(line.isHeard ? "finished" : "failed");
      },
      onPaused: stop,
    };
    const lane = attempt(() => startLane(options)) ?? null;
    line.playback = lane;
    if (!lane) halt("failed");
    return lane;
  }

  function halt(reason = "stopped"): void {
    const line = sounding;
    incoming = sounding = null;
    pill.hide();
    if (!line) return;
    attempt(() => line.playback?.halt());
    if (line.isHeard) route.markHeard();
    if (line.isFollowed)
      attempt(() => moxel.ttsEnvelope(endMsg({ gen: line.gen, at: Date.now(), reason })));
    report("ended", line.gen);
  }

  function report(state: PlaybackState, gen: number): void {
    moxel.ttsPlayback(state, gen);
    dispatch("moxel-voice", { state, gen });
  }

  function dispatch<Name extends "moxel-tts-notice" | "moxel-voice">(
    name: Name,
    detail: WindowEventMap[Name]["detail"],
  ): void {
    doc.defaultView?.dispatchEvent(new CustomEvent(name, { detail }));
  }

  /** A line never waits for the setting: it uses the value of the previous read. */
  function refreshLife(): void {
    readLifeOn().then(
      (isOn) => (isLifeOn = isOn),
      (error: unknown) => log.warn("could not read the life setting:", error),
    );
  }

  function stop(): void {
    // Asked first: after the "ended" report, the main process would take the line as heard in full.
    moxel.ttsStop().catch((error: unknown) => log.warn("could not stop the synthesis:", error));
    halt();
  }

  return {
    stop,
    explain: (reason) => explain(reason, say),
  };
}

/** Accepts a byte array, a raw buffer, or a serialised Node buffer. */
function bytesOf(chunk: unknown): Uint8Array<ArrayBuffer> | null {
  if (chunk instanceof Uint8Array || Array.isArray(chunk)) return new Uint8Array(chunk);
  if (chunk instanceof ArrayBuffer) return new Uint8Array(chunk);
  return typeof chunk === "object" && chunk && "data" in chunk ? bytesOf(chunk.data) : null;
}
