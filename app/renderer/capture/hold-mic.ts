/**
 * NAME     hold-mic: the microphone while somebody holds a key to speak
 * PURPOSE  the main process hears them through this page, which stays loaded while its window is hidden
 * SCOPE    startHoldMic; the main process says for which hold it opens and closes
 * NOTES    what was opened for a hold that is over by then is closed at once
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

  /** Made once and kept, so that a hold waits for its microphone alone. */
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

  // the first hold of a run would lose its first words to this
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
    const muted = new GainNode(graph, { gain: 0 }); // a graph runs only towards an output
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
