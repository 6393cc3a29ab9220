import axe from "axe-core";
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "#page/app/settings.css";
import "./video-edits.css";
import { deferred } from "#main/shared/async.ts";
import { byId } from "../../elements.ts";
import { wireVideoEdits, videoEditsShow } from "./index.ts";

const hashOf = (digit: string) => `sha256:${digit.repeat(64)}`;
const SAID =
  "So we took the old boat out at sunrise. Um I think it was a Tuesday. No it was a Monday and the sea was flat.";

function snapshotOf(said: string, more: object = {}) {
  const words = said.split(" ").map((w, at) => ({ w, start: at * 0.4, end: at * 0.4 + 0.3 }));
  const ends = words.flatMap(({ w }, at) => (w.endsWith(".") ? [at] : []));
  return {
    v: 1,
    words,
    sentences: ends.map((last, at) => ({ first: (ends[at - 1] ?? -1) + 1, last })),
    removals: [
      {
        id: "c1",
        from: 4,
        to: 4.3,
        kinds: ["filler"],
        reasons: ["A filler"],
        words: [9, 9],
        restore: true,
      },
      {
        id: "p1",
        from: 3.5,
        to: 5,
        kinds: ["pause"],
        reasons: [],
        after: 8,
        restore: true,
        tighten: true,
      },
    ],
    markers: [{ at: 0, sentence: 0, name: "The boat" }],
    suggestions: [{ kind: "retake", sentence: 1, first: 9, last: 15, why: "Said again" }],
    ops: ["cut_words", "cut_sentences", "restore", "tighten_pause"],
    revision: 1,
    project: "Boat talk",
    duration_s: 42,
    ...more,
  };
}

const runOf = (runId: string, project: string, updatedAt: number) => ({
  runId,
  project,
  updatedAt,
  state: "delivered",
  library: "Films",
});
const shot = (id: string, more: object = {}) => ({
  slot: `s-${id}`,
  shot: id,
  secs: 2.4,
  reason: "The first light",
  alternates: ["A9"],
  ...more,
});
const board = (hash: string) => ({
  ok: true,
  runId: "film-1",
  state: "awaiting-storyboard",
  board: {
    hash,
    logline: "Two friends sail out, and come back with a story",
    curve: [-1, 2, 0.5, 2.5].map((valence, at) => ({ event: `e${at}`, valence })),
    clock: {
      kind: "song",
      length_s: 60,
      bpm: 119.6,
      bars: 30,
      sections: [
        { label: "Verse", s: 0, e: 30 },
        { label: "Chorus", s: 30, e: 60 },
      ],
    },
    rows: [
      { chapter: "c1", title: "Morning", tiles: [shot("A1"), shot("A2", { must_have: true })] },
      { chapter: "c2", title: "At sea", tiles: [shot("B1")] },
    ],
    footage: { used_s: 60, raw_s: 2400, ratio: 40 },
    skipped: [
      { shot: "C1", why: "Too dark to see" },
      { reason: "shaky", count: 4 },
    ],
    candidates: [
      { id: "p1", total: 8 },
      { id: "p2", total: 7 },
    ],
    plan: "p1",
    settings: { target_s: 45, aspect: "16:9", look: "film" },
    change: { credits: 0.4 },
  },
});

const listeners: ((event: unknown) => void)[] = [];
let changeAccount = () => {};
const push = (event: object) => listeners.forEach((listener) => listener(event));
const editing = {
  list: vi.fn(),
  transcript: vi.fn(),
  applyOps: vi.fn(),
  openProject: vi.fn(async () => ({ ok: true })),
  openMovie: vi.fn(async () => ({ ok: true })),
  request: vi.fn(),
  storyBoard: vi.fn(),
  storyThumbs: vi.fn(),
  storyApprove: vi.fn(),
  storyOps: vi.fn(),
  brollView: vi.fn(),
  brollAnswer: vi.fn(),
};
const status = () => byId("vt-status").textContent;
const button = (name: string) => page.getByRole("button", { name, exact: true });

