/**
 * NAME     steady-drawing: draws a movie's frames through resets of the graphics card
 * PURPOSE  A sleep or a new driver resets the card. It then draws nothing, and reports no error.
 * SCOPE    createSteadyDrawing, for the movie run
 */
import { RenderError } from "../spec/index.ts";

export interface Drawing {
  /** Returns the frame for the encoder, valid until the next call. */
  draw(frame: number): Promise<Uint8Array>;
  /** The card was reset, and the last frame may not have been drawn. */
  isLost(): boolean;
  close(): void;
}

/** A card that is reset more often in one movie won't finish it. */
const MAX_RESETS = 10;
const KEEPS_FAILING = "the graphics card keeps failing";

/** Returns a `draw` that opens a new drawing after a reset, and draws the frame again. */
export async function createSteadyDrawing(open: () => Promise<Drawing>): Promise<Drawing["draw"]> {
  let drawing = await open();
  let resets = 0;
  return async (frame) => {
    for (;;) {
      const planes = await drawing.draw(frame).catch((error: unknown) => {
        if (!drawing.isLost()) throw error; // else a decoder told of the reset first
        return null;
      });
      if (planes && !drawing.isLost()) return planes;
      if (++resets > MAX_RESETS) throw new Error(KEEPS_FAILING);
      drawing.close();
      drawing = await open().catch((error: unknown) => {
        // The browser gives up a card that fails again and again.
        const isGivenUp = error instanceof RenderError && error.code === "codec_unsupported";
        throw isGivenUp ? new Error(KEEPS_FAILING) : error;
      });
    }
  };
}
