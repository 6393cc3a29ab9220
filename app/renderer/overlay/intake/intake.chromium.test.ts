/*
 * Plays whole scenes in a real page under controlled time and checks what is spoken, what ink
 * stands and where Moxel is. The first group follows one lesson from line to line; the second
 * follows a reply that arrives in several shows and then again as a whole. Most tests push beats,
 * let DRAW_MS or a multiple of it pass, and compare the rings by their x positions. Where a line
 * holds the queue, the test has to answer it with its id before the next one plays.
 */
import { describe, expect, test, vi } from "vitest";
import type { PageMap, SceneBeat } from "#bridge/types/overlay.ts";
import { elapse, setReducedMotion } from "#dev/test-kit/page/page-time.ts";
import {
  DRAW_MS,
  find,
  isAway,
  line,
  nib,
  ring,
  rings,
  strokes,
  texts,
  useScenePage,
} from "#dev/test-kit/page/scene-page.chromium.ts";
import { boxesIntersect, rectToBox } from "#page/lib/common/geometry.ts";
import { page, sceneRoot } from "../page-state.ts";

/**
 * The expectations count on said and sentLines returning only what was sent since the last read,
 * so an extra read would change a later result.
 */
const { main, show, said, sentLines } = useScenePage();

describe("playing a lesson", () => {
  test("says each line with its own ink, and has the next one rendered ahead", async () => {
    show([line("First."), ring(300), line("Second."), ring(700)]);
    await elapse(DRAW_MS);
    const [first, ...others] = sentLines();
    expect([first?.text, others]).toEqual(["First.", [{ text: "Second.", prefetch: true }]]);
    expect(rings()).toEqual([300]);
    expect(find(".moxel-point-svg.moxel-talking")).not.toBeNull();

    // The second line was only prefetched so far. This answer, matched by id, lets it be spoken
    // and its ring drawn.
    main.push("overlay:narrate-done", { id: first?.id });
    await elapse(DRAW_MS);
    expect([texts(said()), rings()]).toEqual([["Second."], [300, 700]]);
    expect(find(".moxel-overlay-narrate")).toBeNull();
  });

  // The deadline depends on the script as well as the length: 50 Chinese characters are given 21.5
  // seconds, 100 Latin letters only 15.
  test.each([
    ["x".repeat(100), 15_000],
    ["直".repeat(50), 21_500],
  ])("goes on at a line's deadline when the main process never answers", async (first, ms) => {
    show([line(first), line("Second.")]);
    // Stops 10 ms short of the deadline, and the next wait ends 10 ms past it, so the limit is
    // held to within 20 ms.
    await elapse(ms - 10);
    expect(said()).toHaveLength(1);
    await elapse(20);
    expect(texts(said())).toEqual(["Second."]);
  });

  test("Moxel gets up from home, the ink ends at the nib, and the label waits for the line", async () => {
    show([ring(300, "Here")]);
    await elapse(0);
    expect([isAway(), (nib()?.x ?? 0) > 2300]).toEqual([true, true]);
    // Long enough for the stroke to have begun but not finished, which the check on the drawn
    // share confirms.
    await elapse(1600);
    const stroke = strokes().find(({ style }) => style.visibility === "visible");
    // The first number of the dash array is the share of the stroke already inked. Multiplied by
    // the path's length, it gives the point where the ink ends, and the nib must be within half a
    // pixel of it.
    const drawn = Number.parseFloat(stroke?.style.strokeDasharray ?? "");
    const tip = stroke?.getPointAtLength(drawn * stroke.getTotalLength());
    expect([drawn > 0, drawn < 1]).toEqual([true, true]);
    expect(nib()).toEqual({ x: expect.closeTo(tip?.x ?? 0, 0), y: expect.closeTo(tip?.y ?? 0, 0) });
    // Without visibilityProperty, a label hidden by CSS visibility would still count as shown.
    const labelShows = () => find(".moxel-ink-chip")?.checkVisibility({ visibilityProperty: true });
    expect(labelShows()).toBe(false);

    await elapse(DRAW_MS);
    expect([labelShows(), find(".moxel-point-cursor--drawing")]).toEqual([true, null]);
    const [body, label] = [".moxel-point-cursor .moxel-head", ".moxel-ink-chip"].map((selector) =>
      rectToBox(find(selector)?.getBoundingClientRect() ?? expect.fail(`no ${selector}`)),
    );
    expect(body && label && boxesIntersect(body, label)).toBe(false);
  });

  // Each wait covers one step. The second step clears ring 300 before 700 is drawn, and comparing
  // the nodes shows that the cursor was kept and not mounted again.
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
    expect(sceneRoot().getAnimations({ subtree: true })).toEqual([]);
  });

  test("keeps drawing in a hidden window, which gets no frames", async () => {
    // The callback is never run, so anything that waited for a frame would stall here.
    vi.spyOn(window, "requestAnimationFrame").mockReturnValue(0);
    show([ring(300), ring(700)]);
    await elapse(2 * DRAW_MS);
    expect(rings()).toEqual([300, 700]);
  });
});

