/*
 * Takes typed questions from boxOpened through asked to questions.begin, and checks the app,
 * display and marks that they end up with. The questions come from the real createQuestions, while
 * the screen is faked: tests assign `inFront` to switch apps and look at `lastRead` to see whose
 * read places the marks. Both variables are shared by the tests and reset before each one.
 */
import { beforeEach, expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import type { Core } from "../core/contract.ts";
import { createTypedRecords, listControls } from "./typed-record.ts";

const LAPTOP = { id: 1, bounds: { x: 0, y: 0, width: 900, height: 600 }, scaleFactor: 1 };
const LARGE = { id: 2, bounds: { x: 900, y: 0, width: 900, height: 600 }, scaleFactor: 1 };

/** An app on the large display. The pointer is on the laptop's, at the notch. */
const sceneOf = (app: string) => ({
  available: true,
  granted: true,
  app,
  appName: app,
  windowBounds: { x: 1000, y: 50, w: 600, h: 400 },
  targets: [
    { token: "t1", label: "Total", role: "AXButton", bounds: { x: 1020, y: 70, w: 80, h: 20 } },
  ],
  menus: [],
  windows: [],
});

let inFront: { pid: number | null; app: string | null };
let lastRead: unknown;
const pictured: (number | undefined)[] = [];
function setUp() {
  const clock = createTestClock();
  const questions = createQuestions(clock);
  const apps = new Map([
    [7, "table"],
    [8, "mail"],
  ]);
  const core = {
    clock,
    questions,
    shell: {
      screen: {
        getCursorScreenPoint: () => ({ x: 450, y: 5 }),
        getDisplayNearestPoint: ({ x }: { x: number }) => (x < 900 ? LAPTOP : LARGE),
      },
    },
    screen: {
      appInUse: () => inFront.pid,
      frontApps: { last: () => ({ id: inFront.app, pid: inFront.pid }) },
      setLastRead: (read: unknown) => (lastRead = read),
      axReader: { readSelection: async () => ({ available: true, text: "14" }) },
      sceneReads: {
        // Answers by the process id asked for, not by `inFront`, so a read of the wrong app shows
        // by its name.
        read: async ({ options: { pid } }: { options: { pid: number } }) =>
          sceneOf(apps.get(pid) ?? ""),
      },
    },
  } as unknown as Core;
  const records = createTypedRecords(core, async ({ work }) => {
    // Noted when the capture runs, by which time takePicture has looked up the display of the
    // app's window.
    pictured.push(work?.display.id);
    return null;
  });
  return { ...records, questions };
}

beforeEach(() => {
  inFront = { pid: 7, app: "table" };
  lastRead = "of the question before";
  pictured.length = 0;
});

test("a question is about the app that the box was opened over, and about that app's display", async () => {
  const { boxOpened, asked, questions } = setUp();
  boxOpened();
  inFront = { pid: 8, app: "mail" }; // before the question is sent
  const question = asked("What is the total?");
  await question.picture;
  expect(pictured).toEqual([LARGE.id]);
  // The button's x of 1020 less the large display's 900 gives 120; y stays 70, as that display
  // starts at 0.
  expect((await listControls(question))(1)).toMatch(/table\n.*"Total" bounds=120,70/);
  expect(await question.work?.selection).toMatchObject({ text: "14" });

  // The other app is now where its marks would be.
  questions.begin(question);
  // The callback from begin waits on the same promise and was added first, so `lastRead` is
  // settled after this.
  await question.work?.scene;
  expect(lastRead).toBeNull();
});

test("the marks of a queued question are placed by its own read, once it begins", async () => {
  const { boxOpened, asked, questions } = setUp();
  boxOpened();
  const queued = asked("And who paid?");
  await queued.work?.scene;
  // The read is done, but nothing is stored before begin.
  expect(lastRead).toBe("of the question before");
  questions.begin(queued);
  await queued.work?.scene;
  expect(lastRead).toMatchObject({ app: "table" });

  const late = asked("And when?");
  questions.begin(late);
  // Begins before the late question's scene resolves, so that question's work is no longer the
  // current one and its read is dropped.
  questions.begin(questions.open({ by: "keys" }));
  lastRead = "of the spoken one";
  await late.work?.scene;
  expect(lastRead).toBe("of the spoken one");
});

test.each([
  { known: "before the question is sent", pid: 7 },
  { known: "after the question was sent", pid: null },
])("the read is kept if the app becomes known $known", async ({ pid }) => {
  inFront = { pid: null, app: null };
  const { boxOpened, asked, questions } = setUp();
  boxOpened();
  inFront = { pid, app: null };
  const question = asked("What is the total?");
  inFront = { pid: 7, app: "table" };
  questions.begin(question);
  // In the second row the id stays null although 7 is known by now, and a null id counts as the
  // app still being there.
  expect(question.work?.pid).toBe(pid);
  const scene = await question.work?.scene;
  expect(lastRead).toBe(scene);
});
