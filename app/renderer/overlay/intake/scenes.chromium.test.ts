import { afterEach, beforeAll, describe, expect, test, vi } from "vitest";
import { page as browser } from "vitest/browser";
import "../../look/tokens.css";
import "../../look/say.css";
import "../overlay.css";
import type { OverlayShow, PageMap, SceneBeat } from "#bridge/types/overlay.ts";
import { type OverlayBridge, openOverlayBridge } from "#dev/test-kit/page/overlay-bridge.ts";
import { elapse, setReducedMotion, useFakePageTime } from "#dev/test-kit/page/page-time.ts";
import { api } from "../bridge.ts";
import { startNarration } from "../caption/narration.ts";
import { startInsets } from "../coordinates.ts";
import { startCursor } from "../cursor/index.ts";
import { cursorPivot } from "../cursor/node.ts";
import { pieces } from "../registry.ts";
import { page } from "../page-state.ts";
import { placedBoxes } from "../paint/placed-boxes.ts";
import { startResident } from "../resident/index.ts";
import { SCENE_HOLD } from "../scene/index.ts";
import { mountedScene } from "../scene/layer.ts";
import { startModules } from "../start-modules.ts";
import { startScenes } from "./index.ts";

let main: OverlayBridge;
const root = document.createElement("div");
root.id = "overlay-root";

useFakePageTime();
beforeAll(async () => {
  await browser.viewport(1280, 800);
  document.body.append(root);
  main = openOverlayBridge();
  startInsets();
  startNarration();
  startScenes();
  startCursor();
  startResident();
  main.push("overlay:resident", { here: true });
  main.push("overlay:rest", { asleep: true }); // the idle day has timers of its own
});
afterEach(async () => {
  main.push("overlay:speech-end", { gen: 0 });
  main.push("overlay:clear", undefined);
  main.sent("overlayNarrate");
  vi.restoreAllMocks();
  await setReducedMotion(false);
});

/** Long enough to fly to a small shape, trace it and step aside. */
const DRAW_MS = 3500;

const line = (text: string): SceneBeat => ({ kind: "narrate", text });
const ring = (x: number, label = ""): SceneBeat => ({
  kind: "shape",
  shape: "circle",
  coords: [
    [x, 600],
    [x + 80, 600],
  ],
  label,
});
const pointAt = (x: number, y: number, label: string): SceneBeat => ({
  kind: "point",
  x,
  y,
  label,
});
function show(beats: SceneBeat[], more: Partial<OverlayShow> = {}): void {
  const viewBox = { w: 2560, h: 1600 };
  main.push("overlay:show", { beats, viewBox, spoken: true, lane: "teach", ...more });
}

const find = (selector: string) => root.querySelector<HTMLElement>(selector);
const strokes = () => [...root.querySelectorAll<SVGGeometryElement>("[data-armed]")];
/** The centres of the rings painted so far, to the nearest 100 pixels. */
function rings(): number[] {
  const centres = strokes()
    .map((stroke) => stroke.getBBox())
    .map(({ x, width }) => x + width / 2);
  return [...new Set(centres.map((x) => Math.round(x / 100) * 100))];
}
function nib() {
  const node = root.querySelector<SVGGElement>(".moxel-point-cursor");
  return node && cursorPivot(node);
}
const isAway = () => document.querySelector(".moxel-resident-away") !== null;
interface Line {
  id?: number;
  text: string;
  prefetch?: true;
}
const sentLines = () => main.sent("overlayNarrate") as Line[];
const said = () => sentLines().filter(({ prefetch }) => !prefetch);
const texts = (lines: Line[]) => lines.map(({ text }) => text);

