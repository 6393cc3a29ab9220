/*
 * Drives readScreenInventory and keepTypedOver against a fake screen and checks which read ends up
 * as the last one, since that read places the marks. The tests swap `read` or `lastAppPid` on the
 * object from desk to move the user to another app. Resolving `begun` stands for the start of a
 * queued answer.
 */
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { deferred } from "#main/shared/async.ts";
import type { Core } from "../core/contract.ts";
import { readScreenInventory } from "./screen-inventory.ts";
import { keepTypedOver } from "./typed-over.ts";

type Read = ReturnType<Core["screen"]["lastRead"]>;

const LEFT = { bounds: { x: 0, y: 0, width: 900, height: 600 }, scaleFactor: 1 };
const RIGHT = { bounds: { x: 900, y: 0, width: 900, height: 600 }, scaleFactor: 1 };
const TOTAL = {
  token: "t1",
  label: "Total",
  role: "AXButton",
  bounds: { x: 20, y: 20, w: 80, h: 20 },
};
const scene = (app: string) => ({
  available: true,
  granted: true,
  app,
  appName: app,
  targets: [TOTAL],
  menus: [],
  windows: [],
});

function desk(inFront: ReturnType<typeof scene>) {
  let last = scene("previous") as unknown as Read;
  const screen = {
    lastRead: () => last,
    setLastRead: (read: Read) => void (last = read),
    appInUse: () => null,
    lastAppPid: () => 7,
    sceneReads: { read: async () => inFront, peek: () => null },
  };
  const pointer = { x: 0, y: 0 };
  const shell = {
    screen: {
      // A copy, so that a later change to `pointer` doesn't move the cursor that keepTypedOver has
      // taken.
      getCursorScreenPoint: () => ({ ...pointer }),
      getDisplayNearestPoint: ({ x }: typeof pointer) => (x < 900 ? LEFT : RIGHT),
    },
  };
  return { screen, pointer, core: { screen, shell, clock: createTestClock() } as unknown as Core };
}

test("marks are placed by a question's own read, and by a queued one's once its answer begins", async () => {
  const mail = scene("mail");
  const { screen, core } = desk(mail);
  await readScreenInventory(core, "Who wrote this?");
  expect(screen.lastRead()).toBe(mail);

  const begun = deferred<void>();
  const table = scene("table");
  screen.sceneReads.read = async () => table;
  await readScreenInventory(core, "And who paid?", begun.promise);
  expect(screen.lastRead()).toBe(mail);
  begun.resolve();
  // readScreenInventory hooked onto this promise first, so its callback has run by the time the
  // test goes on.
  await begun.promise;
  expect(screen.lastRead()).toBe(table);
});

test("a queued question's read doesn't replace that of a spoken turn", async () => {
  const { screen, core } = desk(scene("table"));
  const begun = deferred<void>();
  await readScreenInventory(core, "And who paid?", begun.promise);
  const spoken = scene("spoken") as unknown as Read;
  // The last read is now another one than when the question's read began, so the callback leaves
  // it alone.
  screen.setLastRead(spoken);
  begun.resolve();
  await begun.promise;
  expect(screen.lastRead()).toBe(spoken);
});

test("a queued question is about the app that it was typed over, and marks nothing in the next one", async () => {
  const { screen, pointer, core } = desk(scene("table"));
  const picture = { image: "table", resizeScale: 1, displayId: 1 };
  const typedOver = keepTypedOver(core, async () => picture, "com.test.table");
  screen.sceneReads.read = async () => scene("mail");
  // Process id 7 is still in front, so a new look is preferred.
  expect(typedOver()).toBeNull();
  screen.lastAppPid = () => 8;
  pointer.x = 1200; // the next app is on another display
  const over = typedOver();
  expect(await over?.picture).toBe(picture);
  const begun = deferred<void>();
  const list = await over?.inventory?.("What is the total?", begun.promise);
  // The cursor kept at x 0 picks LEFT, though the pointer is at 1200 by now, and the scene is the
  // one read before `read` was swapped.
  expect(list?.(1)).toMatch(/table\n.*"Total" bounds=20,20/);
  begun.resolve();
  await begun.promise;
  // Null although the read succeeded: its controls belong to an app that the user has left.
  expect(screen.lastRead()).toBeNull();
});
