/**
 * NAME     spots: the places of the office, and the paths between them
 * PURPOSE  A Moxel stands only at a spot and walks only along these lines, which are clear of furniture.
 * SCOPE    Data, spotById. Pure.
 * NOTES    The order of SPOTS and EDGES decides between equals. `office.test.ts` checks every line against the furniture.
 */
import type { DayId } from "../../moxel/character/activity-ids.ts";
import { PLATFORM_Z, STAIRS, STAIRS_END, UP } from "../floor-plan.ts";
import type { Point3 } from "../math.ts";
import type { MoveId } from "../moves.ts";

export type ActId = DayId | MoveId;

export interface Place {
  x: number;
  z: number;
  /** The height of the floor. */
  y: number;
}

export interface HqSpot extends Place {
  id: string;
  /** `work` is a desk, `meet` the meeting room, `play` a place for free time. */
  kind: "work" | "meet" | "play" | "outbox";
  hub: HubId;
  /** What free time offers here. */
  acts: readonly ActId[];
  /** What a Moxel turns towards. */
  look: Point3 | null;
}

const STAIRS_X = (STAIRS.x0 + STAIRS.x1) / 2;

export const HUBS = Object.freeze({
  foot: { x: STAIRS_X, z: STAIRS_END + 0.1, y: 0 },
  left: { x: -3.4, z: 3.85, y: 0 },
  middle: { x: 0.1, z: 3.85, y: 0 },
  right: { x: 3.45, z: 3.85, y: 0 },
  games: { x: 5.2, z: 4.25, y: 0 },
  top: { x: STAIRS_X, z: PLATFORM_Z, y: UP },
  meeting: { x: -6, z: -0.2, y: UP },
  library: { x: -0.9, z: -0.2, y: UP },
  lounge: { x: 3.6, z: -0.2, y: UP },
}) satisfies Readonly<Record<string, Place>>;
export type HubId = keyof typeof HUBS;

export const EDGES: readonly (readonly [HubId, HubId])[] = [
  ["foot", "left"],
  ["left", "middle"],
  ["middle", "right"],
  ["right", "games"],
  ["foot", "top"],
  ["top", "meeting"],
  ["meeting", "library"],
  ["library", "lounge"],
];

/** The desks' monitors stand to the right of their Moxel. */
const DESK_Z = 2.95;
const desk = (id: string, x: number, hub: HubId): HqSpot => ({
  id,
  kind: "work",
  x,
  z: DESK_Z,
  y: 0,
  hub,
  acts: [],
  look: [x + 0.65, 1.28, 1.87],
});
const downstairs = (
  id: string,
  [x, z]: readonly [number, number],
  hub: HubId,
  acts: readonly ActId[],
  look: Point3 | null = null,
): HqSpot => ({ id, kind: "play", x, z, y: 0, hub, acts, look });
const upstairs = (...spot: Parameters<typeof downstairs>): HqSpot => ({
  ...downstairs(...spot),
  y: UP,
});
const seat = (id: string, at: readonly [number, number], hub: HubId): HqSpot => ({
  ...upstairs(id, at, hub, [], [-3.95, UP + 0.8, -2.45]),
  kind: "meet",
});

export const SPOTS: readonly HqSpot[] = [
  // The first to be taken are those whose balloons hang over an empty part of the upper floor.
  desk("desk-3", -0.1, "middle"),
  desk("desk-4", 2.1, "right"),
  desk("desk-2", -2.3, "left"),
  desk("desk-1", -4.5, "left"),
  seat("meet-1", [-2.6, -2.3], "library"),
  seat("meet-2", [-4.25, -1.08], "meeting"),
  upstairs("whiteboard", [-5.85, -3.4], "meeting", ["whiteboard", "present"], [-5, UP + 1.3, -4.3]),
  upstairs("library", [-0.85, -3], "library", ["reading", "thinking", "sketching"]),
  upstairs("armchair", [0.75, -1.7], "library", ["reading", "dozing", "music", "tv"]),
  upstairs(
    "window",
    [2.6, -3],
    "lounge",
    ["stars", "thinking", "waking", "plane"],
    [3.4, UP + 1.5, -4.3],
  ),
  upstairs("sofa", [4.55, -2.5], "lounge", ["tv", "dozing", "music", "call", "reading", "waking"]),
  upstairs("garden", [5.3, -0.5], "lounge", ["watering", "mist", "stars", "dozing", "sweep"]),
  downstairs("gaming-1", [3.85, 3.2], "right", ["gaming"], [4.9, 1, 1.5]),
  downstairs("gaming-2", [5.25, 3.25], "games", ["gaming"], [4.9, 1, 1.5]),
  downstairs("arcade", [6.62, 3.05], "games", ["arcade"], [6.5, 1.2, 1.9]),
  downstairs("coffee-bar", [-5.5, 5.1], "foot", ["coffee", "coffeepour", "waking"], [-6.6, 1, 5.1]),
  downstairs("kitchen", [-4.1, 5.2], "left", ["cooking", "lunch", "coffee"]),
  downstairs("pingpong-1", [0.5, 5.45], "middle", ["pingpong"], [1.6, 0.7, 5.3]),
  downstairs("pingpong-2", [4, 5.3], "right", ["pingpong"], [2.6, 0.7, 5.3]),
  downstairs("rug", [5.75, 5.2], "games", [
    "exercise",
    "dance",
    "juggle",
    "sweep",
    "wave",
    "plane",
    "stars",
    "dozing",
  ]),
  { ...downstairs("outbox", [-2.2, 4.9], "left", [], [-1.25, 0.6, 4.85]), kind: "outbox" },
];

const byId = new Map(SPOTS.map((spot) => [spot.id, spot]));

export function spotById(id: string | null | undefined): HqSpot | null {
  return byId.get(id ?? "") ?? null;
}
