/**
 * NAME     sound-track: audio tracks that play a sound in place of a device
 * SCOPE    Exports playSound, and describeTrack, which gives a track the label and settings of a device.
 */
export interface PlayOptions {
  loop?: boolean;
  /** The sound starts once it resolves. Until then the tracks are silent. */
  mayStart?: Promise<unknown> | undefined;
  /** Called when the sound is at its end, and when its track is stopped. */
  ended?: ((isWhole: boolean) => void) | undefined;
}

/** By default the audio thread wakes three times as often, which costs much of a journey's processor time. */
const LATENCY_S = 0.03;

/** Plays the sound once or in a loop, then silence until the track is stopped. */
export async function playSound(
  load: (context: AudioContext) => AudioBuffer | Promise<AudioBuffer>,
  { loop = false, mayStart, ended }: PlayOptions = {},
): Promise<MediaStreamTrack[]> {
  const context = new AudioContext({ latencyHint: LATENCY_S });
  const source = new AudioBufferSourceNode(context, { buffer: await load(context), loop });
  const out = new MediaStreamAudioDestinationNode(context);
  source.connect(out);
  source.addEventListener("ended", () => ended?.(true));
  if (mayStart) void mayStart.then(() => source.start());
  else source.start();
  const tracks = out.stream.getAudioTracks();
  for (const track of tracks) {
    const stop = track.stop.bind(track);
    track.stop = () => {
      stop();
      void context.close();
      ended?.(false);
    };
  }
  return tracks;
}

export function describeTrack(
  track: MediaStreamTrack,
  label: string,
  settings: MediaTrackSettings,
): void {
  Object.defineProperties(track, {
    label: { value: label },
    getSettings: { value: () => settings },
  });
}
