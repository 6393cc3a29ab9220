/**
 * NAME     cached-reader: reads a media file in pages, and keeps the last ones
 * PURPOSE  A movie's samples lie side by side, so one read across the bridge serves many.
 * SCOPE    cachedReader
 */
import type { Read } from "../mp4-read/index.ts";
import { keepRecent } from "./recent.ts";

const PAGE = 2 ** 20;
const KEPT_PAGES = 48;
/** A read of this many pages would only push others out of the cache. */
const LARGE_PAGES = 10;

export function cachedReader(read: Read, size: number, pages = KEPT_PAGES): Read {
  const page = keepRecent(pages, (index) =>
    read(index * PAGE, Math.min(PAGE, size - index * PAGE)),
  );

  return async (offset, length) => {
    const end = Math.min(offset + length, size);
    if (end <= offset) return new Uint8Array();
    const first = Math.floor(offset / PAGE);
    const last = Math.floor((end - 1) / PAGE);
    if (last - first + 1 >= LARGE_PAGES) return read(offset, end - offset);
    if (first === last)
      return (await page(first)).subarray(offset - first * PAGE, end - first * PAGE);

    const bytes = new Uint8Array(end - offset);
    for (let index = first; index <= last; index++) {
      const start = index * PAGE;
      const from = Math.max(offset, start);
      const part = (await page(index)).subarray(from - start, end - start);
      bytes.set(part, from - offset);
      const until = from + part.length;
      if (until < Math.min(end, start + PAGE)) return bytes.subarray(0, until - offset); // cut short
    }
    return bytes;
  };
}
