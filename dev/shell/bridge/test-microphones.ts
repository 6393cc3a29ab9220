/**
 * NAME     test-microphones: gives a page the microphones that a Chromium without windows lacks
 * PURPOSE  A page finds the same test devices as in a whole Chromium, and hears the same beeps.
 * SCOPE    Exports addTestMicrophones, which replaces two methods of the page's MediaDevices.
 * NOTES    The browser still checks each request, so the errors are its own. Cameras stay unsupported.
 */
import { describeTrack, playSound } from "./sound-track.ts";

const MICROPHONES = [
  microphone("default", "Fake Default Audio Input"),
  microphone("test-microphone-1", "Fake Audio Input 1"),
  microphone("test-microphone-2", "Fake Audio Input 2"),
] as const;

const BEEP = { everyS: 0.5, lengthS: 0.02, hertz: 400, level: 0.5 };

export function addTestMicrophones(): void {
  // oxlint-disable-next-line typescript/unbound-method -- both are called with the page's own object
  const { enumerateDevices, getUserMedia } = MediaDevices.prototype;
  MediaDevices.prototype.enumerateDevices = async function () {
    const devices = await enumerateDevices.call(this);
    return [...MICROPHONES, ...devices.filter(({ kind }) => kind !== "audioinput")];
  };
  MediaDevices.prototype.getUserMedia = async function (wanted) {
    const chosen = chosenMicrophone(wanted?.audio);
    try {
      return await getUserMedia.call(this, chosen ? withoutDevice(wanted) : wanted);
    } catch (error) {
      const isUnsupported = error instanceof DOMException && error.name === "NotSupportedError";
      if (!isUnsupported || wanted?.video) throw error;
    }
    return openMicrophone(chosen ?? MICROPHONES[0]);
  };
}

function microphone(deviceId: string, label: string): MediaDeviceInfo {
  const device = { deviceId, groupId: `${deviceId}-group`, kind: "audioinput", label } as const;
  return { ...device, toJSON: () => device };
}

/** Returns undefined if the request names none of the test devices. The browser then refuses an id that it must match. */
function chosenMicrophone(
  audio: MediaStreamConstraints["audio"] = false,
): MediaDeviceInfo | undefined {
  const { deviceId = [] } = typeof audio === "object" ? audio : {};
  const isPlain = typeof deviceId === "string" || Array.isArray(deviceId);
  const ids = [isPlain ? deviceId : (deviceId.exact ?? deviceId.ideal ?? [])].flat();
  return MICROPHONES.find((device) => ids.includes(device.deviceId));
}

function withoutDevice(wanted: MediaStreamConstraints = {}): MediaStreamConstraints {
  const { deviceId: _, ...audio } = typeof wanted.audio === "object" ? wanted.audio : {};
  return { ...wanted, audio };
}

async function openMicrophone({ deviceId, groupId, label }: MediaDeviceInfo): Promise<MediaStream> {
  const tracks = await playSound(beeps, { loop: true });
  for (const track of tracks)
    describeTrack(track, label, { ...track.getSettings(), deviceId, groupId });
  return new MediaStream(tracks);
}

function beeps({ sampleRate }: AudioContext): AudioBuffer {
  const { everyS, lengthS, hertz, level } = BEEP;
  const buffer = new AudioBuffer({ length: everyS * sampleRate, sampleRate });
  const beep = Float32Array.from({ length: lengthS * sampleRate }, (_, at) =>
    ((at * hertz) / sampleRate) % 1 < 0.5 ? level : -level,
  );
  buffer.copyToChannel(beep, 0, buffer.length - beep.length);
  return buffer;
}