describe("playing a lesson", () => {
  test("says each line with its own ink, and has the next one rendered ahead", async () => {
    show([line("First."), ring(300), line("Second."), ring(700)]);
    await elapse(DRAW_MS);
    const [first, ...others] = sentLines();
    expect([first?.text, others]).toEqual(["First.", [{ text: "Second.", prefetch: true }]]);
    expect(rings()).toEqual([300]);
    expect(find(".moxel-point-svg.moxel-talking")).not.toBeNull();

    main.push("overlay:narrate-done", { id: first?.id });
    await elapse(DRAW_MS);
    expect([texts(said()), rings()]).toEqual([["Second."], [300, 700]]);
    expect(find(".moxel-overlay-narrate")).toBeNull();
  });

  test.each([
    ["x".repeat(100), 15_000],
    ["直".repeat(50), 21_500],
  ])("goes on at a line's deadline when the main process never answers", async (first, ms) => {
    show([line(first), line("Second.")]);
    await elapse(ms - 10);
    expect(said()).toHaveLength(1);
    await elapse(20);
    expect(texts(said())).toEqual(["Second."]);
  });

  test("Moxel gets up from home, the ink ends at the nib, and the label waits for the line", async () => {
    show([ring(300, "Here")]);
    await elapse(0);
    expect([isAway(), (nib()?.x ?? 0) > 2300]).toEqual([true, true]);
    await elapse(1600);
    const stroke = strokes().find(({ style }) => style.visibility === "visible");
    const drawn = Number.parseFloat(stroke?.style.strokeDasharray ?? "");
    const tip = stroke?.getPointAtLength(drawn * stroke.getTotalLength());
    expect([drawn > 0, drawn < 1]).toEqual([true, true]);
    expect(nib()).toEqual({ x: expect.closeTo(tip?.x ?? 0, 0), y: expect.closeTo(tip?.y ?? 0, 0) });
    const labelShows = () => find(".moxel-ink-chip")?.checkVisibility({ visibilityProperty: true });
    expect(labelShows()).toBe(false);

    await elapse(DRAW_MS);
    expect([labelShows(), find(".moxel-point-cursor--drawing")]).toEqual([true, null]);
    const body = find(".moxel-point-cursor .moxel-head")?.getBoundingClientRect();
    const label = find(".moxel-ink-chip")?.getBoundingClientRect();
    expect(body && label && overlap(body, label)).toBe(false);
  });

  test("a step replaces the one before it, and Moxel stays out", async () => {
    const step: SceneBeat = { kind: "step", text: "" };
    show([step, ring(300), step, ring(700)]);
    await elapse(DRAW_MS);
    const node = find(".moxel-point-cursor");
    expect(rings()).toEqual([300]);
    await elapse(DRAW_MS);
    expect([rings(), find(".moxel-point-cursor") === node]).toEqual([[700], true]);
  });

  test("with reduced motion everything appears at once", async () => {
    await setReducedMotion(true);
    show([ring(300, "Best month"), ring(700), { kind: "text", x: 60, y: 400, text: "share it" }]);
    await elapse(0);
    expect(rings()).toEqual([300, 700]);
    expect(strokes().filter(({ style }) => style.visibility === "hidden")).toEqual([]);
    expect(root.getAnimations({ subtree: true })).toEqual([]);
  });

  test("keeps drawing in a hidden window, which gets no frames", async () => {
    vi.spyOn(window, "requestAnimationFrame").mockReturnValue(0);
    show([ring(300), ring(700)]);
    await elapse(2 * DRAW_MS);
    expect(rings()).toEqual([300, 700]);
  });
});

