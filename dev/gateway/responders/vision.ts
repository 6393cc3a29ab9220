/**
 * NAME     vision: locates a named thing in a screenshot of the simulated desktop
 * PURPOSE  Moxel can point into an app without accessibility data, and without a vision model.
 * SCOPE    createVision, for `talk.locate`. A development run tells the gateway its desktop's address.
 * NOTES    It queries the desktop's layout and reads no pixels.
 */
import { connectDesktop, type RemoteDesktop } from "#dev/desktop/connect.ts";
import type { Word } from "#dev/desktop/drawing/layout-result.ts";
import type { DisplayData, Rect } from "#dev/desktop/scene.ts";
import type { Fields } from "../exchange.ts";

export interface Vision {
  /** Connects to the desktop that the screenshots show. */
  open(address: string): Promise<void>;
  locate(input: Fields): Promise<string>;
  /** Finds a thing by its name or its words. Null if it is not in sight. */
  find(name: string): Promise<Rect | null>;
  /** What stands in the field of that name. */
  written(name: string): Promise<string>;
  /** The words in sight, window by window. */
  words(): Promise<Word[]>;
  displays(): Promise<DisplayData[]>;
  close(): void;
}

export function createVision(): Vision {
  let desktop: RemoteDesktop | null = null;

  async function find(label: string): Promise<Rect | null> {
    const named = await desktop?.call("find", label);
    if (named) return named.at;
    const words = (await desktop?.call("words")) ?? [];
    const wanted = label.toLowerCase();
    return words.find(({ text }) => text.toLowerCase() === wanted)?.at ?? null;
  }

  return {
    async open(address) {
      desktop?.close();
      desktop = await connectDesktop(address);
    },
    find,
    written: async (name) => (await desktop?.call("find", name))?.value ?? "",
    words: async () => (await desktop?.call("words")) ?? [],
    displays: async () => (await desktop?.call("displays")) ?? [],
    async locate(input) {
      const at = await find(input.textOr("label", "")).catch(() => null);
      if (!at) return JSON.stringify({ bbox: null, reason: "nothing of that name is in sight" });
      const displays = (await desktop?.call("displays")) ?? [];
      const size = input.recordOr("viewBox");
      const [w, h] = [size.number("w"), size.number("h")];
      const shown = displays.find(({ at: it, scale }) => {
        const isSize = Math.round(it.width * scale) === w && Math.round(it.height * scale) === h;
        return isSize && at.x >= it.x && at.x < it.x + it.width && at.y >= it.y;
      });
      if (!shown) return JSON.stringify({ bbox: null, reason: "it is on another display" });
      const px = (points: number): number => Math.round(points * shown.scale);
      const bbox = {
        x: px(at.x - shown.at.x),
        y: px(at.y - shown.at.y),
        w: px(at.width),
        h: px(at.height),
      };
      return JSON.stringify({ bbox, confidence: 0.9 });
    },
    close: () => desktop?.close(),
  };
}
