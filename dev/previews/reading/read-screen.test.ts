import { expect, onTestFinished, test } from "vitest";
import { createPainter } from "#dev/desktop/picture.ts";
import { readPicture } from "#dev/shell/pixels.ts";
import { simulatedSystem } from "#dev/test-kit/simulated-system.ts";
import { createMacAdapter } from "#main/platform/mac/index.ts";
import { createAxReader } from "#main/screen/ax/reader/index.ts";
import { dipBoundsToImagePx, makeFrame } from "#main/screen/capture/coord-transform.ts";
import { intersectBoxes, type Box } from "#page/lib/common/geometry.ts";
import { readPage } from "../read-page.ts";

const simulate = simulatedSystem("mac");

test.each([
  { displayId: 1, control: "Style", words: ["neighbours,", "remember.", "Saturday", "regards,"] },
  { displayId: 2, control: "Delete", words: ["afternoon.", "caretaker", "Friday?", "Planned"] },
])(
  "on display $displayId, what the app reads lies where the picture shows it",
  async ({ displayId, control, words }) => {
    const { desktop, io } = await simulate("morning");
    const painter = createPainter(desktop);
    onTestFinished(() => painter.close());
    const { screen } = createMacAdapter(io);
    const reader = createAxReader({
      hasReader: () => true,
      readerPath: () => screen.axBinaryPath(),
      run: (argv) => screen.axRun(argv),
      now: Date.now,
    });
    const display = desktop.state.scene.displays.find(({ id }) => id === displayId);
    const png = await painter.picture(displayId);
    const picture = png && readPicture(png);
    if (!display || !picture) throw new Error("There is no picture.");
    const frame = makeFrame({
      resizeScale: 1,
      scaleFactor: display.scale,
      displayBounds: display.at,
    });
    const native = (box: Box | null | undefined): Box => {
      const found = dipBoundsToImagePx(box, frame);
      if (!found) throw new Error("It has no place.");
      return found;
    };
    const green = (x: number, y: number) => picture.data[(y * picture.width + x) * 4 + 1] ?? 0;

    // a button's fill begins with its box's first pixel and ends with its last
    const scenes = await Promise.all(
      desktop.state.scene.apps.map(({ pid }) => reader.readFrontmostScene({ pid })),
    );
    const button = native(
      scenes.flatMap(({ targets }) => targets).find(({ label }) => label === control)?.bounds,
    );
    const [right, bottom] = [button.x + button.w, button.y + button.h];
    const [across, down] = [
      button.x + Math.round(button.w / 2),
      button.y + Math.round(button.h / 2),
    ];
    const steps = [
      green(button.x, down) - green(button.x - 1, down),
      green(right - 1, down) - green(right, down),
      green(across, button.y) - green(across, button.y - 1),
      green(across, bottom - 1) - green(across, bottom),
    ];
    expect(steps).not.toContain(0);

    /** Left, top, right and bottom of what is darker than the paper. */
    function inkIn({ x, y, w, h }: Box): number[] {
      const [xs, ys]: [number[], number[]] = [[], []];
      const paper = green(Math.floor(x), Math.floor(y) - 3);
      for (let row = Math.floor(y) - 2; row < y + h + 2; row++)
        for (let column = Math.floor(x) - 1; column < x + w + 1; column++) {
          if (paper - green(column, row) < 40) continue;
          xs.push(column);
          ys.push(row);
        }
      return [Math.min(...xs), Math.min(...ys), Math.max(...xs) + 1, Math.max(...ys) + 1];
    }
    const page = await readPage(png, display.scale);
    const framePixel = picture.width / 1568;
    for (const text of words) {
      const { at } = desktop.words().find((word) => word.text === text) ?? {};
      const place = native(at && { ...at, w: at.width, h: at.height });
      const read = (page.words ?? []).filter(
        (box) => box.h < place.h * 2 && intersectBoxes(box, place),
      );
      const { x, y, w, h } = read.toSorted((a, b) => b.w - a.w)[0] ?? { x: 0, y: 0, w: 0, h: 0 };
      // a box begins at the last pixel of paper; what is left is the rounding of the smaller picture
      const sides = [x + framePixel, y + framePixel, x + w, y + h];
      const off = inkIn(place).map((side, i) => Math.abs(side - (sides[i] ?? 0)) / framePixel);
      expect(Math.round(Math.max(...off)), text).toBeLessThanOrEqual(1);
    }
  },
);
