/**
 * NAME     moxel3d-page: draws the sheets of moxel3d.ts, and its live viewer
 * PURPOSE  The page script: the real body, rig and props on a clock of its own.
 * SCOPE    Bundled by moxel3d.ts. `data-sheet` on <main> chooses what is drawn.
 */

import { acceptSoftwareGpu } from "#dev/test-kit/page/software-gpu.ts";
import { make } from "#page/lib/dom/make.ts";
import { markup, MOXEL_SKINS } from "#page/lib/moxel/character/index.ts";
import * as TP from "#page/lib/moxel/ink/teach-play/cursor-life.ts";
import * as TS from "#page/lib/moxel/ink/teach-style.ts";
import { Moxel3DBody, type View } from "#page/lib/moxel3d/body/index.ts";
import { Moxel3DClips } from "#page/lib/moxel3d/clips/index.ts";
import { PEN_CLIP, penKinds } from "#page/lib/moxel3d/cursor3d/pencils.ts";
import { Moxel3DMind } from "#page/lib/moxel3d/mind/index.ts";
import { personalityFor } from "#page/lib/moxel3d/personalities.ts";
import { Moxel3DProps } from "#page/lib/moxel3d/props/index.ts";
import { needsWide, PROP_VIEW } from "#page/lib/moxel3d/resident3d/placing.ts";
import {
  type Clip,
  type LiveMoxel,
  MoxelRig3D as rig,
  type Pose,
} from "#page/lib/moxel3d/rig/index.ts";
import * as T from "#page/lib/moxel3d/three.module.ts";

/**
 * The string key lets `CLIPS[sheet]` be asked for any sheet name. Undefined then means that the
 * name is no family.
 */
const CLIPS: Readonly<Record<string, readonly Clip[]>> = Moxel3DClips;
const FRAMES = 6;
const FPS = 60;
const CLOSE_VIEW: View = { x0: -1.05, x1: 1.05, y0: -0.12, y1: 1.95 };
const CLOSE_PPU = 120;
/** For a clip with things beside the figure. */
const CLOSE_WIDE_VIEW: View = { x0: -1.45, x1: 1.45, y0: -0.12, y1: 1.95 };
/**
 * 2.9 units × 86 is about 249, and 2.1 × 120 is 252, so close-ups in both views come out nearly
 * equally wide.
 */
const CLOSE_WIDE_PPU = 86;

const main = document.querySelector("main") ?? document.body;
const skins = Object.keys(MOXEL_SKINS);

acceptSoftwareGpu();
rig.useApp({ TS, TP });
const canvas = document.createElement("canvas");
/** The first scene holds all that the body draws, so that a sheet can show it from the side. */
const scenes: T.Scene[] = [];
/**
 * Handed to the body in place of the library's own Scene. Each instance notes itself as it is
 * built, so the order of `scenes` is the order of construction.
 */
class NotedScene extends T.Scene {
  constructor() {
    super();
    scenes.push(this);
  }
}
/**
 * Where both lists hold the same key, the later entry wins, so a pen kind replaces a prop of that
 * name.
 */
const kinds = new Map([...Moxel3DProps.KINDS, ...penKinds(new Map())]);
/**
 * A module namespace cannot be altered, so the library is spread into a new object before its
 * Scene is replaced. `kinds` comes after `...options` so that it overrides whatever the body
 * passes.
 */
const body = Moxel3DBody.create({ ...T, Scene: NotedScene }, canvas, {
  ppu: 200,
  props: { createLayer: (lib, options) => Moxel3DProps.createLayer(lib, { ...options, kinds }) },
});

/**
 * The order of the tests matters: a text with "=" is a numbered list, then family names are tried,
 * and the rest is taken as CLIP or CLIP@SECONDS. The functions are hoisted, but the constants they
 * read must stand above this line.
 */
