/*
 * Checks the reader at two levels: createAxReader over a faked run of the native program, and the
 * pure normalising functions called directly. The fake returns a document, an exit code or a parse
 * error, and the tests look at what each read makes of it and at the arguments it passed. State
 * matters only in the menu test, where successive reads share one instance, its cache and a clock
 * moved by hand.
 */
import { describe, expect, test, vi } from "vitest";
import type { ReaderOutcome } from "#main/platform/types.ts";
import { createAxReader, normalizeScene, type SceneIo } from "./index.ts";
import { cleanSelectionText, extractFrontmostUrl, SELECTION_MAX_CHARS } from "./normalize.ts";

const granted = { granted: true, app: "org.notes", pid: 41 };

/** A reader whose every run prints `parsed`. */
function reader(parsed: unknown, outcome: Partial<ReaderOutcome> = {}, io: Partial<SceneIo> = {}) {
  // The clock stands still until `later` moves it, so cached menus age only when a test says so.
  let now = 0;
  // Spread into the outcome at each run, so replacing `answer.parsed` changes the next read while
  // the instance keeps its menu cache. Fields in `outcome` override it.
  const answer = { parsed, code: 0 };
  const run = vi.fn(async (_argv: readonly string[], _options?: { timeoutMs?: number }) => ({
    signal: null,
    stderr: "",
    ...answer,
    ...outcome,
  }));
  const seams = { hasReader: () => true, readerPath: () => "/bin/ax-reader", now: () => now, run };
  // `io` comes last, so a case can replace a single seam and keep the others.
  const ax = createAxReader({ ...seams, ...io });
  return { ax, run, answer, later: (ms: number) => (now += ms) };
}

describe("a failed read returns its reason and empty fields", () => {
  test.each([
    {
      said: "no reader on this system",
      io: { hasReader: () => false },
      why: { reason: "not-darwin" },
    },
    { said: "not on disk", io: { readerPath: () => null }, why: { reason: "binary-missing" } },
    {
      said: "cannot start",
      io: { run: () => Promise.reject(new Error("no start")) },
      why: { error: "no start" },
    },
    { said: "prints nonsense", outcome: { parseError: "no JSON" }, why: { error: "no JSON" } },
    { said: "prints nothing", why: { reason: "no-output" } },
  ])("$said", async ({ io, outcome, why }) => {
    const { ax } = reader(undefined, outcome, io);
    const none = { available: false, granted: false, ...why };
    expect(await ax.readFrontmost()).toMatchObject({ ...none, targets: [] });
    expect(await ax.readFrontmostScene()).toMatchObject({
      ...none,
      targets: [],
      windows: [],
      menus: [],
    });
    expect(await ax.readSelection()).toMatchObject({ ...none, text: "", source: "none" });
    expect(await ax.readFront()).toMatchObject(none);
    // status() folds both kinds of failure into `reason`, so the case's one value is expected
    // there, whether it came as a reason or as an error.
    expect(await ax.status()).toEqual({ available: false, reason: Object.values(why)[0] });
    // 7 is a valid pid, so false comes from the failed read and not from the pid check.
    expect(await ax.unwake(7)).toBe(false);
  });
});

test("distinguishes a refusal from an empty window, and missing permission from a failure", async () => {
  // A nonzero code with an error text is a refusal. The 100 characters are cut to 64, and
  // `granted` is taken from the document, not from the empty fields.
  const refused = reader({ granted: true, error: "e".repeat(100) }, { code: 1 });
  expect(await refused.ax.readFrontmost()).toMatchObject({
    available: false,
    granted: true,
    reason: "exit-1",
    error: "e".repeat(64),
  });
  // The same code without an error text still counts as an answer: the window is just empty.
  expect(await reader({ ...granted, targets: [] }, { code: 1 }).ax.readFrontmost()).toMatchObject({
    available: true,
    app: "org.notes",
  });
  const closed = reader({ granted: false, app: "org.notes" }, { code: 2 });
  const named = { available: true, granted: false, app: "org.notes" };
  expect(await closed.ax.readFrontmost()).toMatchObject(named);
  expect(await closed.ax.readSelection()).toMatchObject(named);
  expect(await closed.ax.readFront()).toMatchObject(named);
  // A scene read is stricter than a frontmost one: a code other than 0 or 2 fails it, and an error
  // text is only added to the result.
  const old = reader({ error: "no-pid" }, { code: 1 });
  expect(await old.ax.readFrontmostScene()).toMatchObject({ reason: "exit-1", error: "no-pid" });
});

