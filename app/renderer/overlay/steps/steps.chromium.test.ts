/*
 * Drives the overlay's guide in a real browser, with the test playing the main process: it pushes
 * scenes, clicks and narration ends, and answers the page's searches for controls. The page's
 * answers are read from the drawn ring, the step count and the reports it sends back. Time moves
 * only through elapse, so each test waits for a search or a double-click period to pass before it
 * looks. Reading the sent reports also empties them, so a later read shows only what is new.
 */
import { userEvent } from "vitest/browser";
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { useOverlayPage } from "#dev/test-kit/page/overlay-page.chromium.ts";
import { elapse } from "#dev/test-kit/page/page-time.ts";
import { DOUBLE_CLICK_MS } from "#page/lib/common/double-click.ts";
import { make } from "#page/lib/dom/make.ts";
import { startNarration } from "../caption/narration.ts";
import { startScenes } from "../intake/index.ts";
import { startControlReport } from "../selection/control-report.ts";
import { startPointer } from "../selection/pointer.ts";
import { startSteps } from "./index.ts";

const main = useOverlayPage([
  startControlReport,
  startPointer,
  startSteps,
  startNarration,
  startScenes,
]);
/** Where main finds each control now; one that is missing is not on the screen. */
const onScreen = new Map<string, { x: number; y: number; w: number; h: number }>();
/**
 * Answers the page's searches from onScreen. Tests replace it to delay, withhold or change a
 * reply. The reason matters: a control that is "not-found" is given up after some clicks, one that
 * is "off-screen" is waited for.
 */
const refresh = vi.fn(async ({ label }: { label: string }): Promise<object> => {
  const bounds = onScreen.get(label);
  return bounds ? { ok: true, bounds, role: "AXButton" } : { ok: false, reason: "not-found" };
});
beforeAll(() => {
  Object.assign(window.ov, { moxelRefreshTarget: refresh });
  // The buttons would slide in on real time.
  const style = ".moxel-walk-controls { animation: none !important }";
  document.head.append(make(document, "style", {}, style));
});
/** The page remembers when a button was last pressed, so its clock runs on from test to test. */
let pageMs = 0;
beforeEach(async () => {
  await elapse(pageMs);
  onScreen.set("Share", place(300));
});
afterEach(() => {
  // Taken at the end of the test, so that the next one starts at a later time than any press made
  // here.
  pageMs = performance.now();
  main.push("overlay:clear", undefined);
  // Empties the record, so that the report of this clearing isn't read by the next test.
  main.sent("overlayWalkStep");
  // Brings back the reply from onScreen and drops one-time replies that a test has not used up.
  refresh.mockReset();
  onScreen.clear();
});

/** Long enough for a step to find its control and draw its ring. */
const STEP_MS = 1400;
/**
 * The scene gives a place only for the token "t-Share". Any other label has to be found through
 * refresh, and so depends on onScreen.
 */
const step = (title: string, label = title): SceneBeat[] => [
  { kind: "step", text: title },
  { kind: "target", token: `t-${label}`, label },
];
const place = (x: number) => ({ x, y: 400, w: 200, h: 60 });
/**
 * The viewBox is twice the window, so two display pixels make one page pixel. Places in beats and
 * replies are in display pixels, while getBoundingClientRect gives page pixels.
 */
async function lead(...beats: SceneBeat[]): Promise<void> {
  main.push("overlay:show", {
    beats,
    viewBox: { w: 2 * window.innerWidth, h: 2 * window.innerHeight },
    axTargets: { "t-Share": { bounds: place(300), role: "AXButton", label: "Share" } },
  });
  await elapse(STEP_MS);
}
/**
 * A plain click ends a step that has a control. With refind it makes the page search again for a
 * control that it has not marked.
 */
const click = (how: { refind?: true } = {}) => main.push("overlay:walkthrough:advance", how);
/**
 * Looks the button up at each call, because the buttons are replaced from step to step and a kept
 * reference could be stale.
 */
