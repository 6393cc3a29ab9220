/**
 * NAME     curves: the easings of Moxel's life, and a search in time order
 * PURPOSE  Gestures, blinks and the voice share one set of curves.
 * SCOPE    Pure. Each easing maps 0..1 to 0..1.
 */
export function smooth(u: number): number {
  return u * u * (3 - 2 * u);
}

/** Overshoots by a tenth, then settles. */
export function outBack(u: number): number {
  return 1 + 2.70158 * (u - 1) ** 3 + 1.70158 * (u - 1) ** 2;
}

export function easeIn(u: number): number {
  return u * u;
}

export function easeOut(u: number): number {
  return 1 - (1 - u) ** 2;
}

/** A raised cosine: 1 at offset 0, and 0 from `halfWidth` on. */
export function bump(offset: number, halfWidth: number): number {
  return Math.abs(offset) < halfWidth ? 0.5 + 0.5 * Math.cos((Math.PI * offset) / halfWidth) : 0;
}

/** Returns the index of the first item that is late, in a list where all late items come last. */
export function firstLate<Item>(items: readonly Item[], isLate: (item: Item) => boolean): number {
  let [low, high] = [0, items.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    const item = items[middle];
    if (item !== undefined && isLate(item)) high = middle;
    else low = middle + 1;
  }
  return low;
}
