/**
 * NAME     planner: the whole of the team's welcome as data
 * PURPOSE  Any scene time can be drawn on its own, so a player can take over from another part-way.
 * SCOPE    Exports plan, sceneFor and SCENES. It reads no clock and touches no page.
 */
import { clamp } from "#page/lib/common/geometry.ts";
import { type Actor, Builder, type Thread, type WelcomeEvent } from "./builder.ts";
import { DESIGN_H, DESIGN_W } from "./geometry.ts";
import { calm, rollcall, together } from "./scenes/edge-scenes.ts";
import { meet } from "./scenes/meet.ts";
import { estimateMs, meetLines } from "./scenes/meet-lines.ts";
import { type Home, type Team, teamFor } from "./team.ts";
import { LINES } from "./team-welcome-voice.ts";

type Scene = (B: Builder, team: Team, home: Home) => number;

/** Each returns when it ends, ms. */
export const SCENES = Object.freeze({
  together,
  rollcall,
  calm,
  meet: (B, team, home) => meet(B, team, home, false),
  "meet-calm": (B, team, home) => meet(B, team, home, true),
} satisfies Record<string, Scene>);
export type SceneName = keyof typeof SCENES;

export const SAMPLE: SceneName = "meet";
const MEET_CALM: SceneName = "meet-calm";

export interface PlanOptions {
  scene?: string;
  W?: number;
  H?: number;
  skin?: unknown;
  home?: Home;
  /** The length of each recorded line, ms. By default, that of the shipped recordings. */
  lineMs?: ReadonlyMap<string, number>;
}

export interface Plan {
  scene: SceneName;
  W: number;
  H: number;
  FLOOR: number;
  /** Scene milliseconds. */
  dur: number;
  team: Team;
  home: Home;
  actors: readonly Actor[];
  threads: readonly Thread[];
  /** By time. */
  events: readonly WelcomeEvent[];
  cues: Builder["cues"];
}

/**
 * The team introduce themselves in words. A silent welcome is a shorter scene that needs none, and
 * another one when it is played again.
 */
export function sceneFor(wanted: {
  reduceMotion: boolean;
  voice: boolean;
  isReplay: boolean;
}): SceneName {
  if (wanted.voice) return wanted.reduceMotion ? MEET_CALM : SAMPLE;
  if (wanted.reduceMotion) return "calm";
  return wanted.isReplay ? "rollcall" : "together";
}

export function plan(options: PlanOptions = {}): Plan {
  const scene = isScene(options.scene) ? options.scene : SAMPLE;
  const W = usable(options.W) ?? DESIGN_W;
  const H = usable(options.H) ?? DESIGN_H;
  const team = teamFor(options.skin);
  const lineMs = new Map(
    [...meetLines(team.moxel)].map(([id, { text }]) => [id, estimateMs(text)]),
  );
  for (const [id, ms] of options.lineMs ?? recordedMs()) lineMs.set(id, ms);

  const builder = new Builder(W, H, lineMs);
  const { FLOOR, actors, threads, cues } = builder;
  const home = homeOn(W, H, options.home) ?? { cx: W - 192, feetY: FLOOR, sc: 0.5 };
  const dur = Math.ceil(SCENES[scene](builder, team, home));
  const events = builder.events.toSorted((a, b) => a.t - b.t);
  return { scene, W, H, FLOOR, dur, team, home, actors, threads, events, cues };
}

function recordedMs(): [string, number][] {
  return Object.entries(LINES).map(([id, { ms }]) => [id, ms]);
}

function isScene(name: string | undefined): name is SceneName {
  return name !== undefined && Object.hasOwn(SCENES, name);
}

function usable(length: number | undefined): number | null {
  return length !== undefined && Number.isFinite(length) && length > 0 ? length : null;
}

function homeOn(W: number, H: number, home: Home | undefined): Home | null {
  if (!home || ![home.cx, home.feetY, home.sc].every(Number.isFinite)) return null;
  return {
    cx: clamp(home.cx, 0, W),
    feetY: clamp(home.feetY, 0, H),
    sc: clamp(home.sc, 0.1, 1),
  };
}