const sheet = main.dataset["sheet"] ?? "";
if (sheet === "figure") figure();
else if (sheet === "live") live();
else if (sheet.includes("=")) nameless(sheet);
else if (CLIPS[sheet]) for (const clip of CLIPS[sheet]) film(clip);
else closeUp(sheet);

/**
 * Family by family, in a fixed order. live() relies on that order, since it uses the index of a
 * chosen option as an index into this list.
 */
function all(): Clip[] {
  return Object.values(CLIPS).flat();
}

function row(title: string, className = ""): HTMLElement {
  const heading = make(document, "h2", {}, title);
  return main.appendChild(make(document, "section", { class: className }, heading));
}

/** Copies the canvas of the body into the page. */
function snap(into: Element, caption = ""): void {
  // All pictures come from one canvas, which the next pose overwrites, so each needs a copy. Call
  // this right after a render, in the same task, as a WebGL canvas may lose its picture once the
  // browser has shown it.
  const copy = make(document, "canvas", { width: canvas.width, height: canvas.height });
  copy.style.cssText = canvas.style.cssText;
  copy.getContext("2d")?.drawImage(canvas, 0, 0);
  into.appendChild(make(document, "figure", {}, copy, caption));
}

/**
 * Starts from the rest pose each time, so that nothing of an earlier picture's pose carries over.
 * The size does stay on the body until the next setSize.
 */
function pose(into: Element, ppu: number, changes: Partial<Pose>, caption = ""): void {
  body.setSize(ppu);
  body.draw({ ...rig.restPose(), ...changes }, [], []);
  body.render(0);
  snap(into, caption);
}

function figure(): void {
  const both = row("Beside the 2D drawing");
  both.appendChild(make(document, "figure")).innerHTML = markup({ size: 420 });
  pose(both, 259, {});
  const turns = row("Turned");
  for (const yaw of [-90, -50, -25, 25, 50, 90, 180])
    pose(turns, 100, { "root.yaw": yaw }, `${yaw}`);
  // The empty class name is falsy, so the light row shows each skin at three sizes and the dark
  // row at 120 only.
  for (const className of ["", "dark"]) {
    const into = row("Five skins", className);
    for (const skin of skins) {
      body.setSkin(skin);
      for (const ppu of className ? [120] : [52, 64, 79]) pose(into, ppu, {});
    }
  }
  // The loop leaves the last skin on the shared body, so one is chosen for the rows below.
  body.setSkin("turquoise");
  pencils();
  // Must follow pencils(): lift() sets no size of its own and draws at the 160 left there.
  lift();
  const faces = row("Faces");
  const FACES: Record<string, Partial<Pose>> = {
    happy: { "eyes.lidB": 1, "armL.raise": 40, "armR.raise": 40 },
    sad: { "eyes.lidT": 0.3, "eyes.lidA": 20, "head.pitch": 8 },
    stern: { "eyes.lidT": 0.32, "eyes.lidA": -20 },
    sleepy: { "eyes.lidT": 0.5, "head.roll": 6 },
    surprised: {
      "eyes.sx": 1.15,
      "eyes.sy": 1.2,
      "root.y": 0.1,
      "armL.raise": 20,
      "armR.raise": 20,
    },
    thinking: { "eyes.x": 0.08, "eyes.y": 0.08, "head.roll": -8, "head.yaw": 20 },
    hello: { "armR.raise": 110, "head.roll": -8, "eyes.lidB": 0.8 },
  };
  for (const [name, changes] of Object.entries(FACES)) pose(faces, 100, changes, name);
}

/** As the pen cursor holds them. */
function pencils(): void {
  const into = row("Drawing and writing");
  // Just enough of a live figure for the last argument of draw(), which pose() does not pass.
  // Hence this function draws by itself.
  const live = { clip: PEN_CLIP, tau: 0, fx: [] };
  body.setSize(160);
  for (const changes of [
    { "armR.raise": 50, "propR.show": 1, "head.roll": -4 },
    { "armL.raise": 30, "propL.show": 1, "head.roll": 4 },
  ]) {
    body.draw({ ...rig.restPose(), ...changes }, [], [], 0, live);
    body.render(0);
    snap(into);
  }
}

