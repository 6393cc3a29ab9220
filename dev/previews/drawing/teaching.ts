/**
 * NAME     teaching: a strip of frames in which Moxel flies to a control, points at it and writes two lines
 * PURPOSE  The character's position, pencil and motion can only be judged by eye.
 * SCOPE    node dist/dev/previews/drawing/teaching.js FILE.png [a note of your own]
 * NOTES    Time is injected, so the strip is the same on every run.
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { projectRoot } from "#dev/shell/project-root.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { markup } from "#page/lib/moxel/character/index.ts";
import { inkWidths, layout } from "#page/lib/moxel/ink/handwriting/index.ts";
import type { MarkBeat } from "#page/lib/moxel/ink/mark-kit/index.ts";
import type { Place } from "#page/lib/moxel/ink/motion.ts";
import { fly, PEN_W_PT, showMark } from "#page/lib/moxel/ink/teach-play/index.ts";
import { cursorBox } from "#page/lib/moxel/ink/teach-style.ts";
import { body, plan, play } from "#page/lib/moxel/ink/writer/index.ts";
import { luminanceSampler, markMarkup, noteMarkup, openEasel, pictureMarkup } from "../easel.ts";
import { markedPages, markPage } from "#dev/fixtures/marked-pages.ts";

/**
 * Both arguments are optional. A defaulted or relative path is resolved against the working
 * directory.
 */
const [file = "teaching.png", said = "share it here\nwith everyone"] = process.argv.slice(2);

const page = markedPages.find(({ name }) => name === "chart");
if (!page) throw new Error("There is no chart to teach on.");
/**
 * Keeping the first ask alone leaves one mark to teach. Everything below is placed relative to
 * that mark's box.
 */
const { desktop, k, size, words, marks } = markPage({ ...page, asks: page.asks.slice(0, 1) });
const [mark] = marks;
if (!mark?.box) throw new Error("There is nothing to point at.");

// ---- what happens, frame by frame -----------------------------------------------------------------------------------

interface Frame {
  /**
   * In the page's own coordinates. cursorBox later turns this point into the character's box.
   */
  nib: Place;
  look: "point" | "write";
  arms: { l?: number; r?: number; hand?: number };
  isMarked: boolean;
  /**
   * The stroke being written, by index, and the length reached in it. An index of -1 means that
   * nothing is written yet.
   */
  written: { i: number; s: number };
}
const frames: Frame[] = [];
const now: Frame = {
  nib: { x: size.w - 160, y: size.h - 180 },
  look: "point",
  arms: {},
  isMarked: false,
  written: { i: -1, s: 0 },
};
let clock = 0;
/**
 * The players ask this object for the time and the next frame, so nothing waits on a real screen.
 * Sixty calls of frame move the clock by 1000 ms, however long they take to run.
 */
const timing = {
  now: () => clock,
  frame(next: () => void) {
    // The state is copied because `now` goes on changing. Pushing the object itself would make all
    // the frames show the end.
    frames.push(structuredClone(now));
    clock += 1000 / 60;
    queueMicrotask(next);
  },
};
const place = (x: number, y: number) => {
  // A new object is assigned instead of changing the old one, so a `from: now.nib` that was handed
  // over keeps its starting point.
  now.nib = { x, y };
};

await showMark({
  ...timing,
  mark,
  k,
  placed: () => words,
  viewBox: size,
  from: now.nib,
  place,
  // Each cell draws the character with his pencil, so there is nothing to record here.
  setPencil: () => {},
  paint(shown: MarkBeat) {
    // The strip records only whether the mark is there, and a cell then draws it whole. A beat of
    // shape "group" counts as no mark.
    now.isMarked = shown.shape !== "group";
    return [];
  },
  turnArm(side, degrees) {
    // This replaces both arms, so the side that is not named falls back to the stylesheet's pose.
    now.arms = { [side]: degrees };
  },
});

/**
 * With k = 2 and a mark at x 300, y 200 and 40 high, the note starts at x 260, y 340.
 */
const at = { x: mark.box.x - 20 * k, y: mark.box.y + mark.box.h + 50 * k };
/**
 * A shell passes \n as two characters, so they are turned into a real line break before the
 * layout.
 */
