/**
 * NAME     call-sounds: synthesises both sides of a call
 * PURPOSE  A recorded call reaches the app as it would on a Mac, with the echo of the loudspeakers.
 * SCOPE    CALL, soundsOf, PAUSE_S
 */
import { synthesize, VOICE_RATE } from "#dev/gateway/voice.ts";
import { machineSlowness } from "#dev/machine-slowness.ts";
import { pcm } from "#dev/test-kit/sound.ts";
import { samplesOf } from "#main/audio/pcm.ts";
import { resamplePcm16 } from "#main/audio/resample.ts";

const RATE = 16_000;
/** On a busy machine the sound of one side comes late, and must not run into the other side's next sentence. */
export const PAUSE_S = 1.3 * Math.min(4, machineSlowness());

/** The app begins to listen after the sound has begun, on a busy machine by seconds. */
const LEAD_S = PAUSE_S + 1;

export interface Said {
  channel: string;
  text: string;
  /** The silence that follows, in seconds. */
  pause?: number;
}

/** A short meeting, with something to put into its summary. */
export const CALL: readonly Said[] = [
  { channel: "them", text: "We agreed to ship the new release on Friday." },
  { channel: "you", text: "I will write the release notes by Thursday." },
  { channel: "them", text: "Who tells the customers about the change?" },
  { channel: "you", text: "I will call the three big customers." },
  { channel: "them", text: "Let’s meet again on Monday morning." },
  { channel: "you", text: "I will book the big meeting room." },
];

/** Returns what each side sounds like. Without headphones the microphone also hears the loudspeakers. */
export async function soundsOf(
  call: readonly Said[],
  { headphones = false } = {},
): Promise<{ you: Buffer; them: Buffer }> {
  const sides = { you: new Map<number, number>(), them: new Map<number, number>() };
  let at = Math.round(LEAD_S * RATE);
  for (const { channel, text, pause = PAUSE_S } of call) {
    const voice = samplesOf(resamplePcm16(await synthesize(text), VOICE_RATE, RATE));
    for (const [i, sample] of voice.entries())
      sides[channel === "you" ? "you" : "them"].set(at + i, sample);
    at += voice.length + Math.round(pause * RATE);
  }
  const loudness = headphones ? 0 : 0.3;
  const echo = (i: number) => loudness * (sides.them.get(i - RATE / 20) ?? 0);
  return {
    them: pcm(at, (i) => sides.them.get(i) ?? 0),
    you: pcm(at, (i) => (sides.you.get(i) ?? 0) + echo(i)),
  };
}
