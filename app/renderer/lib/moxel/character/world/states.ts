/**
 * NAME     states: the states of Moxel's day, their order and their length
 * PURPOSE  A state lasts whole loops of its motion, so it ends on the pose that it began with.
 * SCOPE    Exports STATES, pickNext, dwellFor and the day's timings. Pure.
 */
import { DAY_IDS, type DayId } from "../activity-ids.ts";
import type { DayState } from "../art/activity.ts";

const DAY: Record<DayId, Omit<DayState, "id">> = {
  waking: { motion: "wake", loop: 7, dur: 14, held: "alarm" },
  coffee: { motion: "sip", loop: 6, dur: 22, held: "mug" },
  cooking: { motion: "stir", loop: 6.4, dur: 30, held: "pan" },
  reading: { motion: "read", loop: 8.6, dur: 60, held: "book" },
  sketching: { motion: "nodwork", loop: 7.4, dur: 34, held: "pencil" },
  typing: { motion: "type", loop: 8.4, dur: 40, held: "laptop" },
  thinking: { motion: "sway", loop: 10, dur: 20, held: "chin", floaters: "dots" },
  call: { motion: "talk", loop: 12.6, dur: 26, held: "phone" },
  deskstretch: { motion: "stretch", loop: 6, dur: 12, held: "arcs" },
  walking: { motion: "walk", loop: 8.4, dur: 28 },
  exercise: { motion: "skip", loop: 6.4, dur: 18, held: "rope", floaters: "sweat" },
  watering: { motion: "pour", loop: 5, dur: 20, held: "can" },
  music: { motion: "vibe", loop: 9.6, dur: 30, held: "rings", floaters: "notes" },
  lunch: { motion: "slurp", loop: 6, dur: 24, held: "bowl" },
  tv: { motion: "couch", loop: 12, dur: 70, held: "tv" },
  dozing: { motion: "doze", loop: 12, dur: 40, floaters: "zzz" },
  gaming: { motion: "game", loop: 7.2, dur: 36, held: "controller" },
  rain: { motion: "still", loop: 8, dur: 40, held: "umbrella", floaters: "rain" },
  stars: { motion: "gaze", loop: 9, dur: 45, held: "telescope", floaters: "stars" },
};

export const STATES = Object.freeze(DAY_IDS.map((id) => Object.freeze({ id, ...DAY[id] })));

/** The resting day. A later moment lasts one loop of its motion. */
export const REST = Object.freeze({
  blinkMs: [3500, 8000] as const,
  blinkLenMs: 260,
  blendMs: 600,
  firstHoldMs: 6000,
  momentGapMs: [50_000, 70_000] as const,
});
export const BLEND = Object.freeze({ enterMs: 420, exitMs: 380, goMs: 260, settleMs: 320 });
export const BLEND_EASE = Object.freeze({
  exit: "cubic-bezier(.4,0,.2,1)",
  settle: "cubic-bezier(.2,.7,.3,1)",
});

/** The day opens with its first state, also after an id that is not of the day. */
export function pickNext(lastId?: string | null): DayState {
  const index = STATES.findIndex(({ id }) => id === lastId);
  return STATES[index + 1] ?? pickNext();
}

/** Returns seconds. */
export function dwellFor({ dur, loop }: DayState, factor = 1): number {
  return Math.max(1, Math.round((dur * factor) / loop)) * loop;
}