beforeAll(() => {
  document.body.className = "ot";
  openMainWindow();
  byId("page-edits").hidden = false;
  const ov = {
    on(channel: string, listener: (event: unknown) => void) {
      if (channel === "editing:event") listeners.push(listener);
      else changeAccount = () => listener({ epoch: 2 });
    },
    sessionEpoch: async () => 1,
  };
  Object.assign(window, { ov, editing });
  wireVideoEdits(() => (byId("page-edits").hidden = false));
});
beforeEach(async () => {
  localStorage.clear();
  editing.list.mockResolvedValue({
    ok: true,
    runs: [runOf("run-1", "Boat talk", 2), runOf("run-0", "Harbour", 1)],
  });
  editing.transcript.mockResolvedValue({ ok: true, snapshot: snapshotOf(SAID) });
  push({ type: "delivered", runId: "run-1" });
  await vi.waitUntil(() => status() === "" && !byId("vt-editor").hidden);
});

test("the open page lists the edits again once the account's are read", async () => {
  editing.list.mockResolvedValue({ ok: true, runs: [] });
  push({ type: "runs-read" });
  await vi.waitUntil(() => !byId("vt-empty").hidden);
});

test("words are cut with the keyboard, priced as the next version, and folded in it", async () => {
  byId("vt-text").focus();
  await userEvent.keyboard("{Home}{Shift>}{ArrowRight}{ArrowRight}{/Shift}{Delete}");
  editing.applyOps.mockResolvedValue({ ok: true, revision: 2, runId: "run-2" });
  await button("Make r2").click();
  await vi.waitUntil(() => status()?.startsWith("Approve it on screen"));
  expect(editing.applyOps.mock.calls).toEqual([
    [
      {
        runId: "run-1",
        base: 1,
        ops: [{ op: "cut_words", first: 0, last: 2, why: expect.any(String) }],
      },
    ],
  ]);
  await expect.element(button("Make r2")).toBeDisabled();

  // The new version opens by itself once it is there.
  const removals = [{ ...snapshotOf("").removals[0], id: "n1", words: [0, 2] }];
  const snapshot = snapshotOf(SAID, { removals, revision: 2 });
  editing.transcript.mockResolvedValue({ ok: true, snapshot });
  editing.list.mockResolvedValue({ ok: true, runs: [runOf("run-2", "Boat talk", 3)] });
  push({ type: "delivered", runId: "run-2" });
  await button("Show 3 cut words").click();
  expect(byId("vt-text").querySelector("[data-w='0']")?.textContent).toBe("So");
});

test("changes made while the next version is on its way outlast it", async () => {
  await button("Cut retakes (1)").click();
  editing.applyOps.mockResolvedValue({ ok: true, revision: 2, runId: "run-2" });
  await button("Make r2").click();
  await vi.waitUntil(() => status()?.startsWith("Approve it on screen"));
  byId("vt-text").focus();
  await userEvent.keyboard("{Home}{Delete}");
  editing.list.mockResolvedValue({
    ok: true,
    runs: [runOf("run-2", "Boat talk", 3), { ...runOf("run-1", "Boat talk", 2), older: true }],
  });
  push({ type: "delivered", runId: "run-2" });
  await expect.poll(status).toContain("newer version of this edit, without these changes");
  expect(byId("vt-pending").textContent).toContain("“So”");
  await button("Open: Boat talk").click();
  await vi.waitUntil(() => status() === "");
});

test("a version that failed can be made again, also if one of another edit was asked for since", async () => {
  await button("Cut retakes (1)").click();
  editing.applyOps.mockResolvedValue({ ok: true, revision: 2, runId: "run-2" });
  await button("Make r2").click();
  await expect.element(button("Make r2")).toBeDisabled();
  await button("Open: Harbour").click();
  await button("Cut retakes (1)").click();
  editing.applyOps.mockResolvedValue({ ok: true, revision: 2, runId: "run-3" });
  await button("Make r2").click();
  await vi.waitUntil(() => status()?.startsWith("Approve it on screen"));
  push({ type: "state", runId: "run-2", state: "failed" });
  await expect.element(button("Make r2")).toBeDisabled(); // this edit's own is still under way
  await button("Open: Boat talk").click();
  await expect.element(button("Make r2")).toBeEnabled();
  await button("Discard").click();
  push({ type: "state", runId: "run-3", state: "stopped" });
  await button("Open: Harbour").click();
  await expect.element(button("Make r2")).toBeEnabled();
  await button("Discard").click();
  await button("Open: Boat talk").click();
});