const button = (name: string) => {
  const found = [
    ...document.querySelectorAll<HTMLButtonElement>(".moxel-walk-controls button"),
  ].find(({ textContent }) => textContent.includes(name));
  return found ?? expect.fail(`no ${name}`);
};
async function press(name: string): Promise<void> {
  button(name).click();
  await elapse(STEP_MS);
}
const count = () => document.querySelector(".moxel-walk-count")?.textContent;
/** The place of the step's ring, in the display's pixels. */
const ringAt = () => {
  const ring = document.querySelector(".moxel-mark")?.getBoundingClientRect();
  // Twice the ring's centre in page pixels is its centre in display pixels. For place(300) that is
  // 300 + 200 / 2 = 400. Rounding to 50 allows for a ring that is not drawn exactly around its
  // control.
  return ring && Math.round((2 * ring.x + ring.width) / 50) * 50;
};
const reports = () => main.sent("overlayWalkStep") as Record<string, unknown>[];

test("a step waits for its own control; what the click brings up is ringed next", async () => {
  await lead(...step("Share"), ...step("Send"), ...step("Close"));
  expect([ringAt(), count(), button("Back").disabled]).toEqual([400, "1 / 3", true]);
  expect(reports().at(-1)).toMatchObject({ live: true, index: 0, speaking: false });

  // Put there only now, as if the click on Share had brought it up.
  onScreen.set("Send", place(900));
  click();
  click(); // the second half of a double click
  await elapse(STEP_MS);
  // 2 / 3 and not 3 / 3: the second click, coming at once, was not taken for a click on Send.
  expect([ringAt(), count()]).toEqual([1000, "2 / 3"]);
  expect(reports()).toContainEqual(
    expect.objectContaining({ index: 1, target: { x: 1000, y: 430 }, hitRadius: 100 }),
  );
});

test("the user goes back and forward manually, and Done clears everything", async () => {
  onScreen.set("Send", place(900));
  await lead(...step("Share"), ...step("Send"));
  for (const [name, at] of [
    ["Next", 1000],
    ["Back", 400],
    ["Next", 1000],
  ] as const) {
    await press(name);
    expect(ringAt()).toBe(at);
  }
  button("Done").click();
  expect(document.querySelector("#overlay-root")?.childElementCount).toBe(0);
  expect(reports().at(-1)).toEqual({ live: false, done: true });
});

test("words and a point beside a control that is covered wait for it, and go where it is then", async () => {
  onScreen.clear();
  const { x, y } = place(300);
  await lead(
    ...step("Print"),
    ...step("Share"),
    { kind: "text", x, y: y + 120, text: "here" },
    { kind: "point", x: x + 100, y: y + 30, label: "Share", grounded: true, key: "share" },
  );
  const drawn = () => document.querySelectorAll(".moxel-note, .moxel-point-svg").length;
  expect(reports().at(-1)).toMatchObject({ index: 0 });
  // Replaces the reply for all controls. Share is known to exist but can't be seen, so its step
  // begins without a mark.
  refresh.mockResolvedValue({ ok: false, reason: "off-screen" });
  click();
  await elapse(STEP_MS);
  expect(reports().at(-1)).toMatchObject({ index: 1, unmarked: true });
  // Three such clicks would give up a control that is "not-found". One that is covered keeps its
  // step, and its note and point stay undrawn.
  for (let clicks = 0; clicks < 3; clicks++) {
    click({ refind: true }); // in the dialog that covers it
    await elapse(600);
  }
  expect([count(), drawn()]).toEqual(["2 / 2", 0]);

  refresh.mockResolvedValue({ ok: true, bounds: place(900), role: "AXButton" });
  await elapse(5000);
  // The note was meant for x 300, where Share was at first. Share is now 600 further right, so the
  // note belongs at 900 display pixels, which is 450 page pixels. Left unmoved, it would be at
  // about 150.
  expect(document.querySelector(".moxel-note")?.getBoundingClientRect().left).toBeGreaterThan(430);
});

