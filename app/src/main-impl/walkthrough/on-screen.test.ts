/*
 * Checks when the Settings window counts as covering the app in use, and which question counts as
 * the one that the scene on the screen answers. The first test uses a stubbed core; the second
 * drives real questions and an event in place of the overlay's.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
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
  const questions = createQuestions(createTestClock());
  const question = questionOnScreen({ onSceneShown: scene.on }, questions);
  questions.begin(questions.open({ by: "keys", words: "How do I copy Budget.xlsx?" }));
  scene.emit({ beats: [] });
  questions.open({ by: "typing", words: "Where is Letter.txt?" }); // waits
  // The question about Letter.txt was opened but not begun, so this added scene still belongs to
  // the one about Budget.xlsx.
  scene.emit({ beats: [], append: true });
  questions.begin(questions.open({ by: "keys", words: "What is this?" }), { keepOverlay: true });
  // Beginning a question does not change the words. They are replaced when the next scene is
  // shown.
  expect(question()).toBe("How do I copy Budget.xlsx?");
  scene.emit({ beats: [] });
  expect(question()).toBe("What is this?");
});