test.each([
  { name: "opens in place of its edit, also when it was carried on", isAway: false, open: "run-2" },
  { name: "leaves the edit open that the user has gone to", isAway: true, open: "run-0" },
])("a version that is delivered $name", async ({ isAway, open }) => {
  await button("Cut retakes (1)").click();
  editing.applyOps.mockResolvedValue({ ok: true, revision: 2, runId: "run-2" });
  await button("Make r2").click();
  await vi.waitUntil(() => status()?.startsWith("Approve it on screen"));
  if (isAway) {
    await button("Open: Harbour").click();
    await vi.waitUntil(() => status() === "");
  } else push({ type: "state", runId: "run-2", state: "failed" });
  const runs = [runOf("run-2", "Boat talk 2", 3), runOf("run-0", "Harbour", 1)];
  const before = { ...runOf("run-1", "Boat talk", 2), older: true };
  editing.list.mockResolvedValue({ ok: true, runs: [...runs, before] });
  editing.transcript.mockClear();
  push({ type: "delivered", runId: "run-2" });
  await vi.waitUntil(() => editing.transcript.mock.calls.length > 0);
  expect(editing.transcript.mock.calls).toEqual([[{ runId: open }]]);
  if (isAway) await button("Open: Boat talk 2").click();
});

test.each([
  { name: "changes left with an edit", isMade: false },
  { name: "changes made after a look at another edit", isMade: true },
])("$name are told of once it has a newer version", async ({ isMade }) => {
  if (isMade) {
    await button("Cut retakes (1)").click();
    editing.applyOps.mockResolvedValue({ ok: true, revision: 2, runId: "run-7" });
    await button("Make r2").click();
    await vi.waitUntil(() => status()?.startsWith("Approve it on screen"));
    await button("Discard").click();
    await button("Open: Harbour").click();
    await button("Open: Boat talk").click();
  }
  await button("Cut retakes (1)").click();
  const changes = byId("vt-pending").textContent;
  await button("Open: Harbour").click();
  await expect.poll(() => byId("vt-pending").textContent).not.toBe(changes);
  await button("Cut retakes (1)").click();
  const before = { ...runOf("run-1", "Boat talk", 2), older: true };
  const runs = [runOf("run-7", "Boat talk", 3), runOf("run-0", "Harbour", 1), before];
  editing.list.mockResolvedValue({ ok: true, runs });
  push({ type: "delivered", runId: "run-7" });
  const message =
    "“Boat talk” has a newer version, without your last changes. Make them again there.";
  await expect.poll(status).toBe(message);
  await videoEditsShow(true); // the window gets the focus
  expect(status()).toBe(message);
  editing.applyOps.mockResolvedValue({ ok: true, revision: 2, runId: "run-8" });
  await button("Make r2").click(); // the user goes on
  await vi.waitUntil(() => status()?.startsWith("Approve it on screen"));
  await videoEditsShow(true);
  expect(status()).toBe("");
  await button("Discard").click();
  await button("Open: Boat talk").click();
  await vi.waitUntil(() => status() === "");
});

test("changes that were not sent are still there after a look at another edit", async () => {
  await button("Cut retakes (1)").click();
  const changes = byId("vt-pending").textContent;
  expect(changes).not.toBe("");
  await button("Open: Harbour").click();
  await expect.poll(() => byId("vt-pending").textContent).not.toBe(changes);
  await button("Open: Boat talk").click();
  await expect.poll(() => byId("vt-pending").textContent).toBe(changes);
  await expect.element(button("Make r2")).toBeEnabled();
  await button("Discard").click();
});

test.each(["before", "after"])(
  "changes whose price is turned down can be made again, also when another edit was opened %s it came",
  async (when) => {
    const pricing = deferred<object>();
    editing.applyOps.mockReturnValue(pricing.promise);
    await button("Cut retakes (1)").click();
    const changes = byId("vt-pending").textContent;
    await button("Make r2").click();
    const look = async () => {
      await button("Open: Harbour").click();
      await expect.poll(() => byId("vt-pending").textContent).not.toBe(changes);
    };
    if (when === "before") await look();
    pricing.resolve({ ok: true, revision: 2, runId: "run-2" });
    await vi.waitUntil(() => status()?.startsWith("Approve it on screen"));
    if (when === "after") await look();
    push({ type: "state", runId: "run-2", state: "stopped" });
    await button("Open: Boat talk").click();
    await expect.poll(() => byId("vt-pending").textContent).toBe(changes);
    await expect.element(button("Make r2")).toBeEnabled();
    await button("Discard").click();
  },
);

