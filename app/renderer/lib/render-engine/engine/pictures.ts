/**
 * NAME     pictures: the recordings' frames and still pictures that each frame of a movie shows
 * SCOPE    createPictures, for the movie run
 */
import type { Picture } from "../compositor/index.ts";
import { type Planes, readPlanes } from "../compositor/planes.ts";
import type { VideoSource } from "../media/index.ts";
import { RenderError } from "../spec/node.ts";
import type { Catalog } from "./ranges.ts";

/** Each holds a decoder, and a graphics card has few. */
const MAX_SOURCES = 8;
/** Some recorders round a frame's time to milliseconds, up or down. */
const ROUNDING_S = 0.001;

export interface Pictures {
  /**
   * Returns what the media shows at this time. The two sides of a dissolve, and cutaways over one
   * another, name different slots: a frame stays valid until the next call for its slot.
   */
  at(media: string, slot: string, seconds: number): Promise<Picture>;
  close(): void;
}

/** `slots` is how many pictures one frame can show. */
export function createPictures(catalog: Catalog, slots: number): Pictures {
  /** The last frame of each slot that was read into memory. Its bytes serve the next one. */
  const planes = new Map<string, Planes>();
  const sources = new Map<string, VideoSource>(); // the least recently used first

  function sourceOf(media: string, slot: string): VideoSource {
    const key = `${slot} ${media}`;
    const source = sources.get(key) ?? catalog.get(media)?.openPicture?.();
    if (!source) {
      throw new RenderError("media_unreadable", "the recording has no picture", { media });
    }
    sources.delete(key);
    sources.set(key, source);
    const [oldest] = sources;
    if (oldest && sources.size > Math.max(MAX_SOURCES, slots)) {
      sources.delete(oldest[0]);
      oldest[1].close();
    }
    return source;
  }

  return {
    async at(media, slot, seconds) {
      const still = catalog.get(media)?.still;
      if (still) return { img: still, sw: still.width, sh: still.height, turn: 0 };
      const source = sourceOf(media, slot);
      const { width, height, rotation } = source;
      const isOnSide = rotation % 180 !== 0;
      const frame = await source.frameAt(seconds + ROUNDING_S);
      const read = await readPlanes(frame, planes.get(slot)?.data ?? null);
      if (read) planes.set(slot, read);
      return {
        img: read ?? frame,
        sw: isOnSide ? height : width,
        sh: isOnSide ? width : height,
        turn: rotation,
      };
    },
    close() {
      for (const source of sources.values()) source.close();
      sources.clear();
    },
  };
}
