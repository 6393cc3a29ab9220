/**
 * NAME     graph: opens a sound source and turns it into frames for the main process
 * PURPOSE  The microphone and a call's sound go through the same audio graph, for every feature.
 * SCOPE    openMicrophone, openLoopback and onDevicesChanged for notes; microphoneStream, createFrameContext and
 *          connectFrames for the hold microphone as well
 */
import { keepRunning } from "#page/lib/dom/keep-running.ts";

const RATE = 48_000;
const WORKLET = "pcm-worklet.js";
/** Notes go on for hours, so the audio thread wakes once for each frame. By default, it wakes three times as often. */
const NOTES_LATENCY_S = 0.03;
const MICROPHONE: MediaTrackConstraints = {
  channelCount: 1,
  echoCancellation: true,
  noiseSuppression: true,
  autoGainControl: true,
};
/** Asks for the computer's sound without this app's own. The DOM types lack the constraint. */
const LOOPBACK_AUDIO: MediaTrackConstraints & { restrictOwnAudio: boolean } = {
  restrictOwnAudio: true,
};
const LEVEL_SAMPLES = 256;
const LEVEL_GAIN = 3.5;

export type OnFrame = (frame: ArrayBuffer) => void;

export interface SoundSource {
  /** How loud it is now, 0 to 1. */
  level(): number;
  /** The device that the stream runs on, if it is known. */
  deviceId: string | undefined;
  hasEnded(): boolean;
  close(): void;
}

export interface Loopback extends SoundSource {
  /** The system reported that this app's own sound is left out. */
  ownAudioLeftOut: boolean;
}

interface SourceEvents {
  onFrame: OnFrame;
  /** The source ended by itself. It does not follow a `close`. */
  onEnded: () => void;
}

/** Without a device, it opens the system's current default. */
export async function openMicrophone(
  events: SourceEvents,
  deviceId?: string,
): Promise<SoundSource> {
  return buildGraph(await microphoneStream(deviceId), events);
}

/** The system offers its sound only together with a picture, which is dropped at once. */
export async function openLoopback(events: SourceEvents): Promise<Loopback> {
  const stream = await navigator.mediaDevices.getDisplayMedia({
    video: true,
    audio: LOOPBACK_AUDIO,
  });
  for (const track of stream.getVideoTracks()) track.stop();
  const [track] = stream.getAudioTracks();
  if (!track) throw new Error("no loopback audio track on this platform");
  const settings: MediaTrackSettings & { restrictOwnAudio?: unknown } = track.getSettings();
  const source = await buildGraph(stream, events);
  return { ...source, ownAudioLeftOut: settings.restrictOwnAudio === true };
}

/** Returns a function that stops listening. */
export function onDevicesChanged(listener: () => void): () => void {
  navigator.mediaDevices.addEventListener("devicechange", listener);
  return () => navigator.mediaDevices.removeEventListener("devicechange", listener);
}

export function microphoneStream(deviceId?: string): Promise<MediaStream> {
  const device = deviceId === undefined ? {} : { deviceId: { exact: deviceId } };
  return navigator.mediaDevices.getUserMedia({ audio: { ...MICROPHONE, ...device } });
}

/** Every context runs at the same rate, whatever the device's own rate is. */
export async function createFrameContext(options?: AudioContextOptions): Promise<AudioContext> {
  const context = new AudioContext({ ...options, sampleRate: RATE });
  try {
    await context.audioWorklet.addModule(WORKLET);
    return context;
  } catch (error) {
    void context.close();
    throw error;
  }
}

/**
 * Returns the stream's node, and a function that disconnects it. That resolves once the audio thread has let go: the
 * browser never frees a context that is closed earlier. In a suspended context, it waits until the context resumes.
 */
export function connectFrames(
  context: AudioContext,
  mediaStream: MediaStream,
  onFrame: OnFrame,
): { source: AudioNode; disconnect: () => Promise<void> } {
  const source = new MediaStreamAudioSourceNode(context, { mediaStream });
  const frames = new AudioWorkletNode(context, "pcm-proc");
  const muted = new GainNode(context, { gain: 0 }); // an audio graph runs only when connected to an output
  frames.port.onmessage = ({ data }: MessageEvent<ArrayBuffer | null>) => data && onFrame(data);
  source.connect(frames).connect(muted).connect(context.destination);
  return {
    source,
    disconnect() {
      for (const node of [source, frames, muted]) node.disconnect();
      return new Promise((ended) => {
        // Replaces the listener, with all that it holds: the browser may keep the port for long.
        frames.port.onmessage = ({ data }: MessageEvent<ArrayBuffer | null>) => {
          if (data) return;
          frames.port.close();
          ended();
        };
        frames.port.postMessage("end");
      });
    },
  };
}

export function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

async function buildGraph(
  stream: MediaStream,
  { onFrame, onEnded }: SourceEvents,
): Promise<SoundSource> {
  const tracks = stream.getAudioTracks();
  const hasEnded = () => tracks.every(({ readyState }) => readyState === "ended");
  try {
    const context = await createFrameContext({ latencyHint: NOTES_LATENCY_S });
    keepRunning(context);
    const { source, disconnect } = connectFrames(context, stream, onFrame);
    const analyser = new AnalyserNode(context, {
      fftSize: LEVEL_SAMPLES,
      smoothingTimeConstant: 0.6,
    });
    source.connect(analyser);
    const closeGraph = () => void disconnect().then(() => context.close());
    if (hasEnded()) {
      closeGraph();
      throw new Error("the device went away while it was opened");
    }
    for (const track of tracks) track.addEventListener("ended", onEnded);
    const heard = new Uint8Array(LEVEL_SAMPLES);
    return {
      deviceId: tracks[0]?.getSettings().deviceId,
      hasEnded,
      level() {
        analyser.getByteTimeDomainData(heard);
        return loudness(heard);
      },
      close() {
        for (const track of tracks) track.removeEventListener("ended", onEnded);
        stopTracks(stream);
        closeGraph();
      },
    };
  } catch (error) {
    stopTracks(stream);
    throw error;
  }
}

/** Takes samples around 128. */
function loudness(samples: Uint8Array): number {
  let sum = 0;
  for (const sample of samples) sum += ((sample - 128) / 128) ** 2;
  return Math.min(1, LEVEL_GAIN * Math.sqrt(sum / samples.length));
}