test("reads ask for what their callers want, within their own limits", async () => {
  const { ax, run } = reader({ ...granted, ok: true });
  await ax.readFrontmostScene({ wakeWait: 5000 });
  // 1.5 is not a whole number, so the wake flag is left out instead of being rounded.
  await ax.readFrontmostScene({ menus: false, wakeWait: 1.5 });
  // allRoles decides first, so `menus: false` adds no flag here.
  await ax.readFrontmostScene({ allRoles: true, menus: false });
  await ax.readSelection({ pid: 12, timeoutMs: 90_000 });
  await ax.readFront({ timeoutMs: 1000 });
  // Pid 0 is turned down before anything runs, which is why seven calls leave six argument lists.
  expect(await ax.unwake(0)).toBe(false);
  expect(await ax.unwake(12)).toBe(true);
  expect(run.mock.calls.map(([argv]) => argv.join(" "))).toEqual([
    "--scene --wake-wait 2000",
    "--scene --no-menus",
    "--all-roles",
    "12 --selection",
    "--front",
    "12 --unwake",
  ]);
  // The 90,000 ms asked for are capped at the selection limit of 2000; a caller can only shorten a
  // limit, as the 1000 below does.
  expect(run.mock.calls[3]?.[1]?.timeoutMs).toBeLessThan(5000);
  expect(run.mock.calls[4]?.[1]?.timeoutMs).toBe(1000);
});

test("reports the browser's page and switch only with a wake wait", async () => {
  const { ax } = reader({ ...granted, pageFound: true });
  expect(await ax.readFrontmostScene({ wakeWait: 1 })).toMatchObject({
    pageFound: true,
    manualWas: null,
  });
  // The document still has pageFound, but without a wait neither field is added to the scene.
  expect(await ax.readFrontmostScene()).not.toHaveProperty("manualWas");
});

test("caches menus for a while, per window", async () => {
  const { ax, answer, later } = reader({
    ...granted,
    windowTitle: "A",
    menus: [{ path: "File" }, {}],
  });
  const read = async (menus: boolean, more: object = {}, allRoles = false) => {
    answer.parsed = { ...granted, windowTitle: "A", ...more };
    const scene = await ax.readFrontmostScene({ menus, allRoles });
    return [scene.menusSource, scene.menus.map(({ token, path }) => `${token} ${path}`).join()];
  };
  expect(await read(false)).toEqual(["none", ""]);
  // The entry without a path is dropped before tokens are numbered, so only "m1 File" is left.
  expect(await read(true, { menus: [{ path: "File" }, { shortcut: "⌘S" }] })).toEqual([
    "live",
    "m1 File",
  ]);
  expect(await read(false)).toEqual(["cache", "m1 File"]);
  // An all-roles read bypasses the cache, and so does a read without permission, although the key
  // is the same in both.
  expect(await read(false, {}, true)).toEqual(["none", ""]);
  expect(await read(false, { granted: false })).toEqual(["none", ""]);
  expect(await read(false, { windowTitle: "B" })).toEqual(["none", ""]);
  // Menus that were not asked for but came anyway replace the cached ones.
  expect(await read(false, { menus: [{ path: "Edit" }] })).toEqual(["live", "m1 Edit"]);
  // When menus are wanted, an empty list is a valid answer: it overwrites "Edit", and the next
  // fast read returns it as cached, not as "none".
  expect(await read(true, { menus: [] })).toEqual(["live", ""]);
  expect(await read(false)).toEqual(["cache", ""]);
  // An hour is well past the five minutes that an entry lives.
  later(3_600_000);
  expect(await read(false)).toEqual(["none", ""]);
});

