/**
 * NAME     speaker-log: a timeline of who held the floor, in memory only
 * PURPOSE  Says who spoke during a voice window, and says nobody when that is not clear.
 * SCOPE    SpeakerLog, keyed by a tile's number or by a speaker's name.
 */
const MAX_INTERVALS = 2000;
/** A call app lights a tile late, and it is seen only at the next tick. */
export const JOIN_EARLY_MS = 300;
const TILE_DELAY: Delay = { leastMs: -JOIN_EARLY_MS, mostMs: 1500 };
const JOIN_MIN_OVERLAP_MS = 400;
const JOIN_MIN_COVERAGE = 0.35;
/** The winner's overlap must be this many times the runner-up's. */
const JOIN_MIN_MARGIN = 2;

export interface Interval<Key> {
  cell: Key;
  from: number;
  /** Exclusive. Null while the interval is open, which only the last one can be. */
  to: number | null;
  name: string | null;
  /** 0 to 1. */
  conf: number;
}

export type Resolved<Key> = Pick<Interval<Key>, "cell" | "name" | "conf"> & { overlapMs: number };

/** How long after a voice begins or ends that is seen. A voice window is moved by these. */
interface Delay {
  leastMs: number;
  mostMs: number;
}

export class SpeakerLog<Key> {
  readonly #delay: Delay;
  #intervals: Interval<Key>[] = [];

  constructor(delay = TILE_DELAY) {
    this.#delay = delay;
  }

  get size(): number {
    return this.#intervals.length;
  }

  /** `cell` holds the floor from `ts`; null means nobody. Returns the interval that is now open. */
  mark(
    cell: Key | null,
    ts: number,
    { name = null, conf = 0 }: Partial<Pick<Interval<Key>, "name" | "conf">> = {},
  ): Interval<Key> | null {
    const last = this.#intervals.at(-1);
    if (last?.to === null && last.cell === cell) return last;
    this.close(ts);
    if (cell === null) return null;
    const interval = { cell, from: ts, to: null, name, conf };
    if (this.#intervals.push(interval) > MAX_INTERVALS) this.#intervals.shift();
    return interval;
  }

  close(ts: number): void {
    const last = this.#intervals.at(-1);
    if (last) last.to ??= ts;
  }

  nameCell(cell: Key, name: string | null, conf = 1): void {
    for (const interval of this.#intervals)
      if (interval.cell === cell) Object.assign(interval, { name, conf });
  }

  resolve(start: number, end: number, now: number): Resolved<Key> | null {
    const { leastMs, mostMs } = this.#delay;
    const totals = new Map<Key, number>();
    for (const { cell, from, to } of this.#intervals) {
      const overlap = Math.min(end + mostMs, to ?? now) - Math.max(start + leastMs, from);
      if (overlap > 0) totals.set(cell, (totals.get(cell) ?? 0) + overlap);
    }
    const [winner, runnerUp] = [...totals].sort(([, a], [, b]) => b - a);
    if (!winner) return null;
    const [cell, overlapMs] = winner;
    const needed = Math.max(
      JOIN_MIN_OVERLAP_MS,
      JOIN_MIN_COVERAGE * (end - start),
      JOIN_MIN_MARGIN * (runnerUp?.[1] ?? 0),
    );
    const latest = this.#intervals.findLast((interval) => interval.cell === cell);
    return latest && overlapMs >= needed
      ? { cell, name: latest.name, conf: latest.conf, overlapMs }
      : null;
  }

  clear(): void {
    this.#intervals = [];
  }
}