describe("a streaming reply", () => {
  const lesson = [line("First."), ring(300), line("Second."), ring(700)];
  const stream = () => lesson.forEach((beat, at) => show([beat], { append: at > 0 }));

  test.each([
    { name: "repeats what streamed", last: lesson, first: 300 },
    { name: "moved a shape", last: lesson.with(1, ring(400)), first: 400 },
  ])("whose last show $name loses no line and says none twice", async ({ last, first }) => {
    stream();
    await elapse(DRAW_MS);
    const [playing] = said();
    show([...last, ring(1100)], { paintedCount: 4 });
    expect([rings(), isAway()]).toEqual([[first], true]);
    main.push("overlay:narrate-done", { id: playing?.id });
    await elapse(2 * DRAW_MS);
    expect([texts(said()), rings()]).toEqual([["Second."], [first, 700, 1100]]);
  });

  test("keeps its ink when the last show brings the step's title", async () => {
    show([ring(300)]);
    await elapse(DRAW_MS);
    show([{ kind: "step", text: "Title" }, ring(300), ring(700)], { paintedCount: 1 });
    await elapse(2 * DRAW_MS);
    expect(rings()).toEqual([300, 700]);
  });

  test("keeps the words list and the stamped cells when the same page arrives again", () => {
    const map = (more: Partial<PageMap> = {}): PageMap => ({
      cols: 2,
      rows: 1,
      cellPx: 45,
      cells: [0, 0],
      luma: [250, 250],
      edges: null,
      vedges: null,
      cedges: null,
      words: [{ x: 1, y: 1, w: 9, h: 9 }],
      ...more,
    });
    show([], { occupancy: map() });
    const words = page.occupancy?.words;
    page.occupancy?.cells.fill(1);
    show([], { append: true, occupancy: map({ edges: [] }) });
    expect(page.occupancy?.words).toBe(words);
    expect(page.occupancy).toMatchObject({ edges: [], cells: Uint8Array.of(1, 1), page: [0, 0] });
    show([], { append: true, occupancy: map({ luma: [10, 10] }) });
    expect(page.occupancy?.words).not.toBe(words);
  });

  test.each([
    { how: "appended", append: true },
    { how: "replacing the scene", append: false },
  ])("shows a provisional outline whole, until the first ink of an answer $how", async (next) => {
    const bounds = { x: 200, y: 560, w: 200, h: 80 };
    show([line("One moment.")], { lane: "guide", holdForTurn: true });
    const target = { kind: "target", token: "t", label: "Share", grounded: true, bounds } as const;
    show([{ ...target, provisional: true }], { lane: "guide", append: true });
    await elapse(100);
    expect([find(".moxel-provisional [data-armed]") !== null, nib()]).toEqual([true, null]);
    show([target], { lane: "guide", append: next.append });
    const isMarked = () => find("[data-armed]") !== null;
    for (let ms = 0; nib() === null; ms += 20) {
      expect([isMarked(), ms < DRAW_MS]).toEqual([true, true]);
      await elapse(20);
    }
    expect(isMarked()).toBe(true);
    await elapse(DRAW_MS);
    expect([find(".moxel-provisional"), rings()]).toEqual([null, [300]]);
  });
});

