/**
 * NAME     channels: mixes the layers of Moxel's life into one pose
 * PURPOSE  Goals are followed by springs, direct offsets are added as they are, and ownership and
 *          limits bound the sum.
 * SCOPE    Exports Mixer, for the core and its layers, and the pose that it returns.
 */
import { clamp } from "#page/lib/common/geometry.ts";
import type { Side } from "../glyph-spec.ts";
import { isOpen, type Lid } from "./lids.ts";
import type { Range } from "./random.ts";
import { LIMITS, type Part, type Pose } from "./tables.ts";

/** Which parts life moves. The rest belongs to whatever else animates the figure. */
export interface Ownership {
  arms: boolean;
  blinks: boolean;
  body: boolean;
  head: boolean;
}
export interface PartPose {
  tx: number;
  ty: number;
  rot: number;
  sx: number;
  sy: number;
}
export interface RigPose {
  parts: Record<Part, PartPose>;
  /** Null for an open eye. */
  lids: Record<Side, Lid | null>;
}

interface Spring {
  /** Natural frequency in radians a second, and damping ratio. */
  omega: number;
  zeta: number;
}
interface ChannelState extends Spring {
  owner: keyof Ownership | null;
  rest: number;
  range: Range;
  goal: number;
  direct: number;
  position: number;
  velocity: number;
  value: number;
}

export const PARTS = Object.keys(LIMITS).filter((name): name is Part => name in LIMITS);
const LID_LIMITS = { up: [0, 0.9], lo: [0, 0.9], bend: [0, 1.2], tilt: [-1, 1] } as const;

// The eyes move first, then the head, then the body and arms.
const EYE_SPRING: Spring = { omega: 34, zeta: 0.9 };
const HEAD_SPRING: Spring = { omega: 14, zeta: 0.75 };
const BODY_SPRING: Spring = { omega: 12, zeta: 0.75 };
/** Longer steps would make the eyes' spring unstable. */
const SPRING_STEP_MS = 8;
/** A spring within this share of its channel's range has settled. */
const SETTLED = 0.0005;

export function isArmKey(key: string): boolean {
  return /^(arm|hand)-/.test(key);
}

/** Returns the keys that a pose's key stands for: "lid.up" means both eyes. */
function expandKey(key: string): string[] {
  return key.startsWith("lid.") ? ["lidL", "lidR"].map((lid) => lid + key.slice(3)) : [key];
}

export class Mixer {
  readonly #channels = new Map<string, ChannelState>();

  constructor() {
    for (const [part, limits] of Object.entries({ ...LIMITS, lidL: LID_LIMITS, lidR: LID_LIMITS }))
      for (const [name, range] of Object.entries<Range>(limits)) {
        const owner = ownerOf(part);
        const rest = name === "sx" || name === "sy" ? 1 : 0;
        const spring = owner === null ? EYE_SPRING : owner === "head" ? HEAD_SPRING : BODY_SPRING;
        const still = { goal: 0, direct: 0, position: 0, velocity: 0, value: rest };
        this.#channels.set(`${part}.${name}`, { ...spring, ...still, owner, rest, range });
      }
  }

  /** Adds to this tick's goals. Keys that are not channels are ignored. */
  addGoals(pose: Pose, weight = 1): void {
    for (const [key, offset] of Object.entries(pose))
      for (const target of expandKey(key)) {
        const channel = this.#channels.get(target);
        if (channel) channel.goal += offset * weight;
      }
  }

  /** Adds an offset that shows in this tick, without a spring. */
  addDirect(key: string, offset: number): void {
    const channel = this.#channels.get(key);
    if (channel) channel.direct += offset;
  }

  /** Ends the tick and forgets its goals and offsets. Returns whether a spring still moves. */
  mix(dtMs: number, own: Ownership, blinkSy: number): boolean {
    let isMoving = false;
    for (const channel of this.#channels.values()) {
      const { owner, rest, range } = channel;
      const isOwned = owner === null || (own[owner] && (owner !== "arms" || own.body));
      if (!isOwned) channel.position = channel.velocity = channel.direct = 0;
      else if (follow(channel, dtMs)) isMoving = true;
      const value = (rest + channel.position + channel.direct) * (owner === "blinks" ? blinkSy : 1);
      channel.value = clamp(value, range[0], range[1]);
      channel.goal = channel.direct = 0;
    }
    return isMoving;
  }

  /** Puts every channel at rest at once. */
  reset(): void {
    for (const channel of this.#channels.values()) {
      channel.goal = channel.direct = channel.position = channel.velocity = 0;
      channel.value = channel.rest;
    }
  }

  pose(): RigPose {
    const read = (part: string, name: string, rest = 0) =>
      this.#channels.get(`${part}.${name}`)?.value ?? rest;
    const partPose = (part: Part): PartPose => ({
      tx: read(part, "tx"),
      ty: read(part, "ty"),
      rot: read(part, "r"),
      sx: read(part, "sx", 1),
      sy: read(part, "sy", 1),
    });
    const lidOf = (part: string): Lid | null => {
      const [up, lo] = [read(part, "up"), read(part, "lo")];
      const lid = { up, lo, bend: read(part, "bend"), tilt: read(part, "tilt") };
      return isOpen(lid) ? null : lid;
    };
    const parts = Object.fromEntries(PARTS.map((part) => [part, partPose(part)]));
    // fromEntries forgets the keys' type; PARTS lists every part.
    return { parts: parts as RigPose["parts"], lids: { l: lidOf("lidL"), r: lidOf("lidR") } };
  }
}

/** Null for the face, the eyes and the lids, which life always moves. */
function ownerOf(part: string): keyof Ownership | null {
  if (isArmKey(part)) return "arms";
  if (part.startsWith("blink")) return "blinks";
  if (part === "head") return "head";
  return /^(face|eye|lid)/.test(part) ? null : "body";
}

/** Moves a channel's spring toward its goal. Returns false once it has settled there. */
function follow(channel: ChannelState, dtMs: number): boolean {
  const { omega, zeta, rest, range } = channel;
  const goal = clamp(channel.goal, range[0] - rest, range[1] - rest);
  const slack = SETTLED * (range[1] - range[0]);
  if (Math.abs(goal - channel.position) < slack && Math.abs(channel.velocity) < slack * omega) {
    channel.position = goal;
    channel.velocity = 0;
    return false;
  }
  const steps = Math.ceil(dtMs / SPRING_STEP_MS);
  const dt = dtMs / steps / 1000;
  for (let step = 0; step < steps; step++) {
    const pull = omega * omega * (goal - channel.position) - 2 * zeta * omega * channel.velocity;
    channel.velocity += pull * dt;
    channel.position += channel.velocity * dt;
  }
  return true;
}