test("an edit kept in the Studio opens there, and its other versions are only listed", async () => {
  const version = (runId: string, updatedAt: number, more: object) => ({
    ...runOf(runId, `Sails ${runId.slice(-1)}`, updatedAt),
    library: null,
    ...more,
  });
  editing.list.mockResolvedValue({
    ok: true,
    runs: [
      version("run-3", 4, { older: true, undone: true }),
      version("run-2", 5, { inEditor: true }),
      version("run-1", 1, { older: true }),
    ],
  });
  editing.transcript.mockClear();
  push({ type: "delivered", runId: "run-2" });
  await expect.element(button("Open in editor: Sails 2")).toBeVisible();
  await vi.waitUntil(() => byId("vt-editor").hidden);
  const rows = () => [...byId("vt-edits").children].map(({ textContent }) => textContent);
  expect(rows()).toEqual([
    "Sails 2In the Edit StudioOpen in editor",
    "Sails 3Undone",
    "Sails 1Earlier version",
  ]);
  expect([status(), editing.transcript.mock.calls]).toEqual(["", []]);
});

test("the words of an edit's newest version are opened in place of those of an earlier one", async () => {
  editing.list.mockResolvedValue({
    ok: true,
    runs: [runOf("run-2", "Boat talk 2", 3), { ...runOf("run-1", "Boat talk", 4), older: true }],
  });
  editing.transcript.mockClear();
  push({ type: "delivered", runId: "run-2" });
  await expect.element(page.getByText("Earlier version")).toBeVisible();
  await vi.waitUntil(() => editing.transcript.mock.calls.length > 0);
  expect(editing.transcript.mock.calls).toEqual([[{ runId: "run-2" }]]);
});

test("a film is listed, and the newest edit with words is opened", async () => {
  const film = { ...runOf("film-9", "Our summer", 9), hasWords: false };
  editing.list.mockResolvedValue({ ok: true, runs: [film, runOf("run-8", "Harbour", 8)] });
  editing.transcript.mockClear();
  push({ type: "delivered", runId: "film-9" });
  await expect.element(page.getByText("Open below")).toBeVisible();
  await vi.waitUntil(() => byId("vt-edits").textContent.includes("Our summer"));
  expect(editing.transcript.mock.calls).toEqual([[{ runId: "run-8" }]]);
  expect(byId("vt-edits").querySelector("button")).toBeNull();
});

test("an edit that was kept out of Final Cut is opened there later, also a film", async () => {
  const film = { ...runOf("film-9", "Our summer", 9), hasWords: false, opensIn: "Final Cut Pro" };
  const talk = { ...runOf("run-8", "Harbour", 8), opensIn: "Final Cut Pro" };
  editing.list.mockResolvedValue({ ok: true, runs: [film, talk] });
  push({ type: "delivered", runId: "film-9" });
  await button("Open in Final Cut Pro: Our summer").click();
  await expect.poll(status).toBe("Opening it in Final Cut Pro.");
  await button("Open in Final Cut Pro").click();
  expect(editing.openProject.mock.calls).toEqual([[{ runId: "film-9" }], [{ runId: "run-8" }]]);
});

test("a film that is in Final Cut is seen again by its movie", async () => {
  const delivery = { import: "verified", gaps: [], movie: "Our summer.mov" };
  const film = { ...runOf("film-9", "Our summer", 9), hasWords: false, delivery };
  editing.list.mockResolvedValue({ ok: true, runs: [film, runOf("run-8", "Harbour", 8)] });
  push({ type: "delivered", runId: "film-9" });
  await button("Open the movie: Our summer").click();
  expect(editing.openMovie.mock.calls).toEqual([[{ runId: "film-9" }]]);
});

test("a movie exported from the Edit Studio is opened beside its edit, and an older version says so", async () => {
  const edit = { ...runOf("run-2", "Sails 2", 9), inEditor: true, savedMovie: true };
  const before = { ...runOf("run-9", "Sails", 8), older: true, savedMovie: true };
  editing.list.mockResolvedValue({ ok: true, runs: [edit, before, runOf("run-8", "Harbour", 7)] });
  editing.openMovie.mockClear();
  push({ type: "movie-saved", runId: "run-2" });
  await button("Open the movie: Sails 2").click();
  expect(editing.openMovie.mock.calls).toEqual([[{ runId: "run-2" }]]);
  const rows = [...byId("vt-edits").children].map(({ textContent }) => textContent);
  expect(rows.slice(0, 2)).toEqual([
    "Sails 2In the Edit StudioOpen the movieOpen in editor",
    "SailsEarlier versionOpen the movie",
  ]);
});

