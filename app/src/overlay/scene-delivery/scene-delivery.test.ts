/*
 * Drives scene delivery with a faked screen and overlay and checks which on-screen elements travel
 * with a scene. The events that the delivery sends are kept, and the helper returns the target
 * tokens of the latest one. The five calls in the test form one sequence, since whether the
 * elements are due depends on the calls before.
 */
import { expect, test } from "vitest";
import type { OverlayShow, SceneBeat } from "#bridge/types/overlay.ts";
import { createSceneDelivery, type SceneToShow } from "./index.ts";

const bounds = { x: 0, y: 0, width: 1280, height: 800 };
const display = { id: 1, label: "", bounds, workArea: bounds, size: bounds, scaleFactor: 2 };

function setup() {
  const shows: OverlayShow[] = [];
  const win = {} as never;
  const entry = { win, display };
  const target = { token: "n1", label: "Send", bounds: { x: 10, y: 20, w: 40, h: 20 } };
  const read = { targets: [target] };
  const delivery = createSceneDelivery({
    screen: {
      getCursorScreenPoint: () => ({ x: 0, y: 0 }),
      getDisplayNearestPoint: () => display,
    },
    nativeImage: {} as never,
    overlays: {
      overlayForDisplay: () => entry,
      ensureMoxelOverlay: () => win,
      moxelOverlayEntryForWindow: () => entry,
      forEachMoxelOverlay: () => {},
      // push returns the new length, so this records the event and reports success in one
      // expression.
      sendOverlayEvent: (_win: unknown, _channel: string, show: unknown) =>
        shows.push(show as OverlayShow) > 0,
      tellOverlay: () => true,
      startMoxelCursorTicker: () => {},
    } as never,
    tools: () => null,
    lastRead: () => read,
    shown: () => {},
  });
  const show = (scene: SceneToShow, options = {}) => {
    delivery.showOverlayScene(scene, options);
    return Object.keys(shows.at(-1)?.axTargets ?? {});
  };
  return { show };
}

test("a scene gets the app's elements once, with its first ink, and not on the teaching board", () => {
  const { show } = setup();
  const said: SceneBeat = { kind: "narrate", text: "Look." };
  const note: SceneBeat = { kind: "text", x: 1, y: 2, text: "here" };
  // Narration draws nothing, so the elements stay due and go with the first appended text beat,
  // but not with the second.
  expect(show({ beats: [said] })).toEqual([]);
  expect(show({ beats: [note], append: true })).toEqual(["n1"]);
  expect(show({ beats: [note], append: true })).toEqual([]);
  // Without `append` a new scene begins, so the elements are sent again.
  expect(show({ beats: [note] })).toEqual(["n1"]);
  expect(show({ beats: [note] }, { occupancy: { board: "paper" } })).toEqual([]);
});
