import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import {
  button,
  editing,
  pushEvent,
  runOf,
  SAID,
  snapshotOf,
  status,
  useVideoEdits,
} from "#dev/test-kit/page/video-edits.chromium.ts";
import { deferred } from "#main/shared/async.ts";
import { byId } from "../../elements.ts";
import { videoEditsShow } from "./index.ts";

useVideoEdits();

/** Cuts the retakes, and asks for the next version. Its price is then on a card. */
async function askForVersion(runId: string): Promise<void> {
  await button("Cut retakes (1)").click();
  editing.applyOps.mockResolvedValue({ ok: true, revision: 2, runId });
  await button("Make r2").click();
  await vi.waitUntil(() => status()?.startsWith("Approve it on screen"));
}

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
  pushEvent({ type: "delivered", runId: "run-2" });
  await button("Show 3 cut words").click();
  expect(byId("vt-text").querySelector("[data-w='0']")?.textContent).toBe("So");
});

test("changes made while the next version is on its way outlast it", async () => {
  await askForVersion("run-2");
  byId("vt-text").focus();
  await userEvent.keyboard("{Home}{Delete}");
  editing.list.mockResolvedValue({
    ok: true,
    runs: [runOf("run-2", "Boat talk", 3), { ...runOf("run-1", "Boat talk", 2), older: true }],
  });
  pushEvent({ type: "delivered", runId: "run-2" });
  await expect.poll(status).toContain("newer version of this edit, without these changes");
  expect(byId("vt-pending").textContent).toContain("“So”");
  await button("Open: Boat talk").click();
  await vi.waitUntil(() => status() === "");
});

test("a version that failed can be made again, also if one of another edit was asked for since", async () => {
  await askForVersion("run-2");
  await expect.element(button("Make r2")).toBeDisabled();
  await button("Open: Harbour").click();
  await askForVersion("run-3");
  pushEvent({ type: "state", runId: "run-2", state: "failed" });
  await expect.element(button("Make r2")).toBeDisabled(); // this edit's own is still under way
  await button("Open: Boat talk").click();
  await expect.element(button("Make r2")).toBeEnabled();
  await button("Discard").click();
  pushEvent({ type: "state", runId: "run-3", state: "stopped" });
  await button("Open: Harbour").click();
  await expect.element(button("Make r2")).toBeEnabled();
  await button("Discard").click();
  await button("Open: Boat talk").click();
});

test.each([
  { name: "opens in place of its edit, also when it was carried on", isAway: false, open: "run-2" },
  { name: "leaves the edit open that the user has gone to", isAway: true, open: "run-0" },
])("a version that is delivered $name", async ({ isAway, open }) => {
  await askForVersion("run-2");
  if (isAway) {
    await button("Open: Harbour").click();
    await vi.waitUntil(() => status() === "");
  } else pushEvent({ type: "state", runId: "run-2", state: "failed" });
  const runs = [runOf("run-2", "Boat talk 2", 3), runOf("run-0", "Harbour", 1)];
  const before = { ...runOf("run-1", "Boat talk", 2), older: true };
  editing.list.mockResolvedValue({ ok: true, runs: [...runs, before] });
  editing.transcript.mockClear();
  pushEvent({ type: "delivered", runId: "run-2" });
  await vi.waitUntil(() => editing.transcript.mock.calls.length > 0);
  expect(editing.transcript.mock.calls).toEqual([[{ runId: open }]]);
  if (isAway) await button("Open: Boat talk 2").click();
});

test.each([
  { name: "changes left with an edit", isMade: false },
  { name: "changes made after a look at another edit", isMade: true },
])("$name are told of once it has a newer version", async ({ isMade }) => {
  if (isMade) {
    await askForVersion("run-7");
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
  pushEvent({ type: "delivered", runId: "run-7" });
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
    pushEvent({ type: "state", runId: "run-2", state: "stopped" });
    await button("Open: Boat talk").click();
    await expect.poll(() => byId("vt-pending").textContent).toBe(changes);
    await expect.element(button("Make r2")).toBeEnabled();
    await button("Discard").click();
  },
);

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
  pushEvent({ type: "delivered", runId: "run-0" }); // another edit is ready while the price waits
  await videoEditsShow(true);
  pushEvent({ type: "state", runId: "run-2", state: "stopped" });
  await expect.element(button("Make r2")).toBeEnabled();
  await button("Discard").click();
});

test.each([
  { keyboard: "an English keyboard", key: "z" },
  { keyboard: "a keyboard with Caps Lock on", key: "Z" },
  { keyboard: "a Russian keyboard", key: "я" },
  { keyboard: "a Greek keyboard", key: "ζ" },
])("Ctrl+Z takes the last cut back on $keyboard", async ({ key }) => {
  const press = (init: KeyboardEventInit) =>
    byId("vt-text").dispatchEvent(new KeyboardEvent("keydown", { bubbles: true, ...init }));
  const isCut = () => byId("vt-pending").textContent.includes("“So”");
  press({ key: "Home" });
  press({ key: "Delete" });
  await vi.waitUntil(isCut);
  press({ key, code: "KeyZ", ctrlKey: true });
  const isTakenBack = !isCut();
  byId("vt-discard").click();
  expect(isTakenBack).toBe(true);
});