test("words that were folded away stay folded when the edit is opened again", async () => {
  const folded = button("Show the cut word");
  await userEvent.click(byId("vt-text").querySelector("[data-w='9']") ?? expect.fail());
  await button("Cut").click();
  await expect.element(folded).toBeVisible();
  await button("Open: Harbour").click();
  await expect.element(folded).not.toBeInTheDocument();
  await button("Open: Boat talk").click();
  await expect.element(folded).toBeVisible();
});

test("the list says where each edit is, and calls none open that couldn't be opened", async () => {
  const [added, declined] = [runOf("run-6", "Sails", 6), runOf("run-5", "Harbour", 5)];
  const withGaps = { state: "delivered-with-gaps", delivery: { import: "verified", gaps: ["x"] } };
  const lateMovie = { ...withGaps, delivery: { import: "verified", gaps: [] } };
  editing.list.mockResolvedValue({
    ok: true,
    runs: [
      { ...added, delivery: { import: "verified" } },
      { ...declined, delivery: { import: "declined" } },
      { ...runOf("run-4", "Buoys", 4), ...withGaps },
      { ...runOf("run-3", "Ropes", 3), ...lateMovie },
    ],
  });
  push({ type: "delivered", runId: "run-6" });
  const places = () => [...byId("vt-edits").querySelectorAll("small")].map((it) => it.textContent);
  await expect
    .poll(places)
    .toEqual(["In Films", "Saved as a file", "In Films · delivered with gaps", "In Films"]);
  editing.transcript.mockResolvedValue({ ok: false, error: "superseded" });
  await button("Open: Harbour").click();
  await expect.poll(status).toContain("newer version");
  expect(byId("vt-edits").textContent).not.toContain("Open below");
  editing.transcript.mockResolvedValue({ ok: false, error: "unread" });
  await button("Open: Harbour").click();
  await expect.poll(status).toContain("Check your connection");
});

test("a drag selects the words that it touched", async () => {
  const word = (at: number) => byId("vt-text").querySelector(`[data-w="${at}"]`);
  const gap = word(2)?.nextSibling ?? expect.fail();
  document.getSelection()?.setBaseAndExtent(gap, 1, word(4)?.firstChild ?? expect.fail(), 1);
  const press = (type: string, on: Element | null) =>
    on?.dispatchEvent(new PointerEvent(type, { bubbles: true, button: 0 }));
  press("pointerdown", word(3));
  press("pointerup", word(4));
  expect(byId("vt-sel").textContent).toContain("“the old”");

  // Let go below the text.
  press("pointerdown", word(23));
  const [from, below] = [word(23)?.firstChild, byId("vt-text").nextSibling];
  document.getSelection()?.setBaseAndExtent(from ?? expect.fail(), 0, below ?? expect.fail(), 0);
  press("pointerup", document.body);
  expect(byId("vt-sel").textContent).toContain("“sea was flat.”");
});

test("changes that wait are kept when the page is shown again", async () => {
  await button("Cut retakes (1)").click();
  await videoEditsShow(true);
  expect(byId("vt-pending").textContent).toContain("Strike “Um I think it was a Tuesday.”");
  editing.list.mockResolvedValue({ ok: false, error: "unavailable" });
  await videoEditsShow(true);
  expect(status()).toContain("isn’t ready yet");
  expect(byId("vt-pending").textContent).toContain("Strike “Um I think it was a Tuesday.”");
  await button("Discard").click();
});

test("Ctrl+Z takes back a change that was made with a button", async () => {
  const changes = () => byId("vt-pending").textContent;
  await button("Cut retakes (1)").click();
  expect(changes()).toContain("Tuesday");
  await userEvent.keyboard("{Control>}z{/Control}");
  expect(changes()).not.toContain("Tuesday");
});