/** Lifted by a hand that swings to the side, let go after 1.2 s, and landed. */
function lift(): void {
  const into = row("Lifted and dropped");
  // A simulated clock in milliseconds, which the mind reads through its `now` callback. 120 frames
  // at 60 a second make 2 s, however slowly the machine draws.
  let now = 0;
  const clips = Object.values(CLIPS).flat();
  const mind = Moxel3DMind.create({
    clips,
    personality: personalityFor("turquoise"),
    now: () => now,
  });
  mind.lift({ x: 0, y: 1.45, z: 0 });
  for (let frame = 0; frame <= 120; frame++, now += 1000 / FPS) {
    // The hand rests for 30 frames, then moves aside until it stops at 0.25. Frame 48 gives 18 /
    // 90 = 0.2, and from frame 53 on the limit holds.
    const x = Math.min(0.25, Math.max(0, (frame - 30) / 90));
    if (frame < 72) mind.moveHand({ x, y: 1.45, z: 0 });
    if (frame === 72) mind.letGo();
    mind.step(now);
    body.draw(mind.rig.pose, mind.rig.symbols, mind.rig.fx, 0, mind.rig);
    body.advance(1 / FPS);
    // Keeps frames 10, 25, 40 and so on to 115, and also 92, soon after the release at 72. Skipped
    // frames have still been stepped, because the motion builds on them.
    if (frame % 15 !== 10 && frame !== 92) continue;
    body.render(0);
    snap(into, (frame / FPS).toFixed(1));
  }
}

/**
 * The fixed seed keeps chance the same from run to run. Looping is off so that the clip comes to
 * an end, which live() waits for. The view is set for each clip, since it would otherwise remain
 * from the one before.
 */
function start(clip: Clip, skin = "turquoise"): LiveMoxel {
  const moxel = rig.createMoxel(personalityFor(skin), { seed: 7 });
  rig.setClip(moxel, clip);
  moxel.loop = false;
  body.setView(needsWide(clip) ? PROP_VIEW : undefined);
  return moxel;
}

/** Plays the clip once, and keeps six frames. */
function film(clip: Clip, title = `${clip.id} · ${clip.name} · ${clip.duration} s`): void {
  const into = row(title);
  // Divided by the tempo of the skin that start() uses by default, so the times span the clip as
  // played. Each picture sits in the middle of its sixth: 2.4 s give 0.2, 0.6, 1.0 and so on to
  // 2.2.
  const seconds = clip.duration / personalityFor("turquoise").tempo;
  body.setSize(needsWide(clip) ? 52 : 64);
  record(
    clip,
    into,
    Array.from({ length: FRAMES }, (_, i) => (seconds * (i + 0.5)) / FRAMES),
  );
}

/** `rows` is a list of NUMBER=CLIP. Only the numbers are shown. */
function nameless(rows: string): void {
  // "3=wave" becomes the number 3 and the id "wave". An id that no clip has is passed over.
  for (const [number, id] of rows.split(",").map((part) => part.split("="))) {
    const clip = all().find((one) => one.id === id);
    if (clip) film(clip, number);
  }
}

/** One clip, larger, from the front and then from the side. With CLIP@SECONDS,… larger still. */
function closeUp(wanted: string): void {
  const [id, times] = wanted.split("@");
  const clip = all().find((one) => one.id === id);
  if (!clip) return;
  const count = 2 * FRAMES;
  const kept =
    times?.split(",").map(Number) ??
    Array.from({ length: count }, (_, i) => (clip.duration * (i + 0.5)) / count);
  // The scene itself is turned, not the figure's pose, so props beside the figure turn with it.
  for (const turn of [0, 55]) {
    const into = row(`${clip.id} · ${clip.name} · ${clip.duration} s${turn ? " · turned" : ""}`);
    if (scenes[0]) scenes[0].rotation.y = (turn * Math.PI) / 180;
    record(clip, into, kept, times ? 2 : 1);
  }
}

