/**
 * NAME     symbols: the symbols on screen and the effects that a step fires
 * PURPOSE  Turns the events of clips, gestures and habits into records for the body to draw.
 * SCOPE    Exports collectSymbols and fireEffects.
 */
import type { LiveMoxel } from "./state.ts";
import type { Clip } from "./types.ts";

/** Refills `symbols`. A clip's symbols depend on `t` alone, so a scrubbed clip shows them. */
export function collectSymbols(moxel: LiveMoxel, clip: Clip, t: number): void {
  const { pers, habit, life } = moxel;
  moxel.symbols.length = 0;
  addSymbols(moxel, clip.events, t);
  for (const slot of clip.slots ?? [])
    addSymbols(moxel, pers.gestures?.[slot.kind]?.events, t - slot.t);
  addSymbols(moxel, habit.g?.events, life - habit.t0);
}

/** Fires the clip's effects from `from` up to, but not including, `to`. */
export function fireEffects({ fx }: LiveMoxel, clip: Clip, from: number, to: number): void {
  for (const event of clip.events ?? []) {
    if (!("fx" in event) || event.t < from || event.t >= to) continue;
    const { fx: kind, at = "head", power = 1, dur, n } = event;
    fx.push({ kind, at, power, ...(dur !== undefined && { dur }), ...(n !== undefined && { n }) });
  }
}

function addSymbols({ symbols }: LiveMoxel, events: Clip["events"], t: number): void {
  for (const event of events ?? []) {
    if (!("sym" in event)) continue;
    const { sym, at = "head", dur = 1, side = 0, n = 1 } = event;
    const u = (t - event.t) / dur;
    if (u >= 0 && u <= 1) symbols.push({ sym, at, u, dur, side, n });
  }
}