test("keeps a scene's extra fields and skips invalid elements", () => {
  const scene = normalizeScene({
    windows: [
      { title: "Back" },
      { index: 4, focused: true, role: "AXSheet", bounds: { x: 1, y: 2, w: 3, h: 4 } },
    ],
    targets: [
      null,
      {
        role: "AXTextField",
        label: "left.example/a",
        win: 0,
        nativeId: 9,
        nameOf: "n7",
        parent: 1,
      },
      { role: "AXTextField", label: "right.example/b", win: 4, enabled: false, bounds: { x: 1 } },
    ],
  });
  // Window 4 has the focus, so the URL is sought among its elements and left.example in window 0
  // is passed over. The null entry goes before numbering, so tokens start at n1. Parent 1 becomes
  // "n1", the incoming nameOf is reset, and bounds with only an x become null.
  expect(scene).toMatchObject({
    granted: false,
    pid: 0,
    scale: 1,
    url: "right.example/b",
    windowBounds: { x: 1, y: 2, w: 3, h: 4 },
    windows: [
      { index: 0, focused: false },
      { index: 4, role: "AXSheet" },
    ],
    targets: [
      { token: "n1", nativeId: 9, nameOf: null, parent: "n1", enabled: true },
      { token: "n2", enabled: false, bounds: null },
    ],
  });
  expect(normalizeScene("no scene").targets).toEqual([]);
});

test('names a switch labelled "on" from its help text', () => {
  const of = (role: string, label: string, value: string) =>
    normalizeScene({ targets: [{ role, label, value, help: "Wi-Fi" }] }).targets[0]?.label;
  expect(of("AXCheckBox", "on", "1")).toBe("Wi-Fi");
  expect(of("AXCheckBox", "Join networks", "1")).toBe("Join networks");
  expect(of("AXButton", "on", "1")).toBe("on");
});

describe("timeline clips that are labelled with their length", () => {
  const length = "00:00:05:00";
  // Clips are 80 wide, so those at 0 and 80 touch without overlapping.
  const at = (x: number) => ({ x, y: 100, w: 80, h: 40 });
  // The name fields have no parent and are matched by their bounds: y 99 is one point above the
  // clip's 100, within the tolerance of 2. The handle has no bounds and is matched by its parent
  // token; its path lacks "Timeline", as a shortened path would.
  const clip = (token: string, x: number, names: string[]) => [
    {
      token,
      role: "AXLayoutItem",
      label: length,
      value: length,
      path: "Timeline",
      bounds: at(x),
      win: 0,
    },
    ...names.map((value, i) => ({
      token: `${token}-f${i}`,
      role: "AXTextField",
      help: "item name",
      value,
      path: `Timeline > ${length}`,
      bounds: { x, y: 99, w: 40, h: 12 },
      win: 0,
    })),
    {
      token: `${token}-h`,
      role: "AXHandle",
      label: `left edge of ${length}`,
      parent: token,
      path: length,
      win: 0,
    },
  ];
  const read = (...clips: object[][]) => normalizeScene({ targets: clips.flat() }).targets;

  test("get their own names, as do their handles, and duplicates stay distinct", () => {
    // Each clip yields three elements in order, so the fourth is the second clip.
    const [beach, field, handle, sea] = read(clip("a", 0, ["Beach"]), clip("b", 80, ["Sea"]));
    expect(beach).toMatchObject({ label: "Beach", value: length });
    expect(field).toMatchObject({ nameOf: "a", path: "Timeline > Beach" });
    expect(handle).toMatchObject({ label: "left edge of Beach", path: "Beach" });
    expect(sea?.label).toBe("Sea");
    const twins = read(clip("a", 0, ["Sea"]), clip("b", 80, ["Sea"])).map(({ key }) => key);
    // Name, length, role, path and window all agree, so the keys do too: tokens and positions play
    // no part in them.
    expect(twins[0]).toBe(twins[3]);
    const longer = "00:00:09:00";
    // Swaps the length in every string at once, because a clip is renamed only while its label
    // equals its value and the paths lead through that label.
    const other = clip("b", 80, ["Sea"]).map((part) =>
      JSON.parse(JSON.stringify(part).replaceAll(length, longer)),
    );
    // Both clips read "Sea", yet all six keys differ: the clip's key holds its length, and the
    // keys of its field and handle hold it through their paths.
    expect(new Set(read(clip("a", 0, ["Sea"]), other).map(({ key }) => key)).size).toBe(6);
  });

  // With no name there is nothing to use, and with two different ones no way to choose, so the
  // length stays as the label.
  test.each([{ names: [] }, { names: ["Beach", "Sea"] }])(
    "stay as they are with $names.length names",
    ({ names }) => {
      expect(read(clip("a", 0, names))[0]?.label).toBe(length);
    },
  );
});