describe("the end of a scene", () => {
  test.each([100, 1600, 2300])("nothing is written after a clear at %i ms", async (ms) => {
    show([line("First."), ring(300), pointAt(900, 900, "There"), line("Second."), ring(700)]);
    await elapse(ms);
    const old = [...root.children];
    const [first] = said();
    main.push("overlay:clear", undefined);
    const before = old.map(({ outerHTML }) => outerHTML);
    main.push("overlay:narrate-done", { id: first?.id });
    await elapse(120);
    expect(vi.getTimerCount()).toBe(0);
    expect(old.map(({ outerHTML }) => outerHTML)).toEqual(before);
    expect([root.childElementCount, said(), isAway()]).toEqual([0, [], false]);
  });

  test("waits for the voice past the cap, then fades, clears and leaves no timer", async () => {
    show([ring(300)]);
    main.push("overlay:speech-start", { gen: 1 });
    await elapse(2.5 * SCENE_HOLD.capMs);
    main.push("overlay:speech-end", { gen: 1 });
    await elapse(SCENE_HOLD.afterVoiceMs - 1);
    expect(root.className).toBe("");
    await elapse(1);
    expect([root.className, rings()]).toEqual(["moxel-scene-out", [300]]);
    await elapse(SCENE_HOLD.fadeMs);
    expect([root.childElementCount, isAway(), vi.getTimerCount()]).toEqual([0, false, 0]);
  });

  test.each([
    { name: "a turn that never ends", more: { holdForTurn: true }, board: false },
    { name: "the board, whatever the voice does", more: {}, board: true },
  ])("held for $name, fades after a minute", async ({ more, board }) => {
    const folded = vi.fn();
    Object.assign(pieces, { boardHolds: () => board, boardSceneFaded: folded });
    show([], more);
    if (board) main.push("overlay:speech-start", { gen: 1 });
    await elapse(SCENE_HOLD.capMs - 1);
    expect(folded).not.toHaveBeenCalled();
    await elapse(1);
    expect([root.className, folded.mock.calls.length]).toEqual(["moxel-scene-out", 1]);
    delete pieces.boardHolds;
  });

  test("keeps the first step while the rest is being written, and fades once the turn has ended", async () => {
    show([ring(300)], { holdForTurn: true });
    main.push("overlay:speech-start", { gen: 1 });
    main.push("overlay:speech-end", { gen: 1 });
    await elapse(3 * SCENE_HOLD.readingMs);
    expect([root.className, rings()]).toEqual(["", [300]]);
    show([], { append: true });
    await elapse(SCENE_HOLD.readingMs + DRAW_MS);
    expect(rings()).toEqual([]);
  });

  test("the end of a turn whose scene has gone leaves a later caption alone", () => {
    main.push("overlay:caption", { text: "Thirty-six.", spoken: false });
    show([], { append: true });
    expect(root.textContent).toBe("Thirty-six.");
  });

  test.each([false, true])(
    "a show during the fade is opaque and stays (append: %s)",
    async (append) => {
      show([]);
      await elapse(SCENE_HOLD.readingMs + 100);
      expect(root.className).toBe("moxel-scene-out");
      show([ring(700)], { append });
      await elapse(DRAW_MS);
      expect([root.className, rings()]).toEqual(["", [700]]);
    },
  );

  test("waits for a mark whose element was found just before the fade", async () => {
    const found = { ok: true, bounds: { x: 600, y: 560, w: 200, h: 80 } };
    const moxelRefreshTarget = () => new Promise((done) => setTimeout(done, 13_000, found));
    Object.assign(window.ov, { moxelRefreshTarget });
    show([{ kind: "target", token: "t", label: "Share" }]);
    await elapse(13_000 + DRAW_MS);
    expect([root.className, rings()]).toEqual(["", [700]]);
  });

  test("leaves the resident hidden while a run is acting", async () => {
    pieces.actLayerOut = () => true;
    show([ring(300)]);
    await elapse(100);
    main.push("overlay:clear", { keepAct: true });
    delete pieces.actLayerOut;
    expect(isAway()).toBe(true);
  });
});

describe("pointing", () => {
  /** Sends the ticks that the main process would, for that long. */
  async function withPointerAt(x: number, y: number, ms: number): Promise<void> {
    for (let passed = 0; passed < ms; passed += 100) {
      main.push("overlay:cursor-tick", { x, y, run: 1 });
      await elapse(100);
    }
  }
  const typed = { spoken: false, lane: "point" };

  test("leaves the pointer, labels the target on the screen, and returns to the pointer", async () => {
    main.push("overlay:cursor-tick", { x: 900, y: 600, run: 1 });
    show([pointAt(2480, 1540, "Press this 👍")], typed);
    await elapse(0);
    expect(nib()).toEqual({ x: 1800, y: 1200 });
    await withPointerAt(1000, 500, 2000);
    const label = find(".moxel-point-msg");
    const { right = NaN, bottom = NaN } = label?.getBoundingClientRect() ?? {};
    expect([nib(), label?.textContent]).toEqual([{ x: 2480, y: 1540 }, "Press this 👍"]);
    expect([right <= 1280, bottom <= 800]).toEqual([true, true]);

    const node = root.querySelector<SVGGElement>(".moxel-point-cursor");
    await withPointerAt(1000, 500, 3500);
    expect(node && cursorPivot(node)).toEqual({ x: 2000, y: 1000 });
    expect([nib(), find(".moxel-point-msg"), isAway()]).toEqual([null, null, false]);
  });

  test("does not chase a pointer that moves on during the glide back", async () => {
    show([pointAt(2400, 300, "")], { ...typed, cursorPos: { x: 100, y: 1500 } });
    await withPointerAt(50, 750, 4700);
    expect(nib()?.x).toBeLessThan(2400);
    await withPointerAt(151, 750, 100);
    expect(nib()).toBeNull();
  });

  test.each([
    { name: "an old tick", tick: { x: 10, y: 10 }, age: 1000 },
    { name: "a pointer on another display", tick: { x: -1, y: 10 }, age: 0 },
  ])("starts from the show's position for $name", async ({ tick, age }) => {
    main.push("overlay:cursor-tick", { ...tick, run: 1 });
    await elapse(age);
    show([pointAt(900, 900, "There")], { ...typed, cursorPos: { x: 44, y: 55 } });
    await elapse(0);
    expect(nib()).toEqual({ x: 44, y: 55 });
  });

  test.each([
    { name: "rings the target in a spoken turn", before: [], lane: "point", expected: [900] },
    { name: "closes a lesson without a ring", before: [ring(300)], lane: "teach", expected: [300] },
  ])("$name", async ({ before, lane, expected }) => {
    show([...before, pointAt(900, 900, "There")], { lane });
    await elapse(before.length * DRAW_MS + 2000);
    expect([rings(), find(".moxel-point-msg")]).toEqual([expected, null]);
    expect(root.querySelectorAll(".moxel-point-cursor")).toHaveLength(1);
  });
});

