/**
 * NAME     plan: what Moxel does next, for the day of the week and the hour
 * PURPOSE  Mornings, working hours, evenings and weekends each look like themselves.
 * SCOPE    Exports nextFor. Pure.
 */
import type { DayId, WeekId } from "../activity-ids.ts";

type Plan = readonly (DayId | WeekId)[];

/** Each weekday's own pastimes, from Sunday. */
const PASTIMES: readonly Plan[] = [
  ["wk-car", "wk-picnic", "wk-garden", "wk-hammock", "wk-fish", "wk-bake"],
  ["wk-bike", "wk-science", "wk-chess", "wk-yoyo"],
  ["wk-lift", "wk-paint", "wk-globe", "wk-bubbles"],
  ["wk-skate", "wk-guitar", "wk-map", "wk-bake"],
  ["wk-jacks", "wk-photo", "wk-drums", "wk-garden"],
  ["wk-moto", "wk-sing", "wk-bowling", "wk-pizza"],
  ["wk-marathon", "wk-trek", "wk-kite", "wk-balloon", "wk-camp", "wk-photo"],
];
const NIGHT: Plan = ["stars", "dozing", "reading", "wk-journal"];
const MORNING: Plan = ["waking", "coffee", "wk-yoga", "wk-run", "cooking", "watering", "exercise"];
const WORK: Plan = ["typing", "thinking", "call", "sketching", "deskstretch", "wk-tea"];
const LUNCH: Plan = ["cooking", "lunch", "walking", "coffee"];
const WEEKEND: Plan = ["walking", "music", "rain", "wk-tea"];
const EVENING: Plan = ["tv", "wk-knit", "gaming", "wk-movie", "music", "reading"];

/** Steps through the hour's plan, and skips what `stateById` does not know. */
export function nextFor<State>(
  lastId: string | null | undefined,
  date: Date,
  stateById: (id: string) => State | null | undefined,
): State | null {
  const plan = planFor(date.getDay(), date.getHours());
  const next = plan.findIndex((id) => id === lastId) + 1;
  for (const id of [...plan.slice(next), ...plan.slice(0, next)]) {
    const state = stateById(id);
    if (state) return state;
  }
  return null;
}

function planFor(weekday: number, hour: number): Plan {
  const pastimes = PASTIMES[weekday] ?? [];
  if (hour < 6 || hour >= 22) return NIGHT;
  if (hour < 9) return MORNING;
  if (hour === 12) return LUNCH;
  if (hour >= 18) return alternate(EVENING, pastimes);
  return weekday === 0 || weekday === 6 ? alternate(pastimes, WEEKEND) : alternate(WORK, pastimes);
}

function alternate(longer: Plan, shorter: Plan): Plan {
  return longer.flatMap((id, i) => [id, ...shorter.slice(i, i + 1)]);
}
