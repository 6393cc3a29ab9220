/**
 * NAME     music: the music under the voice
 */
import { valueAt } from "#page/lib/common/records.ts";
import { capitalised } from "#page/lib/common/wording.ts";
import { MUSIC_MOODS } from "#page/lib/video-lane/music-moods.ts";
import type { Row, Section, Spec, StudioContext } from "./contract.ts";
import { choices, heldFor, isOn, numberAt, textAt } from "./helpers.ts";

/**
 * Null is the choice for no particular mood. It has to be in the list, or a spec without a mood
 * would match no option of the menu.
 */
const MOODS = choices([
  [null, "Any"],
  ...MUSIC_MOODS.map((mood) => [mood, capitalised(mood)] as const),
]);
const SOURCES = choices([
  ["loops", "Your loops"],
  ["file", "Your own song"],
]);
const PRESENCE = choices([
  [null, "As it suits"],
  ["low", "Quieter"],
  ["up", "Louder"],
]);

export const music: Section = {
  id: "music",
  title: "Music",
  role: "sound engineer",
  line: "Your sound engineer sets the music under your voice",
  icon: "music",
  summary,
  phrase,
  rows,
};

/**
 * A spec that names no source is not a song, which agrees with the "loops" that the source row
 * falls back to.
 */
const isSong = (spec: Spec) => textAt(spec, "sound.music.from") === "file";

/**
 * Off is answered first, so a song or mood still set in the spec isn't named while no music plays.
 * With music on and the mood "calm" this gives "From your loops, calm".
 */
function summary(spec: Spec): string {
  if (!isOn(spec, "sound.music.on")) return "Off";
  if (isSong(spec)) return "Your own song";
  const mood = textAt(spec, "sound.music.mood");
  return mood ? `From your loops, ${mood}` : "From your loops";
}

/**
 * The empty string means that there is nothing to say about music, where the summary says "Off".
 */
function phrase(spec: Spec): string {
  if (!isOn(spec, "sound.music.on")) return "";
  return isSong(spec) ? "your own song" : "music from your loops";
}

/**
 * Each row but the switch shares one held reason, and the switch stays live because it is what
 * lifts that reason. Song and mood take turns in the same place, depending on the source.
 */
function rows(spec: Spec, { picked }: StudioContext): Row[] {
  const isPlaying = isOn(spec, "sound.music.on");
  const held = heldFor(!isPlaying && "turn the music on first");
  // An empty name counts as no song, so the note that asks for one stays.
  const song = picked?.music || null;
  // The member is both the row's id and the end of its path: `gainDb` writes to
  // `sound.music.gainDb`. The held reason comes from the enclosing call, so steppers are held
  // together with the other rows.
  const stepper = (
    member: string,
    label: string,
    unit: string,
    bounds: { min: number; max: number; step: number },
    note?: string,
  ): Row => {
    const path = `sound.music.${member}`;
    // A missing or unreadable number shows as 0, which lies within the bounds of all four steppers
    // below.
    const value = numberAt(spec, path);
    return { id: member, label, kind: "stepper", path, value, ...bounds, unit, held, note };
  };
  return [
    {
      id: "on",
      label: "Music under the voice",
      kind: "switch",
      path: "sound.music.on",
      value: isPlaying,
    },
    {
      id: "from",
      label: "Where it comes from",
      kind: "segmented",
      path: "sound.music.from",
      value: textAt(spec, "sound.music.from") ?? "loops",
      options: SOURCES,
      held,
    },
    isSong(spec)
      ? {
          id: "song",
          label: "Song",
          kind: "choose",
          path: "sound.music.from",
          value: "file",
          pick: "music",
          chosen: song,
          held,
          note: song ? undefined : "Choose it before you show the plan",
        }
      : {
          id: "mood",
          label: "Mood",
          kind: "menu",
          path: "sound.music.mood",
          value: valueAt(spec, "sound.music.mood"),
          options: MOODS,
          held,
        },
    {
      id: "under",
      label: "Under the voice",
      kind: "segmented",
      path: "sound.music.under",
      value: valueAt(spec, "sound.music.under"),
      options: PRESENCE,
      held,
    },
    stepper("gainDb", "Level", "dB", { min: -40, max: 0, step: 1 }),
    stepper(
      "duckDb",
      "Lowered while you speak",
      "dB",
      { min: -24, max: 0, step: 1 },
      "By that much more than its level",
    ),
    stepper("fadeInS", "Fade in", "s", { min: 0, max: 10, step: 0.5 }),
    stepper("fadeOutS", "Fade out", "s", { min: 0, max: 10, step: 0.5 }),
  ];
}