describe("marks on elements that may have moved since the answer was generated", () => {
  const share: SceneBeat = {
    kind: "target",
    token: "t",
    label: "Share",
    grounded: true,
    key: "share",
    bounds: { x: 300, y: 560, w: 80, h: 40 },
  };
  const moved = { ok: true, bounds: { x: 1060, y: 560, w: 80, h: 40 } };
  const gone = { ok: false, reason: "gone" };
  const missing = ["I can’t find that on your screen."];
  afterEach(() => void Object.assign(window.ov, { moxelRefreshTarget: () => undefined }));

  test.each([
    { name: "moved", reply: moved, lane: "point", rings: [1100], lines: ["Here.", "Bye."] },
    { name: "gone", reply: gone, lane: "point", rings: [], lines: ["Bye."] },
    {
      name: "under our own window",
      reply: { ok: false, reason: "covered" },
      lane: "point",
      rings: [],
      lines: ["Here.", "Bye."],
    },
    { name: "gone in a guide", reply: gone, lane: "guide", rings: [], lines: ["Here.", "Bye."] },
    { name: "unread", reply: { ok: false }, lane: "point", rings: [300], lines: ["Here.", "Bye."] },
  ])("$name", async ({ reply, lane, rings: expected, lines }) => {
    Object.assign(window.ov, { moxelRefreshTarget: async () => reply });
    show([line("Here."), share, line("Bye.")], { lane });
    await elapse(DRAW_MS);
    const heard = said();
    main.push("overlay:narrate-done", { id: heard[0]?.id });
    await elapse(100);
    expect([rings(), texts([...heard, ...said()])]).toEqual([expected, lines]);
  });

  test("ink that was drawn before the window moved goes along with it", async () => {
    const print: SceneBeat = { ...share, token: "p", key: "print", label: "" };
    const at = (x: number) => ({ ok: true, bounds: { x, y: 560, w: 80, h: 40 } });
    Object.assign(window.ov, { moxelRefreshTarget: async () => at(300) });
    show([{ ...share, label: "" }], { lane: "point" });
    await elapse(DRAW_MS);
    Object.assign(window.ov, { moxelRefreshTarget: async () => at(960) });
    show([{ ...print, bounds: { x: 760, y: 560, w: 80, h: 40 } }], { lane: "point", append: true });
    await elapse(DRAW_MS);
    const marks = [...root.querySelectorAll(".moxel-mark")].map((it) => it.getBoundingClientRect());
    const centres = marks.map(({ left, width }) => Math.round((2 * left + width) / 100) * 100);
    expect(centres).toEqual([500, 1000]);
  });

  test("ink that was placed on the capture is drawn where the window has moved to", async () => {
    Object.assign(window.ov, { moxelRefreshTarget: async () => moved });
    show([{ ...share, label: "" }, ring(900)], { lane: "point" });
    await elapse(2 * DRAW_MS);
    expect(rings()).toEqual([1100, 1700]);
  });

  test("an answer with nothing else to show says so, and a late find is still played", async () => {
    Object.assign(window.ov, { moxelRefreshTarget: async () => gone });
    show([line("Here."), share], { lane: "point" });
    await elapse(100);
    expect(texts(said())).toEqual(missing);

    main.push("overlay:clear", undefined);
    const late = () => new Promise((done) => setTimeout(done, 5000, moved));
    Object.assign(window.ov, { moxelRefreshTarget: late });
    show([line("Here."), { kind: "target", token: "t", label: "Share" }], { lane: "point" });
    await elapse(4900);
    expect(said()).toEqual([]);
    await elapse(100 + DRAW_MS);
    expect([rings(), texts(said())]).toEqual([[1100], ["Here."]]);
  });

  test.each([
    { name: "found", reply: moved, rings: [1100], lines: [] },
    { name: "not found", reply: { ok: false, reason: "timed-out" }, rings: [], lines: missing },
  ])("a written answer waits for a long search; its mark is $name", async (of) => {
    const late = () => new Promise((done) => setTimeout(done, 20_000, of.reply));
    Object.assign(window.ov, { moxelRefreshTarget: late });
    const mark: SceneBeat = { kind: "target", token: "t", label: "Share" };
    show([mark, { kind: "msg", text: "Share it here" }], { lane: "point" });
    await elapse(20_000 + DRAW_MS);
    const heard = said();
    expect([rings(), texts(heard)]).toEqual([of.rings, of.lines]);
    main.push("overlay:narrate-done", { id: heard[0]?.id });
    await elapse(SCENE_HOLD.readingMs + SCENE_HOLD.fadeMs);
    expect(root.childElementCount).toBe(0);
  });

  test.each([
    { name: "withheld", reply: moved, mark: { kind: "target", withheld: "off-screen" } },
    { name: "gone", reply: gone, mark: share },
  ] as const)("a written answer whose only mark is $name says so", async ({ reply, mark }) => {
    Object.assign(window.ov, { moxelRefreshTarget: async () => reply });
    show([mark, { kind: "msg", text: "Share it here" }], { lane: "point" });
    await elapse(100);
    expect([rings(), texts(said())]).toEqual([[], missing]);
  });

  const searched: SceneBeat = { kind: "target", token: "t", label: "Share" };
  test.each<{ what: string; reason: string; beats: SceneBeat[]; lines: string[] }>([
    {
      what: "a written answer about a control under our own window",
      reason: "covered",
      beats: [share, { kind: "msg", text: "Share it here" }],
      lines: [],
    },
    {
      what: "a control under our own window, after a long search,",
      reason: "covered",
      beats: [line("Here."), searched],
      lines: ["Here."],
    },
    {
      what: "a file that the user did not name",
      reason: "own-name",
      beats: [line("Here."), searched],
      lines: ["Here."],
    },
  ])("$what is not called missing", async (of) => {
    const unmarked = { ok: false, reason: of.reason };
    const late = () => new Promise((done) => setTimeout(done, 5000, unmarked));
    const reply = of.lines.length > 0 ? late : async () => unmarked;
    Object.assign(window.ov, { moxelRefreshTarget: reply });
    show(of.beats, { lane: "point" });
    await elapse(5100);
    expect([rings(), texts(said())]).toEqual([[], of.lines]);
  });

  test.each([
    { withheld: "off-screen", first: "You have two drafts." },
    { withheld: "label-not-token", first: "You have two drafts." },
  ])("the first line said after a mark withheld as $withheld is “$first”", async (of) => {
    const mark: SceneBeat = { kind: "target", withheld: of.withheld };
    show([line("You have two drafts."), mark, line("Bye.")], { lane: "point" });
    await elapse(100);
    expect(texts(said())).toEqual([of.first]);
  });
});

