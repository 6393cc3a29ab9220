import { page as browser, userEvent } from "vitest/browser";
import { afterEach, beforeAll, expect, test, vi } from "vitest";
import "../../look/tokens.css";
import "../../look/say.css";
import "../overlay.css";
import "../acts/acts.css";
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { type OverlayBridge, openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { DOUBLE_CLICK_MS } from "#page/lib/common/double-click.ts";
import { startNarration } from "../caption/narration.ts";
import { startScenes } from "../intake/index.ts";
import { startControlReport } from "../selection/control-report.ts";
import { startPointer } from "../selection/pointer.ts";
import { startSteps } from "./index.ts";

let main: OverlayBridge;
/** The page's time, in tests that press its buttons: presses less than half a second apart are a double-click. */
let now = 0;
/** Where main finds each control now; one that is missing is not on the screen. */
const onScreen = new Map<string, { x: number; y: number; w: number; h: number }>();
const refresh = vi.fn(async ({ label }: { label: string }): Promise<object> => {
  const bounds = onScreen.get(label);
  return bounds ? { ok: true, bounds, role: "AXButton" } : { ok: false, reason: "not-found" };
});

beforeAll(async () => {
  await browser.viewport(1280, 800);
  document.body.innerHTML = '<div id="overlay-root"></div>';
  main = openOverlayBridge();
  Object.assign(window.ov, { moxelRefreshTarget: refresh });
  startControlReport();
  startPointer();
  startSteps();
  startNarration();
  startScenes();
});
afterEach(() => {
  vi.useRealTimers();
  main.push("overlay:clear", undefined);
  main.sent("overlayWalkStep");
  refresh.mockReset();
});

const step = (title: string, label = title): SceneBeat[] => [
  { kind: "step", text: title },
  { kind: "target", token: `t-${label}`, label },
];
const place = (x: number) => ({ x, y: 400, w: 200, h: 60 });
function lead(...beats: SceneBeat[]): void {
  main.push("overlay:show", {
    beats,
    viewBox: { w: 2 * window.innerWidth, h: 2 * window.innerHeight },
    axTargets: { "t-Share": { bounds: place(300), role: "AXButton", label: "Share" } },
  });
}
function holdClock(): void {
  now += 10_000;
  vi.spyOn(performance, "now").mockImplementation(() => now);
}
const button = (name: string) => {
  const found = [
    ...document.querySelectorAll<HTMLButtonElement>(".moxel-walk-controls button"),
  ].find(({ textContent }) => textContent.includes(name));
  if (!found) throw new Error(`no ${name}`);
  return found;
};
const count = () => document.querySelector(".moxel-walk-count")?.textContent;
const ring = () => document.querySelector(".moxel-mark")?.getBoundingClientRect();
const reports = () => main.sent("overlayWalkStep") as Record<string, unknown>[];

test("a step waits for its own control; what the click brings up is ringed next", async () => {
  lead(...step("Share"), ...step("Send"), ...step("Close"));
  await expect.poll(ring).toBeTruthy();
  expect([count(), button("Back").disabled]).toEqual(["1 / 3", true]);
  await expect
    .poll(() => reports().at(-1))
    .toMatchObject({ live: true, index: 0, speaking: false });

  onScreen.set("Send", place(900));
  main.push("overlay:walkthrough:advance", {});
  main.push("overlay:walkthrough:advance", {}); // the second half of a double click
  await expect.poll(() => ring()?.left).toBeGreaterThan(430);
  expect(count()).toBe("2 / 3");
  expect(reports()).toContainEqual(
    expect.objectContaining({ index: 1, target: { x: 1000, y: 430 }, hitRadius: 100 }),
  );
});

test("the user goes back and forward manually, and Done clears everything", async () => {
  holdClock();
  onScreen.set("Share", place(300)).set("Send", place(900));
  lead(...step("Share"), ...step("Send"));
  await expect.poll(ring).toBeTruthy();
  button("Next").click();
  await expect.poll(() => ring()?.left).toBeGreaterThan(430);
  now += 500;
  button("Back").click();
  await expect.poll(() => ring()?.left).toBeLessThan(430);
  now += 500;
  button("Next").click();
  await expect.poll(() => ring()?.left).toBeGreaterThan(430);
  now += 500;
  button("Done").click();
  expect(document.querySelector("#overlay-root")?.childElementCount).toBe(0);
  expect(reports().at(-1)).toEqual({ live: false, done: true });
});

test("words and a point beside a control that is covered wait for it, and go where it is then", async () => {
  onScreen.clear();
  const { x, y } = place(300);
  lead(
    ...step("Print"),
    ...step("Share"),
    { kind: "text", x, y: y + 120, text: "here" },
    { kind: "point", x: x + 100, y: y + 30, label: "Share", grounded: true, key: "share" },
  );
  const drawn = () => document.querySelectorAll(".moxel-note, .moxel-point-svg").length;
  await expect.poll(() => reports().at(-1)).toMatchObject({ index: 0 });
  refresh.mockResolvedValue({ ok: false, reason: "off-screen" });
  main.push("overlay:walkthrough:advance", {});
  await expect.poll(() => reports().at(-1)).toMatchObject({ index: 1, unmarked: true });
  for (let clicks = 0; clicks < 3; clicks++) {
    main.push("overlay:walkthrough:advance", { refind: true }); // in the dialog that covers it
    await new Promise((done) => setTimeout(done, 600));
  }
  expect([count(), drawn()]).toEqual(["2 / 2", 0]);

  refresh.mockResolvedValue({ ok: true, bounds: place(900), role: "AXButton" });
  const note = () => document.querySelector(".moxel-note")?.getBoundingClientRect().left;
  await expect.poll(note).toBeGreaterThan(430);
});

test("the end of the last step also ends the search for a control that is covered", async () => {
  refresh.mockImplementation(
    () => new Promise((done) => setTimeout(done, 10, { ok: false, reason: "off-screen" })),
  );
  lead(...step("Print"), ...step("Share"));
  await expect.poll(() => reports().at(-1)).toMatchObject({ index: 0 });
  main.push("overlay:walkthrough:advance", {});
  await expect.poll(() => reports().at(-1)).toMatchObject({ index: 1, unmarked: true });
  main.push("overlay:walkthrough:advance", {});
  expect(reports()).toEqual([{ live: false, done: true }]);
  await new Promise((done) => setTimeout(done, 100));
  refresh.mockClear();
  await new Promise((done) => setTimeout(done, 100));
  expect(refresh).not.toHaveBeenCalled();
});

test("counts a press once, whether relayed by the main process, direct, or both", async () => {
  holdClock();
  const names = ["Share", "Send", "Print", "Close", "Quit"];
  for (const [i, name] of names.entries()) onScreen.set(name, place(300 * (i + 1)));
  const relay = () => main.push("overlay:ctl-click", { id: `dom:${button("Next").id}` });
  const click = () => userEvent.click(button("Next"));
  /** Waits until that step is drawn and its buttons have settled and been reported. */
  async function stands(at: number): Promise<void> {
    await expect.poll(() => ring()?.left).toBeGreaterThan(150 * at - 20);
    await Promise.all(document.getAnimations().map(({ finished }) => finished));
    await new Promise(requestAnimationFrame);
    await new Promise((done) => setTimeout(done));
    expect(count()).toBe(`${at} / 5`);
  }
  lead(...names.flatMap((name) => step(name)));
  await stands(1);
  relay(); // the button has only just appeared, so the press is ignored
  expect(count()).toBe("1 / 5");

  for (const [at, first, second] of [
    [2, relay, click],
    [3, click, relay],
    [4, relay, () => {}],
  ] as const) {
    now += 400;
    await first();
    await stands(at);
    now += 400;
    await second();
    expect(count()).toBe(`${at} / 5`);
  }

  // The last press was released over a replaced button, so its direct copy never comes.
  document.dispatchEvent(new PointerEvent("pointerup"));
  now += 500;
  await click();
  expect(count()).toBe("5 / 5");
});

test("Next works while a missing control is being searched for", async () => {
  holdClock();
  onScreen.clear();
  lead(...step("Print"), ...step("Share"));
  await expect.poll(() => reports().at(-1)).toMatchObject({ unmarked: true });
  refresh.mockClear().mockReturnValueOnce(new Promise(() => {})); // the vision fallback is slow
  main.push("overlay:walkthrough:advance", { refind: true });
  await expect.poll(() => refresh).toHaveBeenCalled();
  button("Next").click();
  expect(count()).toBe("2 / 2");
});

test("a step whose control takes long to find is led all the same, and marked late", async () => {
  onScreen.clear();
  let endSearch: ((reply: object) => void) | undefined;
  refresh.mockReturnValueOnce(new Promise((done) => (endSearch = done)));
  lead(...step("Print"), ...step("Share"));
  await expect.poll(() => reports().at(-1), { timeout: 15_000 }).toMatchObject({ unmarked: true });
  expect(ring()).toBeUndefined();
  endSearch?.({ ok: true, bounds: place(700), role: "AXButton" });
  await expect.poll(ring).toBeTruthy();
  expect(reports()).toContainEqual(expect.objectContaining({ target: { x: 800, y: 430 } }));
});

test("a click during the unprompted search still gets a search of its own", async () => {
  onScreen.clear();
  lead(...step("Print"), ...step("Share"));
  await expect.poll(() => reports().at(-1)).toMatchObject({ unmarked: true });
  let endSearch: ((reply: object) => void) | undefined;
  refresh.mockClear().mockReturnValueOnce(new Promise((done) => (endSearch = done)));
  await expect.poll(() => refresh).toHaveBeenCalled();
  onScreen.set("Print", place(700)); // the click opens the menu, after the screen was read
  main.push("overlay:walkthrough:advance", { refind: true });
  endSearch?.({ ok: false });
  await expect.poll(ring).toBeTruthy();
});

test("a control that is not there yet is looked for after each click, and given up in the end", async () => {
  onScreen.clear();
  lead(...step("Print"), ...step("Share"));
  await expect.poll(() => reports().at(-1)).toMatchObject({ unmarked: true, index: 0 });
  onScreen.set("Print", place(700));
  main.push("overlay:walkthrough:advance", { refind: true });
  await expect.poll(ring).toBeTruthy();
  expect(reports()).toContainEqual(expect.objectContaining({ target: { x: 800, y: 430 } }));

  onScreen.clear();
  lead(...step("Nowhere"), ...step("Share"));
  await expect.poll(() => reports().at(-1)).toMatchObject({ unmarked: true });
  onScreen.set("Share", place(300));
  refresh.mockClear();
  const clickElsewhere = () => main.push("overlay:walkthrough:advance", { refind: true });
  await expect.poll(() => (clickElsewhere(), count())).toBe("2 / 2");
  const looks = refresh.mock.calls.filter(([{ label }]) => label === "Nowhere");
  expect(looks.length).toBeGreaterThanOrEqual(3);
});

test("the second half of a double-click on Next does not land on the Done that has replaced it", async () => {
  holdClock();
  onScreen.set("Send", place(900));
  lead(...step("Share"), ...step("Send"));
  await expect.poll(ring).toBeTruthy();
  button("Next").click();
  button("Done").click();
  expect(count()).toBe("2 / 2");
  await expect.poll(() => ring()?.left).toBeGreaterThan(430);
  now += 250;
  button("Done").click();
  expect(count()).toBe("2 / 2");
  now += 250;
  button("Done").click();
  expect(count()).toBeUndefined();
});

test("the second half of a double-click on Done does not reach the app beneath", async () => {
  holdClock();
  onScreen.set("Send", place(900));
  lead(...step("Share"), ...step("Send"));
  await expect.poll(ring).toBeTruthy();
  main.push("overlay:walkthrough:advance", {});
  await expect.poll(() => ring()?.left).toBeGreaterThan(430);
  main.sent("overlayPointerSolid");
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  await userEvent.click(button("Done"));
  vi.advanceTimersByTime(DOUBLE_CLICK_MS - 1);
  expect([count(), main.sent("overlayPointerSolid")]).toEqual([undefined, [true]]);
  vi.advanceTimersByTime(1);
  expect(main.sent("overlayPointerSolid")).toEqual([false]);
});

test("a step shows its own words, and one without a control moves on once it is said", async () => {
  const words = () =>
    [...document.querySelectorAll(".moxel-overlay-step, .moxel-overlay-narrate")]
      .filter((it) => it.checkVisibility())
      .map(({ textContent }) => textContent);
  const endLine = () =>
    main.push("overlay:narrate-done", main.sent("overlayNarrate").at(-1) as { id: number });
  const told = (text: string): SceneBeat[] => [
    { kind: "step", text: "Read" },
    { kind: "narrate", text },
  ];
  onScreen.set("Share", place(300));
  lead(...told("Look first."), ...step("Open the sheet", "Share"), ...told("That is all."));
  await expect.poll(words).toEqual(["Look first."]);
  main.push("overlay:walkthrough:advance", {}); // this step has no control to click
  expect([count(), reports().at(-1)?.["speaking"]]).toEqual(["1 / 3", true]);
  endLine();
  await expect.poll(ring).toBeTruthy();
  expect(words()).toEqual(["Open the sheet"]);
  main.push("overlay:walkthrough:advance", {});
  await expect.poll(words).toEqual(["That is all."]);
  endLine();
  await expect.poll(() => reports().at(-1)).toEqual({ live: false, done: true });
});