test("the focus stays on the page when a key press uses up its button", async () => {
  const press = async (name: string) => {
    const found = button(name).element();
    if (found instanceof HTMLElement) found.focus();
    await userEvent.keyboard("{Enter}");
  };
  await press("Cut retakes (1)");
  expect(document.activeElement).toBe(byId("vt-text"));
  const undo = byId("vt-pending").querySelector("button") ?? expect.fail();
  undo.focus();
  await userEvent.keyboard("{Enter}");
  expect(byId("vt-pending").textContent).not.toContain("Tuesday");
  expect(document.activeElement).toBe(byId("vt-text"));
  await press("Open: Harbour");
  await expect.element(button("Open: Boat talk")).toBeVisible();
  expect(document.activeElement).toBe(byId("vt-text"));
});

test("a version that was turned down can be made again", async () => {
  await button("Cut retakes (1)").click();
  editing.applyOps.mockResolvedValue({ ok: false, error: "plan-waiting" });
  await button("Make r2").click();
  await vi.waitFor(() => expect(status()).toContain("Start it, change it or cancel it first."));
  editing.applyOps.mockResolvedValue({ ok: true, revision: 2, runId: "run-2" });
  await button("Make r2").click();
  await expect.element(button("Make r2")).toBeDisabled();
  push({ type: "delivered", runId: "run-0" }); // another edit is ready while the price waits
  await videoEditsShow(true);
  push({ type: "state", runId: "run-2", state: "stopped" });
  await expect.element(button("Make r2")).toBeEnabled();
  await button("Discard").click();
});

test("only the storyboard on screen can be made into a film", async () => {
  // Some shots have no picture, however often they are asked for.
  const src = "data:image/jpeg;base64,/9j/";
  const tiles = { A1: { sheet: "s1", box: [0, 0, 320, 180] } };
  editing.storyThumbs.mockResolvedValue({ ok: true, sheets: { s1: { src } }, tiles });
  editing.storyBoard.mockResolvedValue(board(hashOf("a")));
  push({ type: "storyboard-open", runId: "film-1" });
  await expect.element(page.getByText("Your song, 120 BPM · 1:00")).toBeVisible();
  const newer = deferred<unknown>();
  editing.storyBoard.mockReturnValue(newer.promise);
  push({ type: "storyboard", runId: "film-1", hash: hashOf("b") });
  const make = button("Make it: the film from this storyboard");
  await expect.element(make).toBeDisabled();
  newer.resolve(board(hashOf("b")));
  await expect.element(make).toBeEnabled();
  editing.storyApprove.mockResolvedValue({ ok: true });
  await make.click();
  expect(editing.storyApprove.mock.calls).toEqual([[{ runId: "film-1", hash: hashOf("b") }]]);
  push({ type: "state", runId: "film-1", state: "running" });
  expect([byId("sb-panel").hidden, status()]).toEqual([true, "Making your film."]);
});

test("why a change to the storyboard was refused stays on screen", async () => {
  editing.storyThumbs.mockResolvedValue({ ok: false });
  editing.storyBoard.mockResolvedValue(board(hashOf("a")));
  push({ type: "storyboard-open", runId: "film-1" });
  const length = page.getByRole("combobox").first();
  await expect.element(length).toBeVisible();
  editing.storyOps.mockImplementation(async () => {
    push({ type: "storyboard", runId: "film-1", hash: hashOf("a") }); // it waits again
    return { ok: false, why: "no shot is that long" };
  });
  const reads = editing.storyBoard.mock.calls.length;
  await userEvent.selectOptions(length, length.element().querySelectorAll("option")[1] ?? "");
  await vi.waitUntil(() => editing.storyBoard.mock.calls.length > reads);
  await new Promise((resolve) => setTimeout(resolve, 100)); // the read ends
  expect(byId("sb-status").textContent).toBe("No shot is that long.");
  push({ type: "state", runId: "film-1", state: "running" });
});

test("a storyboard that is too long for the page says so, and a shorter one is shown", async () => {
  editing.storyThumbs.mockResolvedValue({ ok: false });
  const long = board(hashOf("a"));
  const tiles = Array.from({ length: 121 }, (_, at) => shot(`L${at}`));
  long.board.rows = [{ chapter: "c1", title: "Morning", tiles }];
  editing.storyBoard.mockResolvedValue(long);
  push({ type: "storyboard-open", runId: "film-1" });
  await vi.waitUntil(() => status()?.startsWith("This storyboard is too long to show here."));
  editing.storyBoard.mockResolvedValue(board(hashOf("b")));
  push({ type: "storyboard", runId: "film-1", hash: hashOf("b") });
  await expect.element(button("Make it: the film from this storyboard")).toBeEnabled();
  expect(status()).toBe("");
  push({ type: "state", runId: "film-1", state: "running" });
});