test.each([
  { name: "a mark on an app gets an", lane: "point", pointer: { x: 200, y: 1400 }, arrows: 1 },
  {
    name: "a mark under the pointer gets no",
    lane: "point",
    pointer: { x: 900, y: 600 },
    arrows: 0,
  },
  { name: "a lesson gets no", lane: "teach", pointer: { x: 200, y: 1400 }, arrows: 0 },
])("$name arrow from the pointer", async ({ lane, pointer, arrows }) => {
  show([ring(900), ring(1500)], { lane, cursorPos: pointer });
  await elapse(2 * DRAW_MS);
  expect(root.querySelectorAll(".moxel-cursor-arrow")).toHaveLength(arrows);
});

test("the pointer's arrow aims at a narrow mark, not past its side", async () => {
  const bounds = { x: 900, y: 600, w: 80, h: 600 };
  const bar: SceneBeat = { kind: "target", token: "t", label: "Jun", grounded: true, bounds };
  show([bar], { lane: "point", cursorPos: { x: 890, y: 200 } });
  await elapse(2 * DRAW_MS);
  const shaft = root.querySelector<SVGPathElement>(".moxel-cursor-arrow path");
  const tip = shaft?.getPointAtLength(shaft.getTotalLength());
  expect(tip?.x).toBeGreaterThan(bounds.x);
  expect(tip?.y).toBeLessThan(bounds.y);
});

