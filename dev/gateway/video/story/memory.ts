/**
 * NAME     memory: what a story's job remembers from one step to the next
 */
import type { Vec3 } from "#main/editing/analysis/colour/matrix.ts";
import type { CustomLutHarvest } from "#main/editing/story/harvest/apply-harvest.ts";
import type { LaneNeed, StoryParams, StoryPrice } from "#main/shared/video-wire.ts";
import type { BoardChoices, Material } from "./board.ts";
import type { Shot, StoryClip, StoryEvent } from "./clips.ts";
import type { Song } from "./song.ts";

export type GateCard = {
  gate: "price" | "storyboard" | "revision";
  hash: string;
  credits: number;
};

export interface StoryMemory {
  kind: "story";
  id: string;
  params: StoryParams;
  approved: number;
  spent: number;
  /** The part of `spent` that the approvals before the last change covered. */
  settledSpend: number;
  /** What the model was already paid for. */
  paid: string[];
  /** The card that waits for its yes, and the hashes that got one. */
  card: GateCard | null;
  accepted: string[];
  /** Needs that wait for an answer, and the ids of those that had one. */
  asked: LaneNeed[];
  settled: string[];
  /** The stage that asked for each need that the computer could not meet. */
  unmet: Record<string, string>;
  /** What the computer could not do, by the stage that asked for it. */
  failed: Record<string, string>;
  /** The number of the stage that is under way. */
  stage: number;

  clips: StoryClip[];
  analysed: number;
  shots: Shot[];
  events: StoryEvent[];
  /** How far each camera's clock is ahead of the first one's, in seconds. */
  clocks: Record<string, number>;
  /** How the sound of a clip begins, until the cameras are lined up by it. */
  heard: Record<string, string>;
  songs: Record<string, Song>;
  thumbs: Record<string, [sheet: string, tile: string]>;

  price: StoryPrice | null;
  choices: BoardChoices;
  /** How many changes the storyboard had, and what the last ones cost. */
  changes: number;
  extra: number;
  isBoardApproved: boolean;
  /** A change to the finished film that waits for its yes. */
  next: BoardChoices | null;
  revision: number;

  colours: Record<string, Vec3>;
  customLut: CustomLutHarvest["custom_lut"] | null;
  /** The LUT that gives a camera the film's colour. */
  luts: Record<string, string>;
  /** How much later a shot begins, so that the cut falls on a movement. By clip and moment, as are the gains. */
  moves: Record<string, number>;
  gains: Record<string, number>;
  /** The sorted clips are in the editor. */
  isOrganised: boolean;
  writes: Record<string, { next: { i: number; at: number }; paths: string[]; done: boolean }>;
}

const PACES: ReadonlyMap<string | undefined, number> = new Map([
  ["fast", 1.8],
  ["cinematic", 4],
  ["slow", 5],
  ["documentary", 5],
]);
const PACE_S = 3;
const LENGTH_S = 90;
const ASKS_FOR_MUSIC =
  /\b(?:with|add|and|some|background) (?:\w+ ){0,2}(?:music|song|soundtrack)\b/i;

export function newMemory(id: string, params: StoryParams): StoryMemory {
  return {
    kind: "story",
    id,
    params,
    approved: 0,
    spent: 0,
    settledSpend: 0,
    paid: [],
    card: null,
    accepted: [],
    asked: [],
    settled: [],
    unmet: {},
    failed: {},
    stage: 0,
    clips: [],
    analysed: 0,
    shots: [],
    events: [],
    clocks: {},
    heard: {},
    songs: {},
    thumbs: {},
    price: null,
    choices: {
      plan: "as-filmed",
      target_s: params.target_s ?? LENGTH_S,
      isLengthAsked: params.target_s !== undefined,
      aspect: params.aspect ?? "16:9",
      look: "none",
      isMusicAsked: !params.no_music && ASKS_FOR_MUSIC.test(params.words ?? ""),
      music: "none",
      pace: PACES.get(params.style) ?? PACE_S,
      dropped: [],
      must: [],
      swapped: [],
      hook: null,
    },
    changes: 0,
    extra: 0,
    isBoardApproved: false,
    next: null,
    revision: 1,
    colours: {},
    customLut: null,
    luts: {},
    moves: {},
    gains: {},
    isOrganised: false,
    writes: {},
  };
}

export const materialOf = (memory: StoryMemory): Material => {
  const { clips, clocks, events, shots, songs, thumbs } = memory;
  return { clips, clocks, events, shots, songs, thumbs };
};
