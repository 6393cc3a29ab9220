import { afterEach, beforeAll, expect, test } from "vitest";
import { page as browser } from "vitest/browser";
import { page, sceneRoot } from "../page-state.ts";
import { clearScene } from "../scene/index.ts";
import { mountScene } from "../scene/layer.ts";
import { paintText } from "./index.ts";

beforeAll(async () => {
  await browser.viewport(1200, 800);
  document.body.innerHTML = '<div id="overlay-root"></div>';
});
afterEach(() => {
  clearScene();
  page.showLane = "";
});

/** Counts the strokes that the pen makes for a note. */
function strokesOf(text: string): number {
  const layer = mountScene(sceneRoot(), page.activeSceneId, { w: 1200, h: 800 });
  const written = paintText(layer, { kind: "text", x: 100, y: 300, text });
  return written?.kind === "hand" ? written.layout.strokes.length : NaN;
}

test("a note that is too long does not stop in the middle of a word", () => {
  page.showLane = "teach";
  const upToWord = "Photosynthesis turns light, water and carbon dioxide into sugar and oxygen";
  const text = `${upToWord} inside the leaf`;
  const whole = strokesOf(text);
  const isWhole = whole === strokesOf(upToWord) + strokesOf("inside the leaf");
  const isCutAtWord = whole === strokesOf(`${upToWord}…`);
  expect(isWhole || isCutAtWord).toBe(true);
});