// A host must end in a dot and at least two letters, followed by a slash or the end. That rules
// out localhost, the numeric address and the port; the last case fails on its role alone.
test.each([
  ["https://example.org/a b", "AXTextField", true],
  ["example.org", "AXComboBox", true],
  ["example.org/path", "AXTextField", true],
  ["localhost", "AXTextField", false],
  ["192.168.0.1", "AXTextField", false],
  ["example.org:8080", "AXTextField", false],
  ["example.org", "AXStaticText", false],
])("%s in an %s: an address? %s", (label, role, is) => {
  expect(extractFrontmostUrl([{ role, label }])).toBe(is ? label : "");
});

describe("selected text", () => {
  const read = (selection: object) => reader({ ...granted, selection }).ax.readSelection();

  test("a secure field gives its role and why, never its text", async () => {
    const secure = {
      text: "hunter2",
      secure: true,
      secureBy: "both",
      role: "AXTextField",
      source: "selected-text",
    };
    // The read returns before it looks at the text or the source, so both keep their empty values.
    expect(await read(secure)).toMatchObject({
      text: "",
      secure: true,
      secureBy: "both",
      source: "none",
    });
    expect(JSON.stringify(await read(secure))).not.toContain("hunter2");
  });

  test("an empty selection has no source and is never truncated", async () => {
    // The bell character is stripped, which leaves nothing, so the document's own `truncated` and
    // `source` are ignored.
    const empty = { text: "\u0007", truncated: true, source: "text-marker" };
    expect(await read(empty)).toMatchObject({ text: "", truncated: false, source: "none" });
  });

  test("distinguishes an unsupported mode from an empty selection", async () => {
    const old = reader({ ...granted, targets: [] }).ax;
    expect(await old.readSelection()).toMatchObject({
      available: false,
      reason: "mode-unsupported",
    });
    // A target list in reply to `--front` means that the mode was not understood, even with
    // permission and exit code 0.
    expect(await old.readFront()).toMatchObject({ available: false, reason: "mode-unsupported" });
  });

  test("strips control characters, keeps tabs and newlines, and never splits a character", () => {
    expect(cleanSelectionText("a\u0000\tb\r\n\u0007c")).toEqual({
      text: "a\tb\r\nc",
      truncated: false,
    });
    // The emoji takes two code units, so the text is one over the limit. Cutting at 20,000 would
    // halve it, so it goes entirely and 19,999 units remain.
    const long = `${"x".repeat(SELECTION_MAX_CHARS - 1)}👍`;
    expect(cleanSelectionText(long)).toEqual({ text: long.slice(0, -2), truncated: true });
  });
});
