/**
 * NAME     credits: reads the credits from a usage snapshot
 * PURPOSE  The used and left figures must sum to the limit the way the gateway counts.
 * SCOPE    Pure. A figure that the snapshot did not send is never guessed.
 */
import { dateOf } from "./dates.ts";

const AREAS = [
  ["talk", "Talk"],
  ["agent", "Agent"],
  ["dictation", "Dictation"],
  ["meetings", "Notetaker"],
  ["video", "Video"],
] as const;

export interface Credits {
  limit: number;
  used: number;
  held: number;
  left: number;
  /** What the meter calls used; includes credits held for running work. */
  shown: number;
  day: { used: number; limit: number; resetsAt: Date | null } | null;
  by: { key: string; label: string; count: number }[] | null;
}

export function creditsOf(snapshot: unknown): Credits | null {
  const sent = fieldsOf(fieldsOf(snapshot)["credits"]);
  const limit = countOf(sent["limit"]);
  const used = countOf(sent["used"]);
  if (!limit || used === null) return null;
  const held = countOf(sent["held"]) ?? 0;
  const left = countOf(sent["left"]);
  const day = fieldsOf(sent["day"]);
  const dayLimit = countOf(day["limit"]);
  const dayUsed = countOf(day["used"]);
  const by = AREAS.flatMap(([key, label]) => {
    const count = countOf(fieldsOf(sent["by"])[key]);
    return count === null ? [] : [{ key, label, count }];
  });
  return {
    limit,
    used,
    held,
    left: left ?? Math.max(0, limit - used - held),
    shown: left === null ? used + held : Math.max(used, limit - left),
    day:
      dayLimit && dayUsed !== null
        ? { used: dayUsed, limit: dayLimit, resetsAt: dateOf(day["resets_at"]) }
        : null,
    by: by.length === AREAS.length ? by : null,
  };
}

/** Anything but an object reads as a record without fields. */
export function fieldsOf(value: unknown): Record<string, unknown> {
  return typeof value === "object" ? { ...value } : {};
}

/** Fractions are rounded, and an overdrawn balance reads as 0. */
function countOf(value: unknown): number | null {
  return typeof value === "number" && Number.isFinite(value)
    ? Math.max(0, Math.round(value))
    : null;
}
