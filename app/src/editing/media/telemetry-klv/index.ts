/**
 * NAME     telemetry-klv: reads what an action camera's telemetry says about a clip
 * PURPOSE  The colour profile, the place and a time with its zone stand only there.
 * SCOPE    readTelemetry, from the settings in the file's header and samples of the telemetry track. Never throws.
 * NOTES    A fact that the telemetry does not hold is missing. Each fact names the key that it came from.
 */
import { isNumber, isPositiveCount } from "#main/shared/values.ts";

import type { Sourced } from "../sourced.ts";
import { firstFix, type GpsPosition } from "./gps.ts";
import { flatValues, isNest, type KlvLeaf, type KlvNode, parseKlv, walk } from "./klv-tree.ts";

export { gpsTimeOf } from "./gps.ts";
export { readHighlights } from "./highlights.ts";
export { parseKlv, TYPE_SIZE } from "./klv-tree.ts";

export interface TelemetrySample {
  /** Where the sample starts on the clip, in seconds. */
  at_s: number;
  dur_s: number | null;
  bytes: Uint8Array;
}

export interface TelemetryInput {
  settings: Uint8Array | null;
  samples: readonly TelemetrySample[];
}

export interface TelemetryFacts {
  model?: Sourced<string>;
  serial?: Sourced<string>;
  profile?: Sourced<string>;
  protune?: Sourced<boolean>;
  fps?: Sourced<{ num: number; den: number }>;
  stabilisation?: Sourced<boolean>;
  fov?: Sourced<string>;
  gps?: Sourced<GpsPosition>;
  /** When the clip starts, by the satellites' clock. */
  created_utc?: Sourced<string>;
}

export interface Telemetry {
  facts: TelemetryFacts;
  sensors: { gyro: boolean; accel: boolean; faces: boolean };
  devices: string[];
}

interface Payload {
  nodes: KlvNode[];
  /** Null for the settings, which have no place on the clip. */
  sample: TelemetrySample | null;
}

const OFF = new Set(["", "n", "no", "off", "n/a", "none", "0"]);
const MAX_DATE_MS = 8.64e15;

/** Returns null when nothing is readable. */
export function readTelemetry({ settings, samples }: TelemetryInput): Telemetry | null {
  const payloads: Payload[] = [
    { nodes: parseKlv(settings), sample: null },
    ...samples.map((sample) => ({ nodes: parseKlv(sample.bytes), sample })),
  ];
  const nodes = payloads.flatMap((payload) => payload.nodes);
  if (nodes.length === 0) return null;

  const keys = new Set<string>();
  const devices: string[] = [];
  /** The first entry with a value, by key. */
  const leaves = new Map<string, KlvLeaf>();
  for (const node of walk(nodes)) {
    keys.add(node.key);
    if (isNest(node) || node.values.length === 0) continue;
    if (!leaves.has(node.key)) leaves.set(node.key, node);
    const [name] = node.values;
    if (node.key === "DVNM" && typeof name === "string") devices.push(name);
  }

  return {
    facts: { ...cameraFacts(leaves), ...gpsFacts(payloads) },
    sensors: { gyro: keys.has("GYRO"), accel: keys.has("ACCL"), faces: keys.has("FACE") },
    devices,
  };
}

type Leaves = ReadonlyMap<string, KlvLeaf>;

function cameraFacts(leaves: Leaves): TelemetryFacts {
  const model = textFact(leaves, "MINF") ?? deviceName(leaves);
  const serial = textFact(leaves, "CASN");
  const profile = textFact(leaves, "PTCL");
  const protune = switchFact(leaves, "PRTN");
  const fps = frameRate(leaves);
  const stabilisation = switchFact(leaves, "EISA") ?? switchFact(leaves, "EISE");
  const fov = textFact(leaves, "VFOV");
  return {
    ...(model && { model }),
    ...(serial && { serial }),
    ...(profile && { profile }),
    ...(protune && { protune }),
    ...(fps && { fps }),
    ...(stabilisation && { stabilisation }),
    ...(fov && { fov }),
  };
}

function fact<T>(key: string, value: T): Sourced<T> {
  return { value, from: `telemetry:${key}` };
}

function textFact(leaves: Leaves, key: string): Sourced<string> | null {
  const value = leaves.get(key)?.values[0];
  return typeof value === "string" && value ? fact(key, value) : null;
}

/** Some cameras give only "Camera" as their device name. */
function deviceName(leaves: Leaves): Sourced<string> | null {
  const name = textFact(leaves, "DVNM");
  return name?.value.toLowerCase() === "camera" ? null : name;
}

function switchFact(leaves: Leaves, key: string): Sourced<boolean> | null {
  const value = leaves.get(key)?.values[0];
  return typeof value === "string" ? fact(key, !OFF.has(value.toLowerCase())) : null;
}

function frameRate(leaves: Leaves): Sourced<{ num: number; den: number }> | null {
  const [num, den = 1] = flatValues(leaves.get("VFPS")).filter(isNumber);
  return isPositiveCount(num) && isPositiveCount(den) ? fact("VFPS", { num, den }) : null;
}

function gpsFacts(payloads: readonly Payload[]): TelemetryFacts {
  for (const { nodes, sample } of payloads) {
    const fix = firstFix(nodes);
    if (!fix) continue;
    const gps = fact(fix.key, fix.position);
    if (fix.utc === null || !sample) return { gps };

    const elapsed = sample.at_s + fix.share * (sample.dur_s ?? 0);
    const start = fix.utc - Math.round(elapsed * 1000);
    if (!(Math.abs(start) <= MAX_DATE_MS)) return { gps };
    return { gps, created_utc: fact(fix.key, new Date(start).toISOString()) };
  }
  return {};
}
