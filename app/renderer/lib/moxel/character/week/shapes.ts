/**
 * NAME     shapes: drawings that several activities of the week share
 * PURPOSE  Wheels, clouds and headgear look the same wherever they appear.
 * SCOPE    Markup builders in glyph units, and the type of a group of activities. Pure.
 */
import type { WeekGroup, WeekId } from "../activity-ids.ts";
import type { Activity } from "../art/activity.ts";
import {
  ball,
  box,
  BROWN,
  CREAM,
  dot,
  fixed,
  INK,
  line,
  part,
  pivoted,
  place,
  ring,
  shape,
  SLATE,
  STEEL,
  YELLOW,
} from "../art/shapes.ts";

/** `floaters` names one of the day's sets. */
export type WeekActivity = Activity & { loop: number; floaters?: string };
export type Group<Name extends WeekGroup> = Record<WeekId<Name>, WeekActivity>;

export interface WheelOptions {
  fill?: string;
  tire?: number;
  rim?: string;
  spokes?: number;
  spoke?: string;
  spokeW?: number;
  /** A bright spoke, so that the spin reads at the smallest size. */
  mark?: string;
  markW?: number;
  hub?: number;
  hubFill?: string;
}

/** A spoked wheel as one group of class `cls`, which turns about its hub. */
export function wheel(
  cls: string,
  cx: number,
  cy: number,
  r: number,
  options: WheelOptions = {},
): string {
  const { fill, tire = 3, rim, spokes = 3, spoke = STEEL, spokeW = 1.2 } = options;
  const { mark, markW = 2.2, hub = 2.4, hubFill = INK } = options;
  const reach = r - tire - 0.4;
  const spokeLines = Array.from({ length: spokes }, (_, i) => {
    const angle = (Math.PI * i) / spokes;
    const [dx, dy] = [reach * Math.cos(angle), reach * Math.sin(angle)];
    return line(
      `M${fixed(cx - dx)} ${fixed(cy - dy)}L${fixed(cx + dx)} ${fixed(cy + dy)}`,
      spoke,
      spokeW,
    );
  });
  const pieces = [
    fill ? dot(cx, cy, r, fill) : "",
    ring(cx, cy, r - tire / 2, INK, tire),
    rim ? ring(cx, cy, r - tire - 0.9, rim, 1.2) : "",
    ...spokeLines,
    mark ? line(`M${cx} ${cy}V${fixed(cy - reach)}`, mark, markW) : "",
    dot(cx, cy, hub, hubFill),
  ];
  return pivoted(cls, cx, cy, pieces.join(""));
}

/** A puff of cloud or exhaust. */
export function puff(cx: number, cy: number, r: number, fill: string, shade?: string): string {
  return (
    dot(cx - 0.9 * r, cy + 0.2 * r, 0.75 * r, fill) +
    dot(cx + 0.9 * r, cy + 0.25 * r, 0.7 * r, fill) +
    dot(cx, cy, r, fill) +
    (shade
      ? line(`M${fixed(cx - 1.5 * r)} ${fixed(cy + 0.72 * r)}H${fixed(cx + 1.45 * r)}`, shade, 1.4)
      : "")
  );
}

const SCOOTER = "#19B5A8";

/** A scooter in side view, facing right. */
export const MOTO_BODY =
  '<g class="wk-moto-body">' +
  box(4, 106, 40, 8, 4, BROWN) +
  shape(
    "M-2 134q-2-22 22-22h20q6 0 6 8v10h44q9-4 8-30h10q2 14 10 18q14 2 16 16h-26q-4 5-12 5H44q-4 0-6-5Z",
    SCOOTER,
  ) +
  line("M8 124h18", CREAM, 2) +
  line("M104 100L78 112", SLATE, 3.6) +
  box(97, 93, 17, 10, 5, SCOOTER) +
  ball(115, 98, 4.6, YELLOW) +
  "</g>";

export function helmet(colour: string): string {
  return (
    shape("M13 50C10 4 114 4 111 50Q62 28 13 50Z", colour) +
    line("M42 22l-4 10M62 19v11M82 22l4 10", CREAM, 3.4)
  );
}

export function sweatband(colour: string): string {
  return shape("M20 38q42-9 84 0l4 9q-46-9-92 0Z", colour) + line("M20 42.5q42-9 84 0", CREAM, 1.8);
}

/** Streaks that the track `wind` blows past. */
export function wind(x: number, y: number): string {
  return part("wind", 0, 0, place(x, y, line("M0 0h14M-5 11h15M2 22h12", STEEL, 2.4)));
}
