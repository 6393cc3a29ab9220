import { afterEach, beforeAll, expect, test } from "vitest";
import { page as browser } from "vitest/browser";
import "../../look/tokens.css";
import "../../look/say.css";
import "../../lib/moxel/character/moxel.css";
import "../overlay.css";
import type { OverlayShow, SceneBeat } from "#bridge/types/overlay.ts";
import { type OverlayBridge, openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { pageMapOf } from "#dev/test-kit/page/page-map.ts";
import { elapse, useFakePageTime } from "#dev/test-kit/page/page-time.ts";
import { apartOf } from "#page/lib/moxel/ink/ink-fit/index.ts";
import { type Box, boxesIntersect, rectToBox } from "#page/lib/common/geometry.ts";
import { startInsets } from "../coordinates.ts";
import { startScenes } from "../intake/index.ts";
import { startPen } from "../pen/index.ts";
import { startResident } from "../resident/index.ts";
import { startLifeTeaching } from "./index.ts";

const BAR = 25;
let main: OverlayBridge;
useFakePageTime();
beforeAll(async () => {
  await browser.viewport(1200, 800);
  document.body.innerHTML = '<div id="overlay-root"></div>';
  main = openOverlayBridge();
  for (const start of [startInsets, startScenes, startResident, startLifeTeaching, startPen])
    start();
  main.push("overlay:insets", { top: BAR, bottom: 0 });
  main.push("overlay:resident", { here: true });
  main.push("overlay:rest", { asleep: true }); // the idle day has timers of its own
  main.push("overlay:resident-life", { on: true });
});
afterEach(() => main.push("overlay:clear", undefined));

/** A window fills the screen below the menu bar, with its title and its tools at the top. */
const toolbar = [40, 66].flatMap((y) =>
  Array.from({ length: 20 }, (_, i): Box => ({ x: 12 + 60 * i, y, w: 44, h: 14 })),
);
const file: Box = { x: 60, y: 3, w: 36, h: 20 };
const onFile = { grounded: true, role: "AXMenuBarItem", key: "file", bounds: file } as const;

function show(beats: SceneBeat[], more: Partial<OverlayShow>): void {
  const occupancy = pageMapOf({ words: toolbar, edges: [] });
  main.push("overlay:show", {
    beats,
    viewBox: { w: 1200, h: 800 },
    lane: "point",
    occupancy,
    ...more,
  });
}
const boxesOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map((it) => rectToBox(it.getBoundingClientRect()));

test("an answer that is not spoken shows where a menu is, also above a crowded window", async () => {
  const point: SceneBeat = { kind: "point", x: 78, y: 13, label: "File", ...onFile };
  show([point], { spoken: false, cursorPos: { x: 900, y: 600 } });
  await elapse(2500);
  const shown = boxesOf(".moxel-mark, .moxel-point-label, .moxel-point-cursor .moxel-head");
  expect(Math.min(...shown.map((box) => apartOf(box, file)))).toBeLessThan(80);
});

test("Moxel does not stand on the arrow to an icon of the menu bar", async () => {
  const wifi: SceneBeat = { kind: "point", x: 1110, y: 12, label: "Wi-Fi" };
  show([wifi], {
    spoken: true,
    cursorPos: { x: 600, y: 500 },
    occupancy: pageMapOf({ words: [], edges: [], lumaAt: () => 200 }),
  });
  await elapse(2500);
  const [arrow] = boxesOf(".moxel-mark");
  const [head] = boxesOf(".moxel-point-cursor .moxel-head");
  expect(arrow && head && boxesIntersect(arrow, head)).toBe(false);
});

test("a line that is read does not lie on the arrow to its menu", async () => {
  const line: SceneBeat = { kind: "narrate", text: "Open the File menu and choose Export." };
  const occupancy = pageMapOf({ words: [], edges: [], lumaAt: () => 210 });
  show([line, { kind: "target", token: "n1", label: "File", ...onFile }], {
    spoken: false,
    occupancy,
  });
  await elapse(4000);
  const [arrow] = boxesOf(".moxel-mark");
  const [caption] = boxesOf(".moxel-overlay-narrate");
  expect(arrow && caption && boxesIntersect(arrow, caption)).toBe(false);
});
