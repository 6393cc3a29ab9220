/**
 * NAME     gps: finds the first position in a payload that the receiver had fixed
 * PURPOSE  A receiver without a fix writes zeroes, its last position or the time of its own clock.
 * SCOPE    firstFix, and gpsTimeOf for the receiver's time stamps. Never throws.
 */
import { isNumber } from "#main/shared/values.ts";

import { millisecondsOf, utcTime } from "../utc-time.ts";
import {
  flatValues,
  isNest,
  type KlvLeaf,
  type KlvNode,
  type KlvScalar,
  type KlvValue,
} from "./klv-tree.ts";

export interface GpsPosition {
  lat: number;
  lon: number;
  alt: number | null;
  /** 2 for a position without its height, 3 for a full one. */
  fix: number;
}

export interface GpsFix {
  key: "GPS9" | "GPS5";
  position: GpsPosition;
  /** The receiver's time at this position, in milliseconds since 1970. */
  utc: number | null;
  /** Where the position stands among those of its payload, from 0 to below 1. */
  share: number;
}

/** What a stream says of all its positions. */
interface Beside {
  divisors: readonly KlvScalar[];
  fix: KlvScalar | undefined;
  stamp: KlvScalar | undefined;
}

const MIN_FIX = 2;
const DAY_MS = 86_400_000;
const EPOCH_2000_MS = Date.UTC(2000, 0, 1);

export function firstFix(nodes: readonly KlvNode[]): GpsFix | null {
  const beside = besideOf(nodes);
  for (const node of nodes) {
    const found = isNest(node) ? firstFix(node.children) : fixOf(node, beside);
    if (found) return found;
  }
  return null;
}

/** Read once for each list: a damaged one can hold thousands of positions and divisors. */
function besideOf(nodes: readonly KlvNode[]): Beside {
  const valuesOf = (key: string): KlvScalar[] =>
    flatValues(
      nodes.find((node): node is KlvLeaf => {
        return node.key === key && !isNest(node) && node.values.length > 0;
      }),
    );
  return { divisors: valuesOf("SCAL"), fix: valuesOf("GPSF")[0], stamp: valuesOf("GPSU")[0] };
}

function fixOf(leaf: KlvLeaf, beside: Beside): GpsFix | null {
  if (leaf.key === "GPS9") return fixOfNineFields(leaf, beside);
  return leaf.key === "GPS5" ? fixOfFiveFields(leaf, beside) : null;
}

/** Each sample holds its own fix and time. */
function fixOfNineFields(leaf: KlvLeaf, { divisors }: Beside): GpsFix | null {
  for (const [index, value] of leaf.values.entries()) {
    const sample = scaled(value, divisors);
    const [days = Number.NaN, seconds = Number.NaN] = sample.slice(5, 7);
    const position = positionOf(sample, sample[8]);
    if (!position) continue;
    const utc = EPOCH_2000_MS + days * DAY_MS + Math.round(seconds * 1000);
    return { key: "GPS9", position, utc, share: index / leaf.values.length };
  }
  return null;
}

/** One fix and one time stamp hold for all samples. */
function fixOfFiveFields(leaf: KlvLeaf, { divisors, fix, stamp }: Beside): GpsFix | null {
  const [first = null] = leaf.values;
  const position = positionOf(scaled(first, divisors), fix);
  const utc = typeof stamp === "string" ? gpsTimeOf(stamp) : null;
  return position && { key: "GPS5", position, utc, share: 0 };
}

/** One divisor holds for all fields, several each for their own. */
function scaled(value: KlvValue, divisors: readonly unknown[]): number[] {
  const fields = Array.isArray(value) ? value : [value];
  return fields.map((field, index) => {
    const divisor = divisors.length > 1 ? divisors[index] : divisors[0];
    if (!isNumber(field)) return Number.NaN;
    return isNumber(divisor) && divisor !== 0 ? field / divisor : field;
  });
}

function positionOf([lat, lon, alt]: readonly number[], fix: unknown): GpsPosition | null {
  if (!isNumber(fix) || fix < MIN_FIX || !isNumber(lat) || !isNumber(lon)) return null;
  const isNoPlace = lat === 0 && lon === 0;
  if (isNoPlace || Math.abs(lat) > 90 || Math.abs(lon) > 180) return null;
  return { lat, lon, alt: isNumber(alt) ? alt : null, fix };
}

/** Reads "yymmddhhmmss.sss" as milliseconds since 1970. */
export function gpsTimeOf(text: string): number | null {
  const [, digits, fraction = ""] = /^(\d{12})(?:\.(\d{1,3}))?$/.exec(text.trim()) ?? [];
  if (!digits) return null;
  const two = (index: number): number => Number(digits.slice(index * 2, index * 2 + 2));
  return utcTime({
    year: 2000 + two(0),
    month: two(1),
    day: two(2),
    hour: two(3),
    minute: two(4),
    second: two(5),
    millisecond: millisecondsOf(fraction),
  });
}
