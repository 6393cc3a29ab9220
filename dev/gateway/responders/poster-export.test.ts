import { expect, test } from "vitest";
import { readApp } from "#dev/desktop/accessibility.ts";
import { clickOn } from "#dev/test-kit/at-desktop.ts";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { scenes } from "#dev/desktop/scenes.ts";
import { sceneDocument } from "#dev/stand-ins/native-helpers/ax-tree.ts";
import { buildLedger } from "#main/moxel/grounding/scene-ledger/build-ledger.ts";
import { formatLedger } from "#main/moxel/grounding/scene-ledger/index.ts";
import { normalizeScene } from "#main/screen/ax/reader/index.ts";
import { teach } from "./lessons.ts";
import { readScreen } from "./screen.ts";

const POSTERS = 5_000_840;
const display = { bounds: { x: 0, y: 0, width: 1440, height: 900 }, scaleFactor: 2 };

test("the way from a poster to a saved file is shown from wherever the user stands", () => {
  const desk = createDesktop(scenes.fair);
  for (const button of ["Export", "Picture", "Large", "Save as file"]) {
    const app = readApp(desk, POSTERS) ?? expect.fail("no poster");
    const read = normalizeScene(sceneDocument(app, { menus: true, allRoles: false, woken: false }));
    const scene = formatLedger(buildLedger(read, { display, resizeScale: 2, cursor: null }));
    const lesson = teach("Show me how to export the poster.", readScreen(scene, ""));
    expect(lesson?.steps[0]?.about?.name).toBe(button);
    clickOn(desk, button);
  }
  expect(desk.find("Saved in Pictures")).toBeDefined();
});
