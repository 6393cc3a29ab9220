/**
 * NAME     page-world: the page's end of the bridge in the development shell
 * PURPOSE  Installs what a preload script exposes, frozen, before any page script runs.
 * SCOPE    Exports start, which runs at the start of each document.
 */
import { ASK_PERMISSION, createCrossing, EXPOSE, type Crossing } from "./crossing.ts";

export function start(): void {
  window.addEventListener(
    "ottervale-wire",
    (event) => {
      event.stopImmediatePropagation();
      if (event instanceof FocusEvent && event.relatedTarget) join(event.relatedTarget);
    },
    { capture: true, once: true },
  );
}

function join(wire: EventTarget): void {
  const expose = (name: unknown, api: unknown) => {
    if (typeof name !== "string" || Object.hasOwn(globalThis, name))
      throw new Error("Cannot bind an API on top of an existing property on the window object");
    Object.defineProperty(globalThis, name, { value: frozen(api), enumerable: true });
  };
  const crossing = createCrossing(wire, "page");
  crossing.offer(expose, EXPOSE);
  if (navigator.mediaDevices) guardMedia(navigator.mediaDevices, crossing);
}

/** Sends each media request to the app's permission handlers, since the browser itself grants them all. */
function guardMedia(devices: MediaDevices, crossing: Crossing): void {
  const ask = async (permission: string): Promise<unknown> => {
    const allowed = await crossing.call(ASK_PERMISSION, [permission]);
    if (allowed === false) throw new DOMException("Permission denied", "NotAllowedError");
    return allowed;
  };
  const microphone = devices.getUserMedia.bind(devices);
  devices.getUserMedia = async (wanted) => {
    const sound = await ask("media");
    const stream = await microphone(wanted);
    return sound instanceof Uint8Array ? hearing(stream, Uint8Array.from(sound).buffer) : stream;
  };
  devices.getDisplayMedia = async (wanted) => {
    const sound = await ask("display-capture");
    const stream = document.createElement("canvas").captureStream(1);
    if (wanted?.audio && sound instanceof Uint8Array)
      for (const track of await playing(Uint8Array.from(sound).buffer)) stream.addTrack(track);
    return stream;
  };
}

/** The browser's own way to play a file as the microphone drops sound on a busy machine. */
async function hearing(stream: MediaStream, wav: ArrayBuffer): Promise<MediaStream> {
  const [device] = stream.getAudioTracks();
  if (!device) return stream;
  const tracks = await playing(wav);
  const settings = device.getSettings();
  for (const track of tracks)
    Object.defineProperties(track, {
      label: { value: device.label },
      getSettings: { value: () => settings },
    });
  device.stop();
  return new MediaStream([...tracks, ...stream.getVideoTracks()]);
}

/** Returns an audio track that plays the WAV file once, then silence until it is stopped. */
async function playing(wav: ArrayBuffer): Promise<MediaStreamTrack[]> {
  const context = new AudioContext();
  const source = new AudioBufferSourceNode(context, { buffer: await context.decodeAudioData(wav) });
  const out = new MediaStreamAudioDestinationNode(context);
  source.connect(out);
  source.start();
  const tracks = out.stream.getAudioTracks();
  for (const track of tracks) {
    const stop = track.stop.bind(track);
    track.stop = () => {
      stop();
      void context.close();
    };
  }
  return tracks;
}

function frozen(value: unknown): unknown {
  if (typeof value !== "object" || value === null || Object.isFrozen(value)) return value;
  if (ArrayBuffer.isView(value)) return value; // bytes can't be frozen
  Object.freeze(value);
  for (const inner of Object.values(value)) frozen(inner);
  return value;
}