test("the end of the last step also ends the search for a control that is covered", async () => {
  const covered = { ok: false, reason: "off-screen" };
  // Replies after 10 ms instead of at once, so the guide can end while a search is still under
  // way.
  refresh.mockImplementation(() => new Promise((done) => setTimeout(done, 10, covered)));
  await lead(...step("Print"), ...step("Share"));
  expect(reports().at(-1)).toMatchObject({ index: 0 });
  click();
  await elapse(STEP_MS);
  expect(reports().at(-1)).toMatchObject({ index: 1, unmarked: true });
  click();
  // The reports were emptied by the read before the click, so this is all that the last click has
  // sent.
  expect(reports()).toEqual([{ live: false, done: true }]);
  // Lets a reply that is still due arrive before the calls are cleared. After that, ten seconds
  // must pass without a new search.
  await elapse(100);
  refresh.mockClear();
  await elapse(10_000);
  expect(refresh).not.toHaveBeenCalled();
});

test("counts a press once, whether relayed by the main process, direct, or both", async () => {
  const names = ["Share", "Send", "Print", "Close", "Quit"];
  for (const [i, name] of names.entries()) onScreen.set(name, place(300 * (i + 1)));
  // The main process names the pressed button by its id. The id is read at the time of the press,
  // as Next is a new button after a step.
  const relay = () => main.push("overlay:ctl-click", { id: `dom:${button("Next").id}` });
  const direct = () => userEvent.click(button("Next"));
  // Not awaited, because the press below must come 100 ms after the scene, long before the step is
  // settled.
  void lead(...names.flatMap((name) => step(name)));
  await elapse(100);
  relay(); // the button has only just appeared, so the press is ignored
  await elapse(STEP_MS);
  expect([ringAt(), count()]).toEqual([400, "1 / 5"]);

  // Each row gives the step reached and the two copies of one press. The first copy must move on,
  // the second must not. Controls are 300 apart, so step 2 has its ring at 300 * 2 + 100 = 700.
  for (const [at, first, second] of [
    [2, relay, direct],
    [3, direct, relay],
    [4, relay, () => {}],
  ] as const) {
    await first();
    await elapse(STEP_MS);
    expect([ringAt(), count()]).toEqual([300 * at + 100, `${at} / 5`]);
    await second();
    expect(count()).toBe(`${at} / 5`);
    // Waits out the double-click period, or the next press would be ignored as the second half of
    // this one.
    await elapse(DOUBLE_CLICK_MS);
  }

  // The last press was released over a replaced button, so its direct copy never comes.
  document.dispatchEvent(new PointerEvent("pointerup"));
  await elapse(0);
  // If the page still waited for the copy of the last relayed press, it would take this one for it
  // and stay at 4 / 5.
  await direct();
  expect(count()).toBe("5 / 5");
});

test("Next works while a missing control is being searched for", async () => {
  onScreen.clear();
  await lead(...step("Print"), ...step("Share"));
  expect(reports().at(-1)).toMatchObject({ unmarked: true });
  // This promise never settles, so Next can only work if it does not wait for the search.
  refresh.mockClear().mockReturnValueOnce(new Promise(() => {})); // the vision fallback is slow
  click({ refind: true });
  await elapse(500);
  expect(refresh).toHaveBeenCalled();
  button("Next").click();
  expect(count()).toBe("2 / 2");
});

test("a step whose control takes long to find is led all the same, and marked late", async () => {
  // Only the first search is slow. At 1400 + 5000 ms its reply is still out and there is no ring;
  // 5000 ms later it has come, and the ring is at 700 + 100 = 800.
  refresh.mockImplementationOnce(
    () =>
      new Promise((done) =>
        setTimeout(done, 10_000, { ok: true, bounds: place(700), role: "AXButton" }),
      ),
  );
  await lead(...step("Print"), ...step("Share"));
  await elapse(5000);
  expect([reports().at(-1), ringAt()]).toMatchObject([{ unmarked: true }, undefined]);
  await elapse(5000);
  expect(ringAt()).toBe(800);
  expect(reports()).toContainEqual(expect.objectContaining({ target: { x: 800, y: 430 } }));
});

test("a click during the unprompted search still gets a search of its own", async () => {
  onScreen.clear();
  await lead(...step("Print"), ...step("Share"));
  expect(reports().at(-1)).toMatchObject({ unmarked: true });
  let endSearch: ((reply: object) => void) | undefined;
  // Keeps the reply of the search that the page starts by itself, so the test decides when that
  // search ends.
  refresh.mockClear().mockReturnValueOnce(new Promise((done) => (endSearch = done)));
  // The click has to fall into a search that is already running, so time moves on in small parts
  // until the page has asked.
  while (refresh.mock.calls.length === 0) await elapse(100);
  onScreen.set("Print", place(700)); // the click opens the menu, after the screen was read
  click({ refind: true });
  // The running search ends without a result although Print is there by now. Only a search made
  // for the click can still find it.
  endSearch?.({ ok: false });
  await elapse(STEP_MS);
  expect(ringAt()).toBe(800);
});

