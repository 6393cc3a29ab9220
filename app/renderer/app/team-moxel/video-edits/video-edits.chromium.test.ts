import axe from "axe-core";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { push } from "#dev/test-kit/page/main-window.chromium.ts";
import {
  board,
  button,
  editing,
  hashOf,
  openStoryboard,
  pushEvent,
  runOf,
  status,
  useVideoEdits,
} from "#dev/test-kit/page/video-edits.chromium.ts";
import { deferred } from "#main/shared/async.ts";
import { byId } from "../../elements.ts";

useVideoEdits();

test("the open page lists the edits again once the account's are read", async () => {
  editing.list.mockResolvedValue({ ok: true, runs: [] });
  pushEvent({ type: "runs-read" });
  await vi.waitUntil(() => !byId("vt-empty").hidden);
});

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
  pushEvent({ type: "delivered", runId: "run-2" });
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
  pushEvent({ type: "delivered", runId: "run-2" });
  await expect.element(page.getByText("Earlier version")).toBeVisible();
  await vi.waitUntil(() => editing.transcript.mock.calls.length > 0);
  expect(editing.transcript.mock.calls).toEqual([[{ runId: "run-2" }]]);
});

test("a film is listed, and the newest edit with words is opened", async () => {
  const film = { ...runOf("film-9", "Our summer", 9), hasWords: false };
  editing.list.mockResolvedValue({ ok: true, runs: [film, runOf("run-8", "Harbour", 8)] });
  editing.transcript.mockClear();
  pushEvent({ type: "delivered", runId: "film-9" });
  await expect.element(page.getByText("Open below")).toBeVisible();
  await vi.waitUntil(() => byId("vt-edits").textContent.includes("Our summer"));
  expect(editing.transcript.mock.calls).toEqual([[{ runId: "run-8" }]]);
  expect(byId("vt-edits").querySelector("button")).toBeNull();
});

test("an edit that was kept out of Final Cut is opened there later, also a film", async () => {
  const film = { ...runOf("film-9", "Our summer", 9), hasWords: false, opensIn: "Final Cut Pro" };
  const talk = { ...runOf("run-8", "Harbour", 8), opensIn: "Final Cut Pro" };
  editing.list.mockResolvedValue({ ok: true, runs: [film, talk] });
  pushEvent({ type: "delivered", runId: "film-9" });
  await button("Open in Final Cut Pro: Our summer").click();
  await expect.poll(status).toBe("Opening it in Final Cut Pro.");
  await button("Open in Final Cut Pro").click();
  expect(editing.openProject.mock.calls).toEqual([[{ runId: "film-9" }], [{ runId: "run-8" }]]);
});

test("a film that is in Final Cut is seen again by its movie", async () => {
  const delivery = { import: "verified", gaps: [], movie: "Our summer.mov" };
  const film = { ...runOf("film-9", "Our summer", 9), hasWords: false, delivery };
  editing.list.mockResolvedValue({ ok: true, runs: [film, runOf("run-8", "Harbour", 8)] });
  pushEvent({ type: "delivered", runId: "film-9" });
  await button("Open the movie: Our summer").click();
  expect(editing.openMovie.mock.calls).toEqual([[{ runId: "film-9" }]]);
});

test("a movie exported from the Edit Studio is opened beside its edit, and an older version says so", async () => {
  const edit = { ...runOf("run-2", "Sails 2", 9), inEditor: true, savedMovie: true };
  const before = { ...runOf("run-9", "Sails", 8), older: true, savedMovie: true };
  editing.list.mockResolvedValue({ ok: true, runs: [edit, before, runOf("run-8", "Harbour", 7)] });
  editing.openMovie.mockClear();
  pushEvent({ type: "movie-saved", runId: "run-2" });
  await button("Open the movie: Sails 2").click();
  expect(editing.openMovie.mock.calls).toEqual([[{ runId: "run-2" }]]);
  const rows = [...byId("vt-edits").children].map(({ textContent }) => textContent);
  expect(rows.slice(0, 2)).toEqual([
    "Sails 2In the Edit StudioOpen the movieOpen in editor",
    "SailsEarlier versionOpen the movie",
  ]);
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
  pushEvent({ type: "delivered", runId: "run-6" });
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

test.each([
  { pane: "storyboard", panel: "sb-panel", read: editing.storyBoard },
  { pane: "broll", panel: "br-panel", read: editing.brollView },
])("a $pane pane that was still opening stays closed once the run goes on", async (it) => {
  const { pane, panel, read } = it;
  const late = deferred<unknown>();
  read.mockReturnValue(late.promise);
  pushEvent({ type: `${pane}-open`, runId: "film-1" });
  pushEvent({ type: "state", runId: "film-1", state: "running" });
  const row = { id: "B1", word: "boat" };
  late.resolve({ ...board(hashOf("a")), hash: hashOf("a"), rows: [row] });
  await new Promise((resolve) => setTimeout(resolve));
  expect(byId(panel).hidden).toBe(true);
});

test("the page is accessible", async () => {
  openStoryboard();
  await expect.element(page.getByText("Your song, 120 BPM · 1:00")).toBeVisible();
  const { violations } = await axe.run(byId("page-edits"));
  expect(violations.map(({ id, nodes }) => [id, nodes[0]?.html])).toEqual([]);
});

test("nothing of an account's edits stays for the next one", async () => {
  editing.list.mockResolvedValue({ ok: false, error: "unavailable" });
  push("auth:changed", { epoch: 2 });
  expect(byId("sb-panel").hidden).toBe(true);
  expect(byId("page-edits").innerText).not.toContain("Boat talk");
});
