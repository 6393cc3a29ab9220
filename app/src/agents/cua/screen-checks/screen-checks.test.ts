/*
 * Checks three things a run relies on: which app is in front, whether that app is taking a
 * password, and which windows matter around a screenshot. The first two use faked readers whose
 * calls are counted, because a costly or needless read is a failure too. The window functions are
 * pure and get plain lists.
 */
import { expect, test, vi } from "vitest";
import type { AxFront, AxFrontmostRead } from "#main/screen/ax/reader/types.ts";
import type { ListedWindow } from "../input-helper/index.ts";
import { frontOf } from "./front-read.ts";
import { secureFrontNeedsYou } from "./secure-input.ts";
import { noticeSide, noticeThrough, pointerWindows, windowsAgree } from "./shot-windows.ts";

/**
 * The spaces around the id show that `bundle` comes back trimmed.
 */
const front = {
  available: true,
  granted: true,
  app: " com.apple.Notes ",
  appName: "Notes",
  pid: 7,
};

// `light` overrides the light read, and null makes it throw; `full` is the number of full reads
// expected. A refused permission still names process 7, so it ends in null without the slower
// read.
test.each<{ name: string; light: Partial<AxFront> | null; found: object | null; full: number }>([
  {
    name: "the light read",
    light: {},
    found: { pid: 7, self: false, bundle: "com.apple.Notes", name: "Notes" },
    full: 0,
  },
  { name: "a refused permission", light: { granted: false }, found: null, full: 0 },
  {
    name: "the full read",
    light: { pid: null },
    found: { pid: 9, self: true, bundle: "com.ottervale.app" },
    full: 1,
  },
  {
    name: "the full read after a failure",
    light: null,
    found: { pid: 9, self: true, bundle: "com.ottervale.app" },
    full: 1,
  },
])("the app in front is told by $name", async ({ light, found, full }) => {
  // Gives no `appName`, so the result has no `name`.
  const readFrontmost = vi.fn(async (): Promise<AxFrontmostRead> => {
    const rest = { url: "", wokenForChromium: false, scale: 1, windowBounds: null, targets: [] };
    return { available: true, granted: true, app: "com.ottervale.app", pid: 9, ...rest };
  });
  const readFront = async () => {
    if (!light) throw new Error("no reader");
    return { ...front, ...light };
  };
  // An error while comparing must read as "not this app", so process 7 gives `self: false`.
  const isSelfApp = ({ pid }: { pid: number }) => {
    if (pid === 7) throw new Error("unknown app");
    return true;
  };
  expect(await frontOf({ readFront, readFrontmost }, isSelfApp)).toEqual(found);
  expect(readFrontmost).toHaveBeenCalledTimes(full);
});

// The holder is asked for only once secure entry is known to be on. Holder 8 is another app and
// leaves app 7 free, but an unknown holder keeps it for the user.
test.each([
  { secure: false, holder: 7, needsYou: false, reads: 0 },
  { secure: null, holder: 7, needsYou: false, reads: 0 },
  { secure: true, holder: 7, needsYou: true, reads: 1 },
  { secure: true, holder: 8, needsYou: false, reads: 1 },
  { secure: true, holder: null, needsYou: true, reads: 1 },
])(
  "secure entry $secure, held by $holder, keeps app 7 for the user: $needsYou",
  async ({ secure, holder, needsYou, reads }) => {
    const secureInputHolder = vi.fn(async () => ({ ok: true, pid: holder }) as const);
    const helper = {
      secureInput: async () =>
        secure === null
          ? ({ ok: false, reason: "unsupported" } as const)
          : ({ ok: true, secure } as const),
    };
    expect(await secureFrontNeedsYou({ helper, input: { secureInputHolder } }, 7)).toBe(needsYou);
    expect(secureInputHolder).toHaveBeenCalledTimes(reads);
  },
);

const display = { x: 0, y: 0, w: 1440, h: 900 };
const listed = (id: number, owner: string, more: Partial<ListedWindow> = {}): ListedWindow => ({
  id,
  pid: id,
  layer: 0,
  owner,
  bounds: { x: 100, y: 100, w: 400, h: 300 },
  ...more,
});
const target = listed(7, "Notes");
/**
 * Clear of the default bounds, which end at (500, 400).
 */
const corner = { x: 1000, y: 700, w: 300, h: 150 };

// Only windows that touch the target or the menu bar are compared, by place, size and order. Music
// in the corner is ignored, but at y 10 it reaches into the 25-point bar and counts.
test.each([
  { name: "unchanged windows", after: [listed(3, "Mail"), target], agree: true },
  {
    name: "a new window elsewhere",
    after: [listed(4, "Music", { bounds: corner }), listed(3, "Mail"), target],
    agree: true,
  },
  { name: "a new window over the target", after: [listed(4, "Music"), listed(3, "Mail"), target] },
  { name: "another order", after: [target, listed(3, "Mail")] },
  {
    name: "a target that moved by a point",
    after: [listed(3, "Mail"), { ...target, bounds: { ...target.bounds, x: 101 } }],
  },
  {
    name: "a window that came up to the menu bar",
    after: [listed(4, "Music", { bounds: { ...corner, y: 10 } }), listed(3, "Mail"), target],
  },
])("a picture taken over $name is used: $agree", ({ after, agree = false }) => {
  const area = { targetPid: 7, menuBarHeight: 25, display };
  expect(windowsAgree([listed(3, "Mail"), target], after, area)).toBe(agree);
});

// Window 2 is wider than the limit of 256, window 3 is on another layer and window 4 has another
// owner.
test("only the pointer's own small window is looked through", () => {
  const at = (w: number) => ({ layer: 2_147_483_630, bounds: { x: 5, y: 5, w, h: 40 } });
  expect(
    pointerWindows([
      listed(1, "Window Server", at(28)),
      listed(2, "Window Server", at(300)),
      listed(3, "Window Server", { ...at(28), layer: 24 }),
      listed(4, "Cursor Pro", at(28)),
    ]),
  ).toEqual([1]);
});

test.each([
  "Notification Center",
  "Mitteilungszentrale",
  "Centre de notifications",
  "通知センター",
  "सूचना केंद्र",
])("the window of %s hides only the column of its banners", (owner) => {
  const notices = listed(5, owner, { layer: 23, bounds: display });
  // Only the first language decides, so the Arabic in second place changes nothing.
  const side = noticeSide(["en-GB", "ar"]);
  const [through] = noticeThrough([target, notices], display, side);
  // The column is 372 + 16 = 388 wide, less than half the display, and starts at 1440 - 388 =
  // 1052.
  expect(through).toMatchObject({ id: 5, cover: [{ x: 1052, y: 0, w: 388, h: 900 }] });
  expect(noticeThrough([{ ...notices, bounds: corner }], display, side)).toEqual([]);
  // For a right-to-left script the side is unknown, so nothing is looked through.
  expect(noticeThrough([notices], display, noticeSide(["ar-EG"]))).toEqual([]);
  expect(noticeSide([])).toBeNull();
});
