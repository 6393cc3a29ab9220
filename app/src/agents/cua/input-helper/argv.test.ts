import { expect, test } from "vitest";
import { clickArgv, dragArgv, isMenuItem, scrollArgv, skipArgs } from "./argv.ts";
import { BASE_CAPS, createCapsCache, HELPER_CAPS } from "./caps.ts";
import type { ScrollArgs, VerbResult } from "./types.ts";

const caps: ReadonlySet<string> = new Set(HELPER_CAPS);
const older: ReadonlySet<string> = new Set([...BASE_CAPS, "clicks"]);
const words = (argv: readonly string[]) => argv.join(" ");

test("a click sends only what was asked, in a fixed order", () => {
  const expectMenu = { role: "AXMenuItem", title: "New Folder" };
  const click = { x: -2.5, y: 10.4, pid: 588, modifiers: ["Shift", "cmd"], clicks: 2, hid: true };
  expect(words(clickArgv({ ...click, expectMenu, expectWindow: 41, skipPids: [7] }, caps))).toBe(
    "-2 10 --button left --mods shift+cmd --pid 588 --clicks 2 --hid" +
      " --expect-menu AXMenuItem New Folder --expect-window 41 --skip-pid 7",
  );
  const plain = { x: -0.2, y: 1, clicks: 1, expectWindow: 41, skipPids: [7] };
  expect(words(clickArgv(plain, older))).toBe("0 1 --button left");
});

test("a drag names its end first", () => {
  const drag = { from: { x: 1, y: 2 }, to: { x: 30, y: 40 } };
  expect(words(dragArgv(drag, caps))).toBe("30 40 --drag 1 2 --button left");
});

test.each<[ScrollArgs, string]>([
  [{ direction: "up", amount: 0.2 }, "--scroll up --amount 1"],
  [{ direction: "sideways", amount: 2.5 }, "--scroll down --amount 3"],
  [{ direction: "sideways", axis: "h", amount: 101 }, "--scroll right --amount 3 --axis h"],
  [{ amount: -1, x: 5, y: 6, hid: true }, "--scroll down --amount 3 --at 5 6 --hid"],
])("scrolling %j runs %s", (args, expected) => {
  expect(words(scrollArgv(args, caps))).toBe(expected);
});

test("only valid ids are looked through", () => {
  const skips = {
    skipPids: [0, -1, 1.5, 2 ** 31, 2 ** 31 - 1],
    skipWindows: [2 ** 32 - 1, 2 ** 32, Number("three")],
  };
  expect(words(skipArgs(skips, caps))).toBe("--skip-pid 2147483647 --skip-window 4294967295");
});

test("a menu title that would be read as a flag is refused", () => {
  expect(isMenuItem({ role: "AXMenuItem", title: "Delete" })).toBe(true);
  expect(isMenuItem({ role: "AXMenuItem", title: "--hid" })).toBe(false);
  expect(isMenuItem({ role: "AXMenuItem", title: "" })).toBe(false);
});

type Answer = VerbResult<{ raw: string }>;

test.each<{ name: string; answers: Answer[]; expected: string[]; reads: number }>([
  {
    name: "keeps the helper's list, unknown tokens included",
    answers: [{ ok: true, raw: 'log\n{"ok":true,"caps":["click","teleport","NOT ONE",7]}\n' }],
    expected: ["click", "teleport"],
    reads: 1,
  },
  {
    name: "keeps the base list for a build that does not know the flag",
    answers: [{ ok: false, reason: "bad-args" }],
    expected: [...BASE_CAPS],
    reads: 1,
  },
  {
    name: "asks again after a run that never reached the helper",
    answers: [
      { ok: false, reason: "binary-missing" },
      { ok: true, raw: '{"ok":true,"caps":["drag"]}' },
    ],
    expected: ["drag"],
    reads: 2,
  },
])("the capability list: $name", async ({ answers, expected, reads }) => {
  let asked = 0;
  const read = async (): Promise<Answer> => answers[asked++] ?? { ok: false, reason: "exit" };
  const capsOf = createCapsCache(read);
  await Promise.all([capsOf(), capsOf()]);
  expect(await capsOf()).toEqual(expected);
  expect(asked).toBe(reads);
});