test("a control that is not there yet is looked for after each click, and given up in the end", async () => {
  onScreen.clear();
  await lead(...step("Print"), ...step("Share"));
  expect(reports().at(-1)).toMatchObject({ unmarked: true, index: 0 });
  onScreen.set("Print", place(700));
  click({ refind: true });
  await elapse(STEP_MS);
  expect(ringAt()).toBe(800);
  expect(reports()).toContainEqual(expect.objectContaining({ target: { x: 800, y: 430 } }));

  onScreen.clear();
  await lead(...step("Nowhere"), ...step("Share"));
  expect(reports().at(-1)).toMatchObject({ unmarked: true });
  // The first two clicks leave the step waiting, and the third gives up its control and moves on.
  // The 600 ms between them keep them from being taken for double clicks.
  for (const at of ["1 / 2", "1 / 2", "2 / 2"]) {
    click({ refind: true });
    await elapse(600);
    expect(count()).toBe(at);
  }
});

test("the second half of a double-click on Next does not land on the Done that has replaced it", async () => {
  onScreen.set("Send", place(900));
  await lead(...step("Share"), ...step("Send"));
  button("Next").click();
  // Comes at the same moment as the press of Next, and is ignored. So is the one a millisecond
  // before the double-click period ends; the press after that counts.
  button("Done").click();
  await elapse(DOUBLE_CLICK_MS - 1);
  button("Done").click();
  expect(count()).toBe("2 / 2");
  await elapse(STEP_MS);
  expect(ringAt()).toBe(1000);
  button("Done").click();
  expect(count()).toBeUndefined();
});

test("the second half of a double-click on Done does not reach the app beneath", async () => {
  onScreen.set("Send", place(900));
  await lead(...step("Share"), ...step("Send"));
  click();
  await elapse(STEP_MS);
  // Drops what was sent while the guide was led, so that only the effect of Done is read below.
  main.sent("overlayPointerSolid");
  await userEvent.click(button("Done"));
  await elapse(DOUBLE_CLICK_MS - 1);
  // The controls are gone at once, but the overlay keeps taking the pointer until the period is
  // over, and only then lets clicks through.
  expect([count(), main.sent("overlayPointerSolid")]).toEqual([undefined, [true]]);
  await elapse(1);
  expect(main.sent("overlayPointerSolid")).toEqual([false]);
});

test("a step shows its own words, and one without a control moves on once it is said", async () => {
  // Hidden captions can remain in the document, so only the visible ones are compared.
  const words = () =>
    [...document.querySelectorAll(".moxel-overlay-step, .moxel-overlay-narrate")]
      .filter((it) => it.checkVisibility())
      .map(({ textContent }) => textContent);
  // Reports the end of the line that was sent last, by its id. The wait is double, as the guide
  // has to move on and then draw the next ring.
  const endLine = async () => {
    main.push("overlay:narrate-done", main.sent("overlayNarrate").at(-1) as { id: number });
    await elapse(2 * STEP_MS);
  };
  const told = (text: string): SceneBeat[] => [
    { kind: "step", text: "Read" },
    { kind: "narrate", text },
  ];
  await lead(...told("Look first."), ...step("Open the sheet", "Share"), ...told("That is all."));
  expect(words()).toEqual(["Look first."]);
  click(); // this step has no control to click
  // Neither moved on nor cut short: a step without a control ends with its narration, not with a
  // click.
  expect([count(), reports().at(-1)?.["speaking"]]).toEqual(["1 / 3", true]);
  await endLine();
  expect([words(), ringAt()]).toEqual([["Open the sheet"], 400]);
  click();
  await elapse(STEP_MS);
  expect(words()).toEqual(["That is all."]);
  await endLine();
  expect(reports().at(-1)).toEqual({ live: false, done: true });
});
