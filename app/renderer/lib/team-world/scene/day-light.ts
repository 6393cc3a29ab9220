/**
 * NAME     day-light: the light of the user's own hour
 * PURPOSE  The office has its morning, dusk and night when the user has.
 * SCOPE    dayLight, backdrop. Pure.
 */
import { clamp } from "../../common/geometry.ts";
import { normalize, type Point3 } from "../math.ts";
import { wrapHour } from "../sim/free-time.ts";
import { C, mix, rgb, type Rgb } from "./colours.ts";

export interface DayLight {
  hour: number;
  /** 0 by day, 1 at night. */
  night: number;
  /** 1 at the height of dawn or dusk. */
  dusk: number;
  /** Towards the sun, or towards the moon at night. */
  sun: Point3;
}

const MOON = normalize([0.5, 0.9, 0.7]);
const DUSK_TOP = rgb("#e9e2d4");
const DUSK_BOTTOM = rgb("#f0dcc4");
const NIGHT_TOP: Rgb = [0.17, 0.17, 0.16];
const NIGHT_BOTTOM: Rgb = [0.1, 0.1, 0.1];

export function dayLight(time: number): DayLight {
  const hour = wrapHour(time);
  const night = 1 - (hour < 12 ? ramp(5, 7, hour) : 1 - ramp(18.5, 20.5, hour));
  const dusk =
    Math.max(0, 1 - Math.abs(hour - 19.2) / 1.6) + Math.max(0, 1 - Math.abs(hour - 6.3) / 1.2);
  return { hour, night, dusk: Math.min(1, dusk), sun: night > 0.5 ? MOON : sunAt(hour) };
}

function sunAt(hour: number): Point3 {
  const path = ramp(6, 20, hour);
  const azimuth = -0.2 + 1.2 * path;
  const elevation = 0.55 + 0.5 * Math.sin(Math.PI * path);
  const flat = Math.cos(elevation);
  return normalize([
    Math.sin(azimuth) * flat + 0.35,
    Math.sin(elevation),
    Math.cos(azimuth) * flat,
  ]);
}

function ramp(from: number, to: number, at: number): number {
  return clamp((at - from) / (to - from), 0, 1);
}

/** The stage behind the office. Only this follows the system's dark appearance. */
export function backdrop({ night, dusk }: DayLight, dark: boolean): { top: Rgb; bottom: Rgb } {
  const top = dark ? C.inkLit : C.paperLit;
  const bottom = dark ? C.ink : mix(DUSK_TOP, DUSK_BOTTOM, dusk * 0.5);
  return { top: mix(top, NIGHT_TOP, night), bottom: mix(bottom, NIGHT_BOTTOM, night) };
}
