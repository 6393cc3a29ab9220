/**
 * NAME     hold-mic: captures the microphone while the user holds a key to speak
 * PURPOSE  Audio reaches the main process through this page, which stays loaded while its window is
 *          hidden.
 * SCOPE    startHoldMic; the main process opens and closes the microphone for each hold
 * NOTES    A microphone that opens after its hold has ended is closed immediately.
 */
import { createLog } from "#page/lib/common/log.ts";

const log = createLog("capture");

const RATE = 48_000;
const WORKLET = "pcm-worklet.js";
const MICROPHONE: MediaTrackConstraints = {
  channelCount: 1,
  echoCancellation: true,
  noiseSuppression: true,
  autoGainControl: true,
};

interface OpenMic {
  close(): void;
}

export function startHoldMic({ ov } = window): void {
  /** 0 for none. */
  let hold = 0;
  let mic: OpenMic | null = null;
  let isWarm = false;
  let ready: Promise<AudioContext> | null = null;

  /** Created once and reused, so that a hold waits only for the microphone. */
  function context(): Promise<AudioContext> {
    ready ??= makeContext().catch((error: unknown) => {
      ready = null; // the next hold tries again
      throw error;
    });
    return ready;
  }

  function rest(): void {
    if (!hold && !isWarm) void ready?.then((it) => it.suspend()).catch(() => {});
  }

  function close(): void {
    hold = 0;
    mic?.close();
    mic = null;
  }

  async function open(id: number): Promise<void> {
    close();
    hold = id;
    const onFrame = (frame: ArrayBuffer) => {
      if (hold === id) ov.holdFrame(id, frame);
    };
    const opened = await openMic(context, onFrame, () => ov.holdFailed(id));
    if (hold === id) mic = opened;
    else opened.close();
    rest();
  }

  ov.on("audio:hold-mic", ({ id, on }) => {
    if (on) {
      open(id).catch((error: unknown) => {
        log.error("no microphone:", error);
        ov.holdFailed(id);
      });
    } else if (hold === id) {
      close();
      rest();
    }
  });
  ov.on("audio:hold-warm", ({ on }) => {
    isWarm = on;
    if (on)
      void context()
        .then((it) => it.resume())
        .catch(() => {});
    else rest();
  });

  // create it now, or the first hold would lose its first words
  void context()
    .then(rest)
    .catch(() => {});
}

async function makeContext(): Promise<AudioContext> {
  const context = new AudioContext({ sampleRate: RATE });
  try {
    await context.audioWorklet.addModule(WORKLET);
    return context;
  } catch (error) {
    void context.close();
    throw error;
  }
}

async function openMic(
  context: () => Promise<AudioContext>,
  onFrame: (frame: ArrayBuffer) => void,
  onDisconnected: () => void,
): Promise<OpenMic> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: MICROPHONE });
  for (const track of stream.getTracks()) track.addEventListener("ended", onDisconnected);
  const stop = () => {
    for (const track of stream.getTracks()) track.stop();
  };
  try {
    const graph = await context();
    await graph.resume();
    const source = new MediaStreamAudioSourceNode(graph, { mediaStream: stream });
    const frames = new AudioWorkletNode(graph, "pcm-proc");
    const muted = new GainNode(graph, { gain: 0 }); // an audio graph runs only when connected to an output
    frames.port.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => onFrame(data);
    source.connect(frames).connect(muted).connect(graph.destination);
    return {
      close() {
        stop();
        source.disconnect();
        frames.disconnect();
        muted.disconnect();
        frames.port.close();
      },
    };
  } catch (error) {
    stop();
    throw error;
  }
}