describe("a streaming reply", () => {
  const lesson = [line("First."), ring(300), line("Second."), ring(700)];
  // Only the first beat opens a scene; the others append to it, one show for each beat.
  const stream = () => lesson.forEach((beat, at) => show([beat], { append: at > 0 }));

  // When the four beats match, the last show joins the live scene and only ring 1100 is new. When
  // one has moved, the scene is replaced, and the beats still waiting must be played in the new
  // one.
  test.each([
    { name: "repeats what streamed", last: lesson, first: 300 },
    { name: "moved a shape", last: lesson.with(1, ring(400)), first: 400 },
  ])("whose last show $name loses no line and says none twice", async ({ last, first }) => {
    stream();
    await elapse(DRAW_MS);
    // Kept because the line is still in progress when the last show arrives, and its id must
    // release the queue in both cases.
    const [playing] = said();
    show([...last, ring(1100)], { paintedCount: 4 });
    // No time has passed since the show, so a ring that had to be drawn again would be missing
    // here.
    expect([rings(), isAway()]).toEqual([[first], true]);
    main.push("overlay:narrate-done", { id: playing?.id });
    await elapse(2 * DRAW_MS);
    expect([texts(said()), rings()]).toEqual([["Second."], [first, 700, 1100]]);
  });

  // The title comes before the ring that streamed and is dropped along with it. Played as a new
  // step, it would erase ring 300.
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
    // Stands in for cells that ink has taken, to tell a kept map from a fresh one.
    page.occupancy?.cells.fill(1);
    // The luma is unchanged, so this counts as the same page: the new edges are taken over while
    // the words list and stamped cells stay. The later map with other luma brings its own words.
    show([], { append: true, occupancy: map({ edges: [] }) });
    expect(page.occupancy?.words).toBe(words);
    expect(page.occupancy).toMatchObject({ edges: [], cells: Uint8Array.of(1, 1), page: [0, 0] });
    show([], { append: true, occupancy: map({ luma: [10, 10] }) });
    expect(page.occupancy?.words).not.toBe(words);
  });

  // A replacing show tears the scene down, so the outline has to be carried across; an appended
  // one leaves the scene standing.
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
    // Moves in steps of 20 ms until the pen appears and demands a mark at every step, so a gap
    // between outline and ink would be caught. The DRAW_MS bound fails the test if the pen never
    // comes.
    for (let ms = 0; nib() === null; ms += 20) {
      expect([isMarked(), ms < DRAW_MS]).toEqual([true, true]);
      await elapse(20);
    }
    expect(isMarked()).toBe(true);
    await elapse(DRAW_MS);
    // The outline has given way to the drawn mark, centred at 200 + 200 / 2 = 300.
    expect([find(".moxel-provisional"), rings()]).toEqual([null, [300]]);
  });
});