test("the pointer's arrow aims at the word that a loose ring is drawn around", async () => {
  const grid = { cols: 1, rows: 1, cellPx: 2560, cells: [1], luma: [240] }; // another page than the next test's
  const words = [{ x: 985, y: 560, w: 70, h: 32 }];
  const occupancy = { ...grid, words, edges: [], vedges: [], cedges: [] };
  show([ring(940)], { lane: "point", cursorPos: { x: 940, y: 1200 }, occupancy });
  await elapse(2 * DRAW_MS);
  const shaft = root.querySelector<SVGPathElement>(".moxel-cursor-arrow path");
  const tip = shaft?.getPointAtLength(shaft.getTotalLength());
  const mark = root.querySelector<SVGGElement>(".moxel-mark")?.getBBox();
  expect(tip?.x).toBeGreaterThan(mark?.x ?? Infinity);
});

test.each([
  { name: "measured", words: [{ x: 700, y: 400, w: 400, h: 70 }] },
  { name: "not measured in time", words: null },
])(
  "neither the pointer's arrow nor a caption covers the page's words: $name",
  async ({ words }) => {
    const grid = { cols: 1, rows: 1, cellPx: 2560, cells: [1], luma: [250] };
    const edges = words && [];
    const occupancy = { ...grid, words, edges, vedges: edges, cedges: edges };
    const more = { lane: "point", spoken: false, cursorPos: { x: 900, y: 100 }, occupancy };
    show([line("Press this."), ring(900)], more);
    await elapse(2 * DRAW_MS);
    expect([rings(), find(".moxel-cursor-arrow")]).toEqual([[900], null]);
    expect(find(".moxel-overlay-narrate.is-subtitle")?.textContent).toBe("Press this.");
  },
);

