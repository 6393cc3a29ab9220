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
  START_SOUND,
  SYSTEM_SOUND_STARTED,
  type Crossing,
} from "./crossing.ts";
import type { MicrophoneSound } from "../microphone.ts";
import { describeTrack, playSound, type PlayOptions } from "./sound-track.ts";
import { addTestMicrophones } from "./test-microphones.ts";

export interface PageWorldOptions {
  /** The browser cannot open any microphone, and the page gets test devices instead. */
  needsMicrophones: boolean;
}

export function start({ needsMicrophones }: PageWorldOptions): void {
  if (needsMicrophones && "mediaDevices" in navigator) addTestMicrophones();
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
  devices.getUserMedia = async (wanted) => {
    const sound = await ask("media");
    if (isMicrophoneSound(sound) && !sound.wav)
      throw new DOMException("Requested device not found", "NotFoundError");
    const device = MediaDevices.prototype.getUserMedia.call(devices, wanted);
    if (!isMicrophoneSound(sound) || !sound.wav) return device;
    const own = await device.catch(ifUnusable);
    if (own && sound.isSpare) return own;
    return hearing(own, Uint8Array.from(sound.wav).buffer, {
      mayStart: sound.waits ? ask(START_SOUND) : undefined,
      ended: (isWhole) => crossing.call(MICROPHONE_ENDED, [sound.opening, isWhole]),
    });
  };
  devices.getDisplayMedia = async (wanted) => {
    const sound = await ask("display-capture");
    const stream = document.createElement("canvas").captureStream(1);
    if (!wanted?.audio || !(sound instanceof Uint8Array)) return stream;
    for (const track of await playWav(Uint8Array.from(sound).buffer)) stream.addTrack(track);
    void ask(SYSTEM_SOUND_STARTED);
    return stream;
  };
}

function isMicrophoneSound(value: unknown): value is MicrophoneSound {
  return typeof value === "object" && value !== null && "opening" in value;
}

/** The sound needs no device, so one that this computer lacks or cannot start is no error. All other errors are. */
function ifUnusable(error: unknown): null {
  const { name } = error instanceof DOMException ? error : { name: "" };
  if (["NotFoundError", "NotReadableError", "AbortError"].includes(name)) return null;
  throw error;
}

/**
 * Puts the sound in place of the device's. The browser's own way to play a file as the microphone drops sound on a
 * busy machine.
 */
async function hearing(
  stream: MediaStream | null,
  wav: ArrayBuffer,
  options: PlayOptions,
): Promise<MediaStream> {
  const [device] = stream?.getAudioTracks() ?? [];
  if (stream && !device) return stream;
  const tracks = await playWav(wav, options);
  if (!stream || !device) return new MediaStream(tracks);
  const settings = device.getSettings();
  for (const track of tracks) describeTrack(track, device.label, settings);
  device.stop();
  return new MediaStream([...tracks, ...stream.getVideoTracks()]);
}

function playWav(wav: ArrayBuffer, options?: PlayOptions): Promise<MediaStreamTrack[]> {
  return playSound((context) => context.decodeAudioData(wav), options);
}

function frozen(value: unknown): unknown {
  if (typeof value !== "object" || value === null || Object.isFrozen(value)) return value;
  if (ArrayBuffer.isView(value)) return value; // bytes can't be frozen
  Object.freeze(value);
  for (const inner of Object.values(value)) frozen(inner);
  return value;
}
