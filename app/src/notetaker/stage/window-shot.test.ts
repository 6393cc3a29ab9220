/*
 * Checks which window or screen createStageCamera takes a picture of, and that it takes none when
 * it should not. The capturer, the displays and the window bounds are passed in, so each case sets
 * only the titles and permissions. The second table tells two Teams windows apart by their pixels.
 */
import { expect, test } from "vitest";
import { images } from "#dev/shell/electron-api/images.ts";
import { createStageCamera } from "./window-shot.ts";

/**
 * A display to the left of the main one has negative coordinates, and the placement must carry
 * them unchanged.
 */
const SCREEN = { x: -900, y: 100, width: 900, height: 600 };
const WINDOW = { x: -600, y: 300, width: 600, height: 200 };
/**
 * For a picture of the whole screen, window and screen are the same unit box, so a position in the
 * one is the same position in the other.
 */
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
  // The display id is text here and a number in getAllDisplays, so the match depends on converting
  // it.
  const source = { id: "", name: title, display_id: "7", thumbnail: picture };
  const camera = createStageCamera({
    desktopCapturer: { getSources: async ({ types }) => (listed.push(...types), [source]) },
    screen: { getAllDisplays: () => [{ id: 7, bounds: SCREEN }] },
    captureGranted: () => isGranted,
    mayUseScreen: () => mayUseScreen,
    // Bounds are given for whatever title the case uses, so "Steams" and the spreadsheet can be
    // turned down only by the title check.
    callWindowBounds: async (of) => (of === title ? { x: -600, y: 300, w: 600, h: 200 } : null),
  });
  const shot = await camera.captureTeamsWindow();
  const placement =
    scope === "window" ? { window: WINDOW, screen: SCREEN } : { window: unit, screen: unit };
  expect(shot && { ...shot, image: "" }).toEqual(scope ? { image: "", scope, placement } : null);
  // The empty list shows that the capturer was not even asked, as asking could bring up the
  // system's permission prompt.
  if (!isGranted)
    expect([await camera.windowTitles(), await camera.frame(), listed]).toEqual([[], null, []]);
});

const CHAT = "Chat | Ana Lima | Microsoft Teams";
const CALL = "Release planning | Microsoft Teams";

test.each([
  { windows: [CHAT, CALL], pictured: CALL, when: "in front of the call" },
  { windows: [CHAT, "Zoom Meeting"], pictured: null, when: "beside a call in another app" },
])("takes no picture of a Teams chat $when", async ({ windows, pictured }) => {
  // The fill differs, 0 for the first window and 60 for the second, so the JPEG tells which one
  // was pictured.
  const sources = windows.map((name, at) => {
    const thumbnail = images.createFromBitmap(Buffer.alloc(16, 60 * at), { width: 2, height: 2 });
    return { id: "", name, display_id: "7", thumbnail };
  });
  const camera = createStageCamera({
    desktopCapturer: { getSources: async () => sources },
    screen: { getAllDisplays: () => [] },
    captureGranted: () => true,
    mayUseScreen: () => false,
    // The accessibility read finds the call's tiles in this window.
    callWindowBounds: async (title) => (title === CALL ? { x: 0, y: 0, w: 900, h: 600 } : null),
  });
  const { image = null } = { ...(await camera.captureTeamsWindow()) };
  // Encodes at the same quality of 65 as the camera, or no source would match.
  const isOf = sources.find(({ thumbnail }) =>
    image?.endsWith(thumbnail.toJPEG(65).toString("base64")),
  );
  expect(isOf?.name ?? null).toBe(pictured);
});