describe("captions", () => {
  const caption = () => find(".moxel-overlay-narrate");
  const captionBoxes = () => {
    const scene = mountedScene();
    return scene ? placedBoxes(scene).filter(({ is }) => is === "caption") : [];
  };

  test("each unheard line replaces the last, above the Dock", async () => {
    main.push("overlay:insets", { top: 25, bottom: 80 });
    show([line("First."), line("Second.")], { spoken: false });
    await elapse(0);
    expect([caption()?.textContent, caption()?.style.bottom]).toEqual(["First.", "104px"]);
    main.push("overlay:narrate-done", { id: said()[0]?.id });
    await elapse(0);
    expect(root.textContent).toBe("Second.");
    main.push("overlay:insets", { top: 0, bottom: 0 });
    expect(caption()?.style.bottom).toBe("");
  });

  test("a line can be removed before its time, but not the one after it", () => {
    main.push("overlay:caption", { text: "Click again.", spoken: false });
    main.push("overlay:caption", { text: "Another.", ended: true });
    expect(caption()?.textContent).toBe("Click again.");
    main.push("overlay:caption", { text: "Click again.", ended: true });
    expect(caption()).toBeNull();
  });

  test.each([
    { name: "above its mark", y: 600, side: -1 },
    { name: "below a mark at the top of the screen", y: 20, side: 1 },
  ])("outside a lesson, a line hangs $name", async ({ y, side }) => {
    const bounds = { x: 800, y, w: 200, h: 30 };
    const target: SceneBeat = { kind: "target", token: "t", label: "", grounded: true, bounds };
    show([line("Press this."), target], { spoken: false, lane: "point" });
    await elapse(0);
    main.push("overlay:caption", { text: "Press this.", spoken: false });
    expect(caption()?.style.left).toBe("450px");
    expect(Math.sign((caption()?.offsetTop ?? NaN) - y / 2)).toBe(side);
  });

  test("a line that has gone no longer takes the place of labels and cards", async () => {
    const at = (x: number): SceneBeat => {
      const bounds = { x, y: 600, w: 200, h: 30 };
      return { kind: "target", token: `${x}`, label: "", grounded: true, bounds };
    };
    show([line("First."), at(400), line("Second."), at(1400)], { spoken: false, lane: "point" });
    await elapse(DRAW_MS);
    const [first, ...others] = captionBoxes();
    expect([first !== undefined, others]).toEqual([true, []]);
    main.push("overlay:narrate-done", { id: said()[0]?.id });
    await elapse(DRAW_MS);
    expect(caption()?.textContent).toBe("Second.");
    expect(captionBoxes()).toEqual([expect.not.objectContaining({ x: first?.x })]);
  });

  test("a line whose voice failed is shown after all, and goes by itself", async () => {
    main.push("overlay:caption", { text: "Thirty-six.", spoken: true });
    expect([caption(), vi.getTimerCount()]).toEqual([null, 0]);
    main.push("overlay:caption", { text: "Thirty-six.", spoken: false });
    await elapse(100);
    main.push("overlay:speech-end", { gen: 1 }); // of a line that made no sound
    await elapse(SCENE_HOLD.readingMs - 1);
    expect(caption()?.textContent).toBe("Thirty-six.");
    await elapse(1 + SCENE_HOLD.fadeMs);
    expect(caption()).toBeNull();
  });

  test("a long answer that is not heard stays until it can be read", async () => {
    const text = "The invoice is due on Friday, and the second one a week later. ".repeat(8);
    main.push("overlay:caption", { text, spoken: false });
    await elapse(30_000);
    expect([caption()?.textContent, root.className]).toEqual([text.trim(), ""]);
    await elapse(10_000);
    expect(caption()).toBeNull();
  });

  test("a written line waits for something to be drawn, and stands beside it", async () => {
    show([{ kind: "msg", text: "Best month" }]);
    await elapse(100);
    expect(find(".moxel-overlay-msg")).toBeNull();
    show([ring(300, "Jun")], { append: true });
    await elapse(DRAW_MS);
    expect(find(".moxel-overlay-msg")?.offsetLeft).toBeLessThan(260);
  });
});

test("a module that fails to start or to handle a push costs only its own feature", async () => {
  const logged = vi.spyOn(console, "error").mockImplementation(() => {});
  const greeted = vi.fn();
  const fail = () => {
    throw new Error("broken");
  };
  startModules([
    ["thrower", fail],
    ["rejecter", async () => fail()],
    ["bad listener", () => api()?.on("overlay:greet", fail)],
    ["sound", () => api()?.on("overlay:greet", greeted)],
  ]);
  main.push("overlay:greet", undefined);
  await elapse(0);
  expect(greeted).toHaveBeenCalledOnce();
  expect(logged.mock.calls.flat()).toEqual([
    expect.stringContaining("overlay:greet failed"),
    expect.stringContaining("thrower did not start"),
    expect.stringContaining("rejecter did not start"),
  ]);
});

function overlap(a: DOMRect, b: DOMRect): boolean {
  return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}