const note = layout(said.replaceAll("\\n", "\n"), { ...at, size: 22 * k, maxWidth: 160 * k });
if (!note.ok) throw new Error(`The handwriting has no ${note.missing.join(" ")}.`);
const strokes = note.strokes.map((stroke) => ({
  ...stroke,
  widths: inkWidths(stroke.pts, note.pen, k),
}));
const penPlan = plan({ ...note, strokes }, { k, settle: true });
const standing = body(penPlan, { k });
// The flight ends where the writing body stands at time 0, so the character does not jump when
// play takes over. That is why the plan and the body are made first.
await fly({ ...timing, from: now.nib, to: standing.at(0), k, W: PEN_W_PT, place });
now.look = "write";
await play({
  ...timing,
  plan: penPlan,
  body: standing,
  place,
  settleFromRest: true,
  ink(i, s) {
    now.written = { i, s };
  },
  pose(l, hand) {
    now.arms = { l, hand };
  },
});
// frame() takes its copy before the next step runs, so what the last step left behind has to be
// added by hand.
frames.push(structuredClone(now));

// ---- the strip ------------------------------------------------------------------------------------------------------

const easel = await openEasel();
const picture = await easel.desktop(desktop);
const on = { k, size, light: luminanceSampler(picture) };
const css = readFileSync(join(projectRoot(), "app/renderer/lib/moxel/character/moxel.css"), "utf8");
/**
 * All cells share this crop, so the character moves from cell to cell while the page stays still.
 */
const view: Box = { x: mark.box.x - 190 * k, y: mark.box.y - 50 * k, w: 420 * k, h: 230 * k };
const isAbove = note.lines > 1 || standing.covers;
const across = 3;
const count = 18;
const shown = Array.from({ length: count }, (_, i) => {
  const share = (i + 1) / count;
  // With 180 frames the cells take indexes 9, 19 and so on up to 179, so the last cell is the
  // finished state. In a very short run the first index can be -1, and `now` stands in.
  return frames[Math.min(frames.length - 1, Math.round(share * frames.length) - 1)] ?? now;
});
const cells = shown.map((frame, i) => {
  const { x, y, w, h } = cursorBox(frame.nib, k) ?? view;
  const { l, r, hand } = frame.arms;
  // Styles in one document apply to all its cells, so each rule is tied to its cell's class. An
  // undefined angle writes no rule.
  const turn = (part: string, degrees: number | undefined) =>
    degrees === undefined ? "" : `.f${i} .moxel-${part}{transform:rotate(${degrees}deg)!important}`;
  const style = turn("arm-l", l) + turn("arm-r", r) + turn("hand-l", hand);
  const character = markup({ uid: i, pencil: true, skin: "turquoise" }).replace(
    /width="[^"]*" height="[^"]*"/,
    `x="${x}" y="${y}" width="${w}" height="${h}"`,
  );
  const writes = frame.look === "write" ? " moxel-point-cursor--writing" : "";
  const written = frame.written.i < 0 ? "" : noteMarkup(note, on, frame.written);
  return (
    `<svg width="${view.w / k}" height="${view.h / k}" viewBox="${view.x} ${view.y} ${view.w} ${view.h}" style="display:block">` +
    `<style>${style}</style><use href="#page"/>${frame.isMarked ? markMarkup(mark, 1, on) : ""}` +
    // a note of several lines is above the character while it writes
    `${isAbove ? "" : written}<g class="f${i} moxel-point-cursor${writes}">${character}</g>${isAbove ? written : ""}</svg>`
  );
});
/**
 * Six pixels of gap or padding lie around each cell, which gives 3 × 426 + 6 = 1284, times k
 * because easel.page expects native pixels.
 */
const width = (across * (view.w / k + 6) + 6) * k;
const height = ((count / across) * (view.h / k + 6) + 6) * k;
/**
 * The desktop picture is embedded once in an empty-sized SVG, and the cells refer to it with
 * <use>.
 */
const strip =
  `<style>${css} *{transition:none!important;animation:none!important}</style>` +
  `<svg width="0" height="0" style="position:absolute"><defs><g id="page">${pictureMarkup(picture, size)}</g></defs></svg>` +
  `<div style="display:grid;gap:6px;padding:6px;grid-template-columns:repeat(${across},max-content)">${cells.join("")}</div>`;
writeFileSync(file, await easel.page(strip, { w: width, h: height }, k));
await easel.close();
const seconds = (frames.length / 60).toFixed(1);
console.log(`${file}: ${seconds} s, Moxel covers the ink: ${standing.covers ? "yes" : "no"}`);
