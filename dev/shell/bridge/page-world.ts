/**
 * NAME     page-world: the page's end of the bridge in the development shell
 * PURPOSE  Installs what a preload script exposes, frozen, before any page script runs.
 * SCOPE    Exports start, which runs at the start of each document.
 */
import {
  ASK_PERMISSION,
  createCrossing,
  EXPOSE,
  MICROPHONE_ENDED,
  type Crossing,
} from "./crossing.ts";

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
  let openings = 0;
  devices.getUserMedia = async (wanted) => {
    const sound = await ask("media");
    const opening = ++openings;
    const device = MediaDevices.prototype.getUserMedia.call(devices, wanted);
    if (!(sound instanceof Uint8Array)) return device;
    return hearing(await device.catch(ifMissing), Uint8Array.from(sound).buffer, () => {
      if (opening === openings) crossing.call(MICROPHONE_ENDED, []);
    });
  };
  devices.getDisplayMedia = async (wanted) => {
    const sound = await ask("display-capture");
    const stream = document.createElement("canvas").captureStream(1);
    if (wanted?.audio && sound instanceof Uint8Array)
      for (const track of await playing(Uint8Array.from(sound).buffer)) stream.addTrack(track);
    return stream;
  };
}

/** A sound can stand for a microphone that this computer lacks, but not for one that it refuses. */
function ifMissing(error: unknown): null {
  if (error instanceof DOMException && error.name === "NotFoundError") return null;
  throw error;
}

/**
 * Puts the sound in place of the device's. The browser's own way to play a file as the microphone drops sound on a
 * busy machine.
 */
async function hearing(
  stream: MediaStream | null,
  wav: ArrayBuffer,
  ended: () => void,
): Promise<MediaStream> {
  const [device] = stream?.getAudioTracks() ?? [];
  if (stream && !device) return stream;
  const tracks = await playing(wav, ended);
  if (!stream || !device) return new MediaStream(tracks);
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
async function playing(wav: ArrayBuffer, ended = () => {}): Promise<MediaStreamTrack[]> {
  const context = new AudioContext();
  const source = new AudioBufferSourceNode(context, { buffer: await context.decodeAudioData(wav) });
  const out = new MediaStreamAudioDestinationNode(context);
  source.connect(out);
  source.addEventListener("ended", ended);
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