/** Plays the clip once, and adds a picture at each time. */
function record(clip: Clip, into: Element, times: readonly number[], closeness = 0): void {
  const moxel = start(clip);
  if (closeness) {
    body.setView(needsWide(clip) ? CLOSE_WIDE_VIEW : CLOSE_VIEW);
    body.setSize(closeness * (needsWide(clip) ? CLOSE_WIDE_PPU : CLOSE_PPU));
  }
  // A blink would hide the eyes of a frame.
  moxel.blink.next = Infinity;
  // Times become frame numbers: 0.2 s is frame 12. The loop ends at the last entry, so the list
  // must ascend. Two times that round to one frame give one picture.
  const kept = times.map((seconds) => Math.round(seconds * FPS));
  for (let frame = 0; frame <= (kept.at(-1) ?? 0); frame++) {
    step(moxel, 1 / FPS);
    body.advance(1 / FPS);
    if (!kept.includes(frame)) continue;
    body.render(0);
    snap(into, (frame / FPS).toFixed(1));
  }
}

function step(moxel: LiveMoxel, dt: number): void {
  rig.step(moxel, dt, { clamp: true });
  body.draw(moxel.pose, moxel.symbols, moxel.fx, 0, moxel);
}

/** Plays any clip in any skin, with a slider over its time. */
function live(): void {
  const option = (name: string) => make(document, "option", {}, name);
  const clips = make(document, "select", { size: 30 }, ...all().map(({ id }) => option(id)));
  const wears = make(document, "select", {}, ...skins.map(option));
  const time = make(document, "input", { type: "range", min: 0, max: 1, step: 0.001, value: 0 });
  const paused = make(document, "input", { type: "checkbox" });
  const note = make(document, "p");
  main.append(make(document, "aside", {}, clips, wears), canvas);
  main.append(
    make(document, "footer", {}, time, make(document, "label", {}, paused, "pause"), note),
  );

  let clip: Clip | undefined;
  let moxel: LiveMoxel | undefined;
  const play = () => {
    // Before a choice the index of this list box is -1, which finds nothing, so the first clip
    // plays.
    clip = all()[clips.selectedIndex] ?? all()[0];
    if (!clip) return;
    body.setSkin(wears.value);
    moxel = start(clip, wears.value);
    body.setSize(200);
    note.textContent = clip.note ?? clip.name;
  };
  clips.addEventListener("change", play);
  wears.addEventListener("change", play);
  time.addEventListener("input", () => {
    if (!moxel || !clip) return;
    // The slider holds a fraction: 0.5 of a 2.4 s clip seeks to 1.2 s. The step of zero seconds
    // then works out the pose there, and the frame loop draws it, even while paused.
    rig.seek(moxel, Number(time.value) * clip.duration);
    rig.step(moxel, 0, { scrub: true, clamp: true });
  });
  let last = performance.now();
  const frame = (now: number) => {
    // After a gap, as when the tab was hidden, the clip goes on by at most 0.05 s instead of
    // leaping ahead.
    const dt = Math.min(0.05, (now - last) / 1000);
    last = now;
    if (moxel && clip) {
      if (!paused.checked) {
        // play() puts a new figure in `moxel` before the step below, so the clip starts over.
        if (moxel.ended) play();
        rig.step(moxel, dt, { clamp: true });
        time.value = String(moxel.tau / clip.duration);
      }
      body.draw(moxel.pose, moxel.symbols, moxel.fx, 0, moxel);
      body.render(dt);
    }
    requestAnimationFrame(frame);
  };
  play();
  requestAnimationFrame(frame);
}
