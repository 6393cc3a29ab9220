/**
 * NAME     teams-picture: a screen with a call in Microsoft Teams
 */
import type { Frame } from "#main/notetaker/stage/picture-stats.ts";

const TILE = 60;

/** Nine grey tiles with some noise, one of them with the thin ring around whoever speaks. */
export function teamsPicture(seed: number, lit: number | null, brightness = 60): Frame {
  const size = 3 * TILE;
  const bitmap = new Uint8Array(size * size * 4);
  for (let at = 0; at < size * size; at++) {
    const [x, y] = [at % size, Math.floor(at / size)];
    const cell = Math.floor(y / TILE) * 3 + Math.floor(x / TILE);
    const grey = brightness + ((at * 7 + seed) % 23);
    const isRing =
      cell === lit && [x % TILE, y % TILE].some((edge) => edge < 1 || edge >= TILE - 1);
    bitmap.set(isRing ? [245, 100, 110] : [grey, grey, grey], at * 4);
  }
  return { bitmap, width: size, height: size };
}
