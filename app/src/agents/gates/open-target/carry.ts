/**
 * NAME     carry: finds the source and destination of a task that moves content between apps
 * PURPOSE  "copy the total from the email into Numbers" starts in the mail app and ends in the spreadsheet.
 * SCOPE    Exports carryPlaces and destinationOf, internal to the open-target gate.
 */
import type { KnownApp } from "./apps.ts";
import { CARRY_VERB, DEST_ADJ, DEST_RES, SEND_DEST_RES, SOURCE_RES } from "./lists.ts";
import type { ClausePattern } from "./lists.ts";

/** An app's table name, or "@mail", "@list" or "@web". */
export type Place = string;

export interface NamedApp {
  app: KnownApp;
  at: number;
  /** The word as the user said it. */
  word: string;
}

export interface CarryPlaces {
  from: Place;
  to: Place;
  toNamed?: true;
}

interface Standing {
  place: Place;
  at: number;
}

export function carryPlaces(
  t: string,
  named: readonly NamedApp[],
  seen: { web: boolean; webAt: number },
): CarryPlaces | null {
  const to = destinationOf(t, named);
  if (!to) return null;
  const from = sourceOf(t, named, seen, to);
  return from === null ? null : { from, to: to.place, ...(to.named && { toNamed: true as const }) };
}

/** Returns the task's destination: the last place mentioned. An app name wins over an adjacent noun. */
export function destinationOf(
  t: string,
  named: readonly NamedApp[],
): (Standing & { named: boolean }) | null {
  let to: (Standing & { named: boolean }) | null = null;
  for (const pattern of [...DEST_RES, ...SEND_DEST_RES]) {
    const at = capturedAt(t, pattern);
    if (at !== null && (!to || at > to.at)) to = { place: pattern.place, at, named: false };
  }
  for (const { app, at, word } of named) {
    if (app.browser || !(carriesInto(t.slice(0, at)) || isPutIntoHindi(t.slice(at + word.length))))
      continue;
    if (!to || at >= to.at - 12) to = { place: app.name, at, named: true };
  }
  return to;
}

function capturedAt(t: string, { re }: ClausePattern): number | null {
  return re.exec(t)?.indices?.[1]?.[0] ?? null;
}

const INTO_RE = /\s(?:in|into|to|onto|on)\s+/gu;

/** True when the words before an app's name, in the same clause, move something into it. */
function carriesInto(before: string): boolean {
  const clause = before.slice(-200).split(/[,;]/u).at(-1) ?? "";
  const into = [...clause.matchAll(INTO_RE)].find((found) =>
    DEST_ADJ.test(clause.slice(found.index + found[0].length)),
  );
  return into !== undefined && CARRY_VERB.test(clause.slice(0, into.index));
}

/** "... notes mein daal do": Hindi puts the verb last. */
function isPutIntoHindi(after: string): boolean {
  return /^\s+(?:app )?(?:mein|me|par|pe)\s+(?:[\p{L}\p{N}]+\s+){0,3}?(?:likh|daal|dal|jod|copy|paste|save|rakh|add|note|bana)/u.test(
    after,
  );
}

function sourceOf(
  t: string,
  named: readonly NamedApp[],
  seen: { web: boolean; webAt: number },
  to: Standing,
): Place | null {
  const places: Standing[] = [];
  for (const pattern of SOURCE_RES) {
    const found = pattern.re.exec(t);
    // "Put milk on my shopping list in Notes": the list is there.
    if (!found || t.slice(found.index + found[0].length, to.at) === " in ") continue;
    const inside = named.find(
      ({ app, at }) => !app.browser && at >= found.index && at < found.index + found[0].length,
    );
    places.push({ place: inside?.app.name ?? pattern.place, at: found.index });
  }
  for (const { app, at } of named) places.push({ place: app.browser ? "@web" : app.name, at });
  if (seen.web) places.push({ place: "@web", at: Math.max(0, seen.webAt) });
  return (
    places
      .filter(({ place, at }) => at < to.at && place !== to.place)
      .toSorted((a, b) => a.at - b.at)[0]?.place ?? null
  );
}
