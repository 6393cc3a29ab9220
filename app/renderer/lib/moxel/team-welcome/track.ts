/**
 * NAME     track: numbers that change over time, readable at any moment
 * PURPOSE  Both players can draw a scene from any time, in any order.
 * SCOPE    Exports evalAt, recordMove, setAt and tweenAt, and the easings.
 * NOTES    Of two moves of one number, the one that starts later wins from then on.
 */
export type State<Field extends string> = Record<Field, number>;
export type Ease = (u: number) => number;

export interface Move<Field extends string> {
  at: number;
  ms: number;
  /** Writes the numbers at `u`, from 0 to 1, of the move. */
  write: (state: State<Field>, u: number) => void;
}
export interface Track<Field extends string> {
  init: Readonly<State<Field>>;
  /** By start time. */
  moves: Move<Field>[];
}

/** Makes a timing curve like the style sheets' `cubic-bezier`. */
function bez(x1: number, y1: number, x2: number, y2: number): Ease {
  const along = (a: number, b: number, t: number) =>
    3 * a * t * (1 - t) ** 2 + 3 * b * t * t * (1 - t) + t ** 3;
  const slope = (a: number, b: number, t: number) =>
    3 * a * (1 - t) ** 2 + 6 * (b - a) * t * (1 - t) + 3 * (1 - b) * t * t;
  return (x) => {
    let t = x;
    for (let step = 0; step < 8; step++) {
      const error = along(x1, x2, t) - x;
      const rate = slope(x1, x2, t);
      if (Math.abs(error) < 1e-6 || Math.abs(rate) < 1e-6) break;
      t -= error / rate;
    }
    return along(y1, y2, Math.min(1, Math.max(0, t)));
  };
}

export const EASE = Object.freeze({
  linear: (u: number) => u,
  inOut: bez(0.45, 0, 0.35, 1),
  out: bez(0.2, 0.7, 0.3, 1),
  /** Goes past its end, then settles. */
  spring: bez(0.3, 1.4, 0.5, 1),
  fall: (u: number) => u * u,
});

export function evalAt<Field extends string>(track: Track<Field>, t: number): State<Field> {
  const state = { ...track.init };
  for (const { at, ms, write } of track.moves) {
    if (at > t) break;
    write(state, ms > 0 ? Math.min(1, (t - at) / ms) : 1);
  }
  return state;
}

export function recordMove<Field extends string>(track: Track<Field>, move: Move<Field>): number {
  const later = track.moves.findIndex(({ at }) => at > move.at);
  track.moves.splice(later < 0 ? track.moves.length : later, 0, move);
  return move.at + move.ms;
}

/** The numbers jump to their values at `at`. */
export function setAt<Field extends string>(
  track: Track<Field>,
  at: number,
  values: Partial<State<Field>>,
): void {
  recordMove(track, { at, ms: 0, write: (state) => Object.assign(state, values) });
}

/** The numbers move from where they are at `at`. Returns when they arrive. */
export function tweenAt<Field extends string>(
  track: Track<Field>,
  at: number,
  ms: number,
  values: Partial<State<Field>>,
  ease: Ease = EASE.inOut,
): number {
  const from = evalAt(track, at);
  const changes = fieldsOf(from).flatMap((field) => {
    const to = values[field];
    return to === undefined ? [] : [{ field, start: from[field], change: to - from[field] }];
  });
  return recordMove(track, {
    at,
    ms,
    write(state, u) {
      const share = ease(u);
      for (const { field, start, change } of changes) state[field] = start + change * share;
    },
  });
}

function fieldsOf<Field extends string>(state: State<Field>): Field[] {
  return Object.keys(state).filter((key): key is Field => key in state);
}
