import { expect, test } from "vitest";
import type { SceneToShow } from "#main/overlay/scene-delivery/index.ts";
import { createEvent } from "../core/events.ts";
import { coveringWindow, questionOnScreen } from "./on-screen.ts";

test.each([
  { what: "open", settingsOnly: true, covers: { x: 10, y: 20, w: 900, h: 600 } },
  { what: "closing to show an answer's drawing", settingsOnly: false, covers: null },
])("Settings that is $what covers the app beneath: $covers", ({ settingsOnly, covers }) => {
  const getBounds = () => ({ x: 10, y: 20, width: 900, height: 600 });
  const win = { isAlwaysOnTop: () => false, getBounds };
  const core = {
    shell: { BrowserWindow: { getFocusedWindow: () => win } },
    screen: { appInUse: () => 512 },
    state: { win, settingsOnly, firstRunPending: false },
  } as unknown as Parameters<typeof coveringWindow>[0]; // only the parts that it uses
  expect(coveringWindow(core)).toEqual(covers);
});

test("keeps a spoken question while the steps of its answer are shown", () => {
  const scene = createEvent<[SceneToShow]>("sceneShown");
  let answering: string | null = null;
  let typed = "How do I print?";
  const question = questionOnScreen(
    { onSceneShown: scene.on },
    { talk: { answeringWords: () => answering }, answer: { askedWords: () => typed } },
  );
  answering = "How do I copy Budget.xlsx?";
  scene.emit({ beats: [] });
  answering = null; // its steps are shown after the answer has ended
  scene.emit({ beats: [], append: true });
  expect(question()).toBe("How do I copy Budget.xlsx?");
  typed = "Where is Letter.txt?";
  scene.emit({ beats: [] });
  expect(question()).toBe("Where is Letter.txt?");
});
