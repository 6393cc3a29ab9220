/**
 * NAME     voice-level: how loud each part of an edit's voice plays, and from which file
 * PURPOSE  The loudness that the user asked for is set in every file, and never only said.
 * SCOPE    targetOf a request, and soundsOf an edit's shots
 * NOTES    A voice whose peaks leave no room stays quieter than asked.
 */
import { DELIVERY } from "#main/editing/render-loudness.ts";
import type { EditParams } from "#main/shared/video-wire.ts";
import type { Recording } from "./cuts.ts";
import type { Voice } from "../hearing/listening.ts";
import type { Shot } from "./punch-ins.ts";
import { meanQuiet } from "../hearing/sound.ts";

export interface ShotSound {
  gain_db: number;
  /** Where the shot begins in the separate recording, in seconds. Null when the camera's sound plays. */
  voice_s: number | null;
}
interface Target {
  lufs: number;
  true_peak_db: number;
}

const TARGETS: ReadonlyMap<unknown, (typeof DELIVERY)[keyof typeof DELIVERY]> = new Map(
  Object.entries(DELIVERY),
);
const PEAK_DB = -1.5;
/** A peak lies this far above the loudest hundredth of a second. */
const CREST_DB = 10;
/** As far as every editor goes. */
const MAX_GAIN_DB = 12;
const MAX_RIDE_DB = 4;
/** Part of the standard's formula for loudness. */
const OFFSET_DB = -0.691;

/** Null keeps the sound as it was recorded. */
export function targetOf({ level }: EditParams, isSeparate: boolean): Target | null {
  if (typeof level === "number") return { lufs: level, true_peak_db: PEAK_DB };
  const named = TARGETS.get(level ?? (isSeparate ? "social" : "off"));
  return named ? { lufs: named.lufs, true_peak_db: named.true_peak_dbtp } : null;
}

export function soundsOf(
  { params, recording, voice }: { params: EditParams; recording: Recording; voice: Voice | null },
  shots: readonly Shot[],
): ShotSound[] {
  const { rate, loudness, loudest } = recording;
  const offset = voice?.offset_s ?? 0;
  const seconds = (frames: number) => (frames * rate.den) / rate.num;
  const spokenIn = ({ from, to }: Shot) =>
    loudness
      .slice(Math.floor(seconds(from) + offset), Math.ceil(seconds(to) + offset))
      .flatMap((level) => (level === null ? [] : [-level]));
  const target = targetOf(params, voice !== null);
  const all = shots.flatMap(spokenIn);
  const channels = voice?.channels ?? params.source.audio_channels;
  const own = -meanQuiet(all) + 10 * Math.log10(channels) + OFFSET_DB;
  const isSet = target !== null && all.length > 0;
  const most = Math.min(MAX_GAIN_DB, (target?.true_peak_db ?? 0) - CREST_DB - loudest);
  const gain = isSet ? target.lufs - own : 0;
  return shots.map((shot) => {
    const begins = seconds(shot.from) + offset;
    const isCovered = voice && begins >= 0 && seconds(shot.to) + offset <= voice.duration_s;
    const spoken = spokenIn(shot);
    const apart = spoken.length > 0 ? meanQuiet(spoken) - meanQuiet(all) : 0;
    const ride = params.ride === false ? 0 : Math.min(MAX_RIDE_DB, Math.max(-MAX_RIDE_DB, apart));
    const set = Math.max(-2 * MAX_GAIN_DB, Math.min(most, gain + ride));
    return {
      gain_db: isSet ? Math.round(set * 10) / 10 : 0,
      voice_s: isCovered ? begins : null,
    };
  });
}