test("a changed storyboard keeps the focus, and the list of what was left out open", async () => {
  editing.storyThumbs.mockResolvedValue({ ok: false });
  editing.storyBoard.mockResolvedValue(board(hashOf("a")));
  push({ type: "storyboard-open", runId: "film-1" });
  await expect.element(page.getByText("Left out (5)")).toBeVisible();
  editing.storyOps.mockImplementation(async () => {
    const changed = board(hashOf("b"));
    changed.board.skipped.shift(); // the shot that is added back
    editing.storyBoard.mockResolvedValue(changed);
    push({ type: "storyboard", runId: "film-1", hash: hashOf("b") });
    return { ok: true };
  });
  await page.getByText("Left out (5)").click();
  const back = button("Add back shot C1").element();
  if (back instanceof HTMLElement) back.focus();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByText("4 shaky")).toBeVisible();
  expect(byId("sb-host").contains(document.activeElement)).toBe(true);

  const shape = () => byId("sb-host").querySelector<HTMLElement>("[data-act=aspect]");
  shape()?.focus();
  const reads = editing.storyBoard.mock.calls.length;
  await userEvent.selectOptions(shape() ?? expect.fail(), "9:16");
  await vi.waitUntil(() => editing.storyBoard.mock.calls.length > reads);
  expect(document.activeElement).toBe(shape());
  push({ type: "state", runId: "film-1", state: "running" });
});

test("no cutaway is placed that was not turned on", async () => {
  const rows = ["B1", "B2", "B3"].map((id) => ({
    id,
    word: "the old boat",
    clip: "Harbour.mov",
    at: "0:12",
    length: "2.5 s",
    seen: "A boat leaves the harbour",
    sound: "picture only",
  }));
  editing.brollView.mockResolvedValue({ ok: true, runId: "run-1", hash: hashOf("c"), rows });
  editing.brollAnswer.mockResolvedValue({ ok: true });
  push({ type: "broll-open", runId: "run-1" });
  await expect.element(button("Use selected")).toBeDisabled();
  const reads = editing.brollView.mock.calls.length;
  for (const id of ["B3", "B1"]) await button(`Use ${id}, “the old boat”`).click();
  push({ type: "broll-open", runId: "run-1" }); // “Choose…” was tapped again
  await vi.waitUntil(() => editing.brollView.mock.calls.length > reads);
  await new Promise((resolve) => setTimeout(resolve));
  await button("Use these 2").click();
  expect(editing.brollAnswer.mock.calls).toEqual([
    [{ runId: "run-1", hash: hashOf("c"), accept: ["B1", "B3"] }],
  ]);
  await vi.waitUntil(() => status() === "Placing your cutaways. The edit goes on.");
});

test.each([
  { pane: "storyboard", panel: "sb-panel", read: editing.storyBoard },
  { pane: "broll", panel: "br-panel", read: editing.brollView },
])("a $pane pane that was still opening stays closed once the run goes on", async (it) => {
  const { pane, panel, read } = it;
  const late = deferred<unknown>();
  read.mockReturnValue(late.promise);
  push({ type: `${pane}-open`, runId: "film-1" });
  push({ type: "state", runId: "film-1", state: "running" });
  const row = { id: "B1", word: "boat" };
  late.resolve({ ...board(hashOf("a")), hash: hashOf("a"), rows: [row] });
  await new Promise((resolve) => setTimeout(resolve));
  expect(byId(panel).hidden).toBe(true);
});

test("the page is accessible", async () => {
  editing.storyThumbs.mockResolvedValue({ ok: false });
  editing.storyBoard.mockResolvedValue(board(hashOf("a")));
  push({ type: "storyboard-open", runId: "film-1" });
  await expect.element(page.getByText("Your song, 120 BPM · 1:00")).toBeVisible();
  const { violations } = await axe.run(byId("page-edits"));
  expect(violations.map(({ id, nodes }) => [id, nodes[0]?.html])).toEqual([]);
});

test("nothing of an account's edits stays for the next one", async () => {
  editing.list.mockResolvedValue({ ok: false, error: "unavailable" });
  changeAccount();
  expect(byId("sb-panel").hidden).toBe(true);
  expect(byId("page-edits").innerText).not.toContain("Boat talk");
});
