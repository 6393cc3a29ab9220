import { expect, test, vi } from "vitest";
import { acceptSoftwareGpu } from "#dev/test-kit/page/software-gpu.ts";
import { loadMoxel3d } from "../moxel3d/load.ts";
import { createStills } from "./index.ts";

const gpu = { webgl: true, gpu: "Test GPU" };

function picture(width = 64): HTMLImageElement {
  return document.body.appendChild(Object.assign(new Image(), { width }));
}
const shown = (image: HTMLImageElement) => image.getAttribute("src")?.slice(0, 25);
const FLAT = "look/moxel/coral.svg";

test("draws each skin once, in the size of its picture", async () => {
  acceptSoftwareGpu({ plainRoom: true });
  const load = vi.fn(loadMoxel3d);
  const stills = createStills({ load });
  const [first, second, other] = [picture(), picture(), picture()];
  stills.paint(first, "yellow", "3d");
  stills.paint(first, "coral", "3d");
  stills.paint(second, "coral", "3d");
  stills.paint(other, "purple", "3d");
  const late = picture();
  stills.paint(late, "coral", "3d");
  await Promise.resolve(); // the drawing has begun
  stills.paint(late, "coral", "2d");
  await vi.waitFor(() => expect(shown(other)).toMatch(/^data:image\/png/));
  expect(first.src).toBe(second.src);
  expect(first.src).not.toBe(other.src);
  expect(shown(late)).toBe(FLAT);
  await first.decode();
  expect(first.naturalHeight / first.naturalWidth).toBeCloseTo(164 / 162, 1);

  stills.paint(first, "coral", "2d");
  expect(shown(first)).toBe(FLAT);
  stills.paint(first, "coral", "3d");
  expect(first.src).toBe(second.src);
  expect(load).toHaveBeenCalledTimes(1);
});

test("keeps the 2D pictures after a failure, and where 3D cannot be drawn", async () => {
  const load = vi.fn(() => Promise.reject(new Error("no file")));
  const stills = createStills({ load, probe: () => gpu });
  const image = picture();
  stills.paint(image, "coral", "3d");
  await vi.waitFor(() => expect(shown(image)).toBe(FLAT));
  expect([stills.failed(), stills.wants3d("3d")]).toEqual(["no file", false]);
  expect(createStills({ probe: () => ({ webgl: false, gpu: "" }) }).can3d()).toBe(false);
});
