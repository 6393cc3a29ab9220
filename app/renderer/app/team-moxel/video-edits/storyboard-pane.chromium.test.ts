import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import {
  board,
  button,
  editing,
  hashOf,
  openStoryboard,
  pushEvent,
  shot,
  status,
  useVideoEdits,
} from "#dev/test-kit/page/video-edits.chromium.ts";
import { deferred } from "#main/shared/async.ts";
import { byId } from "../../elements.ts";

useVideoEdits();

test("only the storyboard on screen can be made into a film", async () => {
  // Some shots have no picture, however often they are asked for.
  const src = "data:image/jpeg;base64,/9j/";
  const tiles = { A1: { sheet: "s1", box: [0, 0, 320, 180] } };
  editing.storyThumbs.mockResolvedValue({ ok: true, sheets: { s1: { src } }, tiles });
  editing.storyBoard.mockResolvedValue(board(hashOf("a")));
  pushEvent({ type: "storyboard-open", runId: "film-1" });
  await expect.element(page.getByText("Your song, 120 BPM · 1:00")).toBeVisible();
  const newer = deferred<unknown>();
  editing.storyBoard.mockReturnValue(newer.promise);
  pushEvent({ type: "storyboard", runId: "film-1", hash: hashOf("b") });
  const make = button("Make it: the film from this storyboard");
  await expect.element(make).toBeDisabled();
  newer.resolve(board(hashOf("b")));
  await expect.element(make).toBeEnabled();
  editing.storyApprove.mockResolvedValue({ ok: true });
  await make.click();
  expect(editing.storyApprove.mock.calls).toEqual([[{ runId: "film-1", hash: hashOf("b") }]]);
  pushEvent({ type: "state", runId: "film-1", state: "running" });
  expect([byId("sb-panel").hidden, status()]).toEqual([true, "Making your film."]);
});

test("why a change to the storyboard was refused stays on screen", async () => {
  openStoryboard();
  const length = page.getByRole("combobox").first();
  await expect.element(length).toBeVisible();
  editing.storyOps.mockImplementation(async () => {
    pushEvent({ type: "storyboard", runId: "film-1", hash: hashOf("a") }); // it waits again
    return { ok: false, why: "no shot is that long" };
  });
  const reads = editing.storyBoard.mock.calls.length;
  await userEvent.selectOptions(length, length.element().querySelectorAll("option")[1] ?? "");
  await vi.waitUntil(() => editing.storyBoard.mock.calls.length > reads);
  await new Promise((resolve) => setTimeout(resolve, 100)); // the read ends
  expect(byId("sb-status").textContent).toBe("No shot is that long.");
  pushEvent({ type: "state", runId: "film-1", state: "running" });
});

test("a storyboard that is too long for the page says so, and a shorter one is shown", async () => {
  const long = board(hashOf("a"));
  const tiles = Array.from({ length: 121 }, (_, at) => shot(`L${at}`));
  long.board.rows = [{ chapter: "c1", title: "Morning", tiles }];
  openStoryboard(long);
  await vi.waitUntil(() => status()?.startsWith("This storyboard is too long to show here."));
  editing.storyBoard.mockResolvedValue(board(hashOf("b")));
  pushEvent({ type: "storyboard", runId: "film-1", hash: hashOf("b") });
  await expect.element(button("Make it: the film from this storyboard")).toBeEnabled();
  expect(status()).toBe("");
  pushEvent({ type: "state", runId: "film-1", state: "running" });
});

test("a changed storyboard keeps the focus, and the list of what was left out open", async () => {
  openStoryboard();
  await expect.element(page.getByText("Left out (5)")).toBeVisible();
  editing.storyOps.mockImplementation(async () => {
    const changed = board(hashOf("b"));
    changed.board.skipped.shift(); // the shot that is added back
    editing.storyBoard.mockResolvedValue(changed);
    pushEvent({ type: "storyboard", runId: "film-1", hash: hashOf("b") });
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
  pushEvent({ type: "state", runId: "film-1", state: "running" });
});

test("a second change to a storyboard is not lost while the first one is worked out", async () => {
  const solved = deferred<unknown>();
  editing.storyOps.mockReturnValue(solved.promise);
  openStoryboard();
  const leaveOut = (number: number) => button(`Morning, shot ${number}: leave out`);
  await leaveOut(1).click();
  // Either the page takes no other change meanwhile, and shows it, or it makes this one next.
  const second = leaveOut(2).element();
  const isRefused = second instanceof HTMLButtonElement && second.disabled;
  if (second instanceof HTMLButtonElement) second.click();
  solved.resolve({ ok: true });
  const sent = () => JSON.stringify(editing.storyOps.mock.calls);
  if (!isRefused) await expect.poll(sent).toContain('"A2"');
});
