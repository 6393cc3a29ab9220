import { expect, test } from "vitest";
import { RenderError } from "../spec/index.ts";
import { createSteadyDrawing, type Drawing } from "./steady-drawing.ts";

const unreadable = new RenderError("media_unreadable", "the picture would not decode");

/** Each drawing writes its own number. The first loses its card at frame 1. */
function drawings(second: () => void, atReset: () => void = () => {}) {
  let made = 0;
  return async (): Promise<Drawing> => {
    const own = ++made;
    let isLost = false;
    if (own === 2) second();
    return {
      async draw(frame) {
        isLost = own === 1 && frame === 1;
        if (isLost) atReset();
        if (frame === 9) throw unreadable;
        return Uint8Array.of(own, frame);
      },
      isLost: () => isLost,
      close: () => {},
    };
  };
}

test.each([
  { name: "a frame that the card lost", atReset: () => {} },
  {
    name: "a frame whose decoder failed with the card",
    atReset() {
      throw unreadable;
    },
  },
])("$name is drawn again", async ({ atReset }) => {
  const draw = await createSteadyDrawing(drawings(() => {}, atReset));
  expect([...(await draw(0)), ...(await draw(1)), ...(await draw(2))]).toEqual([1, 0, 2, 1, 2, 2]);
  await expect(draw(9)).rejects.toBe(unreadable);
});

test("a card that doesn't come back is named as the cause", async () => {
  const draw = await createSteadyDrawing(
    drawings(() => {
      throw new RenderError("codec_unsupported", "this computer has no WebGL2");
    }),
  );
  await expect(draw(1)).rejects.toThrow("the graphics card keeps failing");
});
