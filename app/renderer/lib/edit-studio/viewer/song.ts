/**
 * NAME     song: what sounds of the edit's song at a frame, and how loud
 * PURPOSE  The player has the user's whole file. The movie starts it at its place, fades it and lowers it under speech.
 * NOTES    By the numbers of the exported movie. Pure.
 */
import { createAudioPlan, sampleOf } from "#page/lib/render-engine/audio/sound-plan.ts";
import { RATE } from "#page/lib/render-engine/audio/levels.ts";
import { readMusic } from "#page/lib/render-engine/spec/sections.ts";
import { Node } from "#page/lib/render-engine/spec/node.ts";
import type { EditLayout } from "../edited/index.ts";

export interface Song {
  media: string;
  /** `at_s`: the second of the song, below 0 before it starts. `volume`: from 0 to 1. */
  at: (frame: number) => { at_s: number; volume: number };
}

const MAX_ID = 200;

/** Null for an edit without a song of the user's. */
export function songOf(spec: object, { fps, frames }: Pick<EditLayout, "fps" | "frames">) {
  try {
    const given = new Node(Reflect.get(spec, "music"));
    const music = readMusic(given, frames, 2, (node) => node.string(MAX_ID));
    if (!music.media) return null;
    const plan = createAudioPlan(
      { rate: fps, duration: frames, audio: [], music },
      { voice: false },
    );
    const [lane] = plan.lanes;
    const first = sampleOf(fps, music.seq.start);
    const song: Song = {
      media: music.media,
      at(frame) {
        const sample = sampleOf(fps, frame);
        const volume = lane ? Math.min(1, plan.gainAt(lane, sample)) : 0;
        return { at_s: (sample - first) / RATE, volume };
      },
    };
    return song;
  } catch {
    return null; // no song, or one that the export refuses
  }
}
