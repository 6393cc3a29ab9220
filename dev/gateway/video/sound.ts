/**
 * NAME     sound: measures one window of a recording, and finds its silences
 */
import { LEVEL_STEP_MS, type SoundWindow, WINDOW_S } from "#main/shared/video-wire.ts";
import { Refused } from "../refusals.ts";
import { readWav, secondsOf } from "../speech.ts";

/**
 * Total silence would come out at -120 dB because of the 1e-12 below, and is raised to this.
 */
const FLOOR_DB = -100;
/** Quieter than the recording's speech by this much is a pause. */
const BELOW_SPEECH_DB = 22;
const MIN_SILENCE_S = 0.35;

export function measure(wav: Buffer, header: string): SoundWindow {
  const { key, index } = windowOf(header);
  const sound = readWav(wav);
  // The copy gives the samples a buffer of their own from offset 0; a Buffer may be a view into a
  // larger one.
  const samples = new Int16Array(Uint8Array.from(sound).buffer);
  const step = Math.round((samples.length / secondsOf(sound) / 1000) * LEVEL_STEP_MS);
  const levels: number[] = [];
  // A remainder shorter than one step gets no level.
  for (let from = 0; from + step <= samples.length; from += step) {
    const sum = samples
      .subarray(from, from + step)
      .reduce((all, it) => all + (it / 32_768) ** 2, 0);
    // Mean power in dB: a steady 16384 is 0.25 of full power, or -6.
    levels.push(Math.max(FLOOR_DB, Math.round(10 * Math.log10(sum / step + 1e-12))));
  }
  return { key, index, duration_s: secondsOf(sound), levels };
}

function windowOf(header: string): { key: string; index: number } {
  try {
    const { key, index } = JSON.parse(Buffer.from(header, "base64url").toString());
    if (typeof key === "string" && Number.isInteger(index)) return { key, index };
  } catch {
    // refused below
  }
  throw new Refused("invalid_request");
}

export type Span = readonly [from: number, to: number];

/** Seconds of the recording in which nobody speaks. */
export function silencesIn(windows: readonly SoundWindow[]): Span[] {
  const levels = windows.flatMap((window, at) =>
    window.levels.map((level, step) => ({
      level,
      s: (window.index ?? at) * WINDOW_S + (step * LEVEL_STEP_MS) / 1000,
    })),
  );
  // Takes the level a fifth of the way down from the loudest as speech: of 100 levels, the 21st.
  // At -20 dB, anything under -42 is a pause.
  const speech = levels.map(({ level }) => level).toSorted((a, b) => b - a)[
    Math.floor(levels.length / 5)
  ];
  const limit = (speech ?? 0) - BELOW_SPEECH_DB;
  const silences: [number, number][] = [];
  for (const { level, s } of levels) {
    const last = silences.at(-1);
    const end = s + LEVEL_STEP_MS / 1000;
    if (level >= limit) continue;
    // Adjoining quiet steps grow one span, also across windows; the 0.02 s absorbs rounding.
    if (last && s - last[1] < 0.02) last[1] = end;
    else silences.push([s, end]);
  }
  // Filtered last, since single steps must first join up.
  return silences.filter(([from, to]) => to - from >= MIN_SILENCE_S);
}
