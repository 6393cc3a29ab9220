/**
 * NAME     hold-mic: captures the microphone while the user holds a key to speak
 * PURPOSE  Audio reaches the main process through this page, which stays loaded while its window is
 *          hidden.
 * SCOPE    startHoldMic; the main process opens and closes the microphone for each hold
 * NOTES    A microphone that opens after its hold has ended is closed immediately.
 */
import { createLog } from "#page/lib/common/log.ts";
import { keepRunning } from "#page/lib/dom/keep-running.ts";
import { sleep } from "#page/lib/dom/sleep.ts";
import {
  connectFrames,
  createFrameContext,
  microphoneStream,
  type OnFrame,
  stopTracks,
} from "./graph.ts";

const log = createLog("capture");

/** The browser keeps about 20 KB of each stream that a context has heard, until the context is closed. */
const STREAMS_PER_CONTEXT = 20;
/** A running context that stands still for this long is replaced. */
const STILL_MS = 700;

interface OpenMic {
  /** Resolves once the audio context may be suspended or closed. */
  close(): Promise<void>;
}

export function startHoldMic({ ov } = window): void {
  /** 0 for none. */
  let hold = 0;
  let mic: OpenMic | null = null;
  /** Microphones that are still opening, also for holds that have ended. */
  let opening = 0;
  let isWarm = false;
  let ready: Promise<AudioContext> | null = null;
  let streams = 0;
  /** The last hold whose context was replaced. */
  let replacedFor = 0;

  /** Created before it is needed and reused, so that a hold waits only for the microphone. */
  function context(): Promise<AudioContext> {
    ready ??= createFrameContext().then(
      (made) => {
        keepRunning(made, () => hold !== 0);
        return made;
      },
      (error: unknown) => {
        ready = null; // the next hold tries again
        throw error;
      },
    );
    return ready;
  }

  function rest(): void {
    // A context that is suspended while it resumes never says so, and the microphone would stay open.
    if (hold || isWarm || opening > 0) return;
    const isWorn = streams >= STREAMS_PER_CONTEXT;
    void ready?.then((it) => (isWorn ? it.close() : it.suspend())).catch(() => {});
    if (isWorn) prepare();
  }

  function prepare(): void {
    ready = null;
    streams = 0;
    void context()
      .then(rest)
      .catch(() => {});
  }

  function close(): void {
    hold = 0;
    void (mic?.close() ?? Promise.resolve()).then(rest);
    mic = null;
  }

  async function open(id: number): Promise<void> {
    close();
    hold = id;
    let hasSound = false;
    const onFrame = (frame: ArrayBuffer) => {
      if (hold !== id) return;
      hasSound = true;
      ov.holdFrame(id, frame);
    };
    const onDisconnected = () => {
      if (hold !== id) return;
      if (hasSound) start(id);
      else ov.holdFailed(id);
    };
    opening += 1;
    const opened = await openMic(context, onFrame, onDisconnected).finally(() => (opening -= 1));
    streams += 1;
    if (hold !== id) return void opened.close().then(rest);
    mic = opened;
    void keepMoving(id, opened);
  }

  /**
   * After a quick stop and start on a busy computer, the browser may say that the context runs while it stands still for
   * ever. This hold and all later ones would hear nothing. Replaced once in a hold, because a headset that switches to its
   * microphone can also make it pause.
   */
  async function keepMoving(id: number, opened: OpenMic): Promise<void> {
    const graph = await context();
    while (mic === opened && replacedFor !== id) {
      const from = graph.currentTime;
      await sleep(STILL_MS);
      if (mic !== opened || graph.state !== "running" || graph.currentTime > from) continue;
      log.warn("the audio context stood still, and is replaced");
      replacedFor = id;
      ready = null;
      streams = 0;
      void graph.close();
      start(id);
    }
  }

  /** Called again when a headset is pulled in mid-sentence: the hold goes on with the system's next microphone. */
  function start(id: number): void {
    open(id).catch((error: unknown) => {
      // A computer without one is no fault. The user is told.
      const isAbsent = error instanceof DOMException && error.name === "NotFoundError";
      log[isAbsent ? "info" : "error"]("no microphone:", error);
      ov.holdFailed(id);
      rest();
    });
  }

  ov.on("audio:hold-mic", ({ id, on }) => {
    // It is sent again once the page has loaded, when the microphone may already be opening.
    if (on && hold !== id) start(id);
    if (!on && hold === id) close();
  });
  ov.on("audio:hold-warm", ({ on }) => {
    isWarm = on;
    if (on)
      void context()
        .then((it) => it.resume())
        .catch(() => {});
    else rest();
  });

  prepare(); // or the first hold would lose its first words
}

async function openMic(
  context: () => Promise<AudioContext>,
  onFrame: OnFrame,
  onDisconnected: () => void,
): Promise<OpenMic> {
  const stream = await microphoneStream();
  for (const track of stream.getTracks()) track.addEventListener("ended", onDisconnected);
  try {
    const graph = await context();
    // A context that runs but stands still would never answer, and the microphone would outlast its hold.
    if (graph.state !== "running") await Promise.race([graph.resume(), sleep(STILL_MS)]);
    const { disconnect } = connectFrames(graph, stream, onFrame);
    return {
      close() {
        stopTracks(stream);
        return disconnect();
      },
    };
  } catch (error) {
    stopTracks(stream);
    throw error;
  }
}
