/**
 * NAME     skip-drawing: a GPU that draws nothing
 * PURPOSE  A software renderer takes seconds to compile and draw what most tests of the 3D scenes never look at.
 * SCOPE    Exports skipDrawing, for tests that run in Chromium and read no pixels.
 */
import { vi } from "vitest";

/** Lasts until the test ends, or until the first test begins if it is called before. */
export function skipDrawing(): void {
  const gpu = WebGL2RenderingContext.prototype;
  vi.spyOn(gpu, "drawArrays").mockReturnValue();
  vi.spyOn(gpu, "drawElements").mockReturnValue();
  vi.spyOn(gpu, "drawArraysInstanced").mockReturnValue();
  vi.spyOn(gpu, "drawElementsInstanced").mockReturnValue();
}
