import { expect, test } from "vitest";
import { images } from "#dev/shell/electron-api/images.ts";
import { createStageCamera } from "./window-shot.ts";

const SCREEN = { x: -900, y: 100, width: 900, height: 600 };
const WINDOW = { x: -600, y: 300, width: 600, height: 200 };
const unit = { x: 0, y: 0, width: 1, height: 1 };

const picture = images.createFromBitmap(Buffer.alloc(16), { width: 2, height: 2 });

test.each([
  { name: "the call window alone", title: "Planning | Microsoft Teams", scope: "window" },
  { name: "nothing without a call window", title: "Steams", scope: undefined },
  { name: "no document about teams", title: "Sales teams.xlsx – Excel", scope: undefined },
  {
    name: "the whole screen if the user chose that",
    title: "",
    mayUseScreen: true,
    scope: "screen",
  },
  { name: "nothing without the permission", title: "Teams", isGranted: false, scope: undefined },
])("takes a picture of $name", async ({ title, scope, mayUseScreen = false, isGranted = true }) => {
  const listed: string[] = [];
  const source = { id: "", name: title, display_id: "7", thumbnail: picture };
  const camera = createStageCamera({
    desktopCapturer: { getSources: async ({ types }) => (listed.push(...types), [source]) },
    screen: { getAllDisplays: () => [{ id: 7, bounds: SCREEN }] },
    captureGranted: () => isGranted,
    mayUseScreen: () => mayUseScreen,
    callWindowBounds: async (of) => (of === title ? { x: -600, y: 300, w: 600, h: 200 } : null),
  });
  const shot = await camera.captureTeamsWindow();
  const placement =
    scope === "window" ? { window: WINDOW, screen: SCREEN } : { window: unit, screen: unit };
  expect(shot && { ...shot, image: "" }).toEqual(scope ? { image: "", scope, placement } : null);
  if (!isGranted)
    expect([await camera.windowTitles(), await camera.frame(), listed]).toEqual([[], null, []]);
});
