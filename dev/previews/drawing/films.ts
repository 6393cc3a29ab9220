/**
 * NAME     films: rows of pictures of scenes playing in the running app, and what they cost
 * PURPOSE  For judging Moxel's flights, traces, labels and captions moment by moment.
 * SCOPE    node dist/dev/previews/drawing/films.js FOLDER [name … | cost]. Without a name, all films below.
 *          A film that begins with a question is also joined into an animated WebP, as for the README.
 * NOTES    The overlay's clock is replaced, so a picture shows an exact moment on a busy machine too.
 */
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import sharp from "sharp";
import { fileURLToPath } from "node:url";
import type { PayloadOf, PushTo } from "#bridge/channels.ts";
import type { BoardTheme, PageMap } from "#bridge/types/overlay.ts";
import { readApp } from "#dev/desktop/accessibility.ts";
import { openDesktop } from "#dev/desktop/port.ts";
import { type SceneName, scenes } from "#dev/desktop/scenes.ts";
import { finishSetup } from "#dev/driver/launch.ts";
import { createPerson, type Person } from "#dev/driver/person.ts";
import { frontFirst } from "#dev/shell/electron-api/window.ts";
import { createShell } from "#dev/shell/index.ts";
import { writePng } from "#dev/shell/png.ts";
import { acceptSoftwareGpu } from "#dev/test-kit/page/software-gpu.ts";
import { roleOf, sceneDocument } from "#dev/stand-ins/native-helpers/ax-tree.ts";
import type { Core } from "#main/main-impl/core/contract.ts";
import { boot } from "#main/main-impl/index.ts";
import { boardPage, closeRect, copySlot } from "#main/moxel/talk/teaching-board/board-scene.ts";
import { normalizeScene } from "#main/screen/ax/reader/index.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { extractBeats } from "#page/lib/moxel/script/beats/index.ts";
import { readPage } from "../read-page.ts";

interface Film {
  desktop: SceneName;
  /** The display's index; the first by default. */
  display?: number;
  lane: string;
  /** Typed into the notch before the script plays. */
  question?: string;
  /** In points of the display. A TARGET or POINT is grounded on the element that its label names. */
  script: string[];
  spoken?: boolean;
  reduceMotion?: boolean;
  moreContrast?: boolean;
  /** Draws Moxel in 3D, on this computer's processor. */
  is3d?: boolean;
  /** Turns Moxel Life off. */
  isPlain?: boolean;
  /** Opens the teaching board first. */
  board?: BoardTheme;
  /** Marks the whole display as text, as a full-screen document would. */
  isFull?: boolean;
  /** Replaces the display's scale. */
  scale?: number;
  /** Replaces the display's size, in points. */
  size?: { width: number; height: number };
  /** What happens just before each picture, apart from the script. */
  steps?: ((stage: Acting) => unknown)[];
  /** The part of the display that the row of pictures shows, in points. */
  crop?: Box;
  /** Milliseconds after the show. */
  moments: number[];
}

interface Acting {
  send: <C extends PushTo<"overlays">>(channel: C, payload: PayloadOf<C>) => void;
  person: Person;
  notchX: number;
  core: Core;
  desktop: Awaited<ReturnType<typeof openDesktop>>["desktop"];
}

const LESSON = [
  "[NARRATE:Take a triangle with a square corner.]",
  "[SHAPE:polygon:500,450;500,560;585,560::turquoise]",
  "[NARRATE:Build a square on this side.]",
  "[SHAPE:square:500,450;500,560;400,480:a²:orange]",
  "[STEP:The rule]",
  "[NARRATE:The two squares fill the third.]",
  "[SHAPE:ellipse:600,500;110,50:the same area:yellow]",
  "[MSG:The two small squares always fill the large one.]",
];
const POINTING = [0, 400, 850, 2500, 4400, 6000];

const WRITING = [
  "[SHAPE:polygon:300,450;300,600;430,600::coral]",
  "[TEXT:460,500:the two short sides, squared, add up to the long one squared]",
  "[TEXT:460,620:三平方の定理]",
];
const BOARD_LESSON = [
  "[SHAPE:polygon:380,400;380,550;580,550::coral]",
  "[SHAPE:square:380,400;380,550;230,470::purple]",
  "[TEXT:290,485:9]",
  "[SHAPE:square:380,550;580,550;480,750::purple]",
  "[TEXT:465,660:16]",
  "[TEXT:800,420:c² = 9 + 16]",
  "[TEXT:800,480:c = 5]",
];
const BOARD_MOMENTS = [100, 2500, 7000, 11_000, 17_000, 30_000];
const BOARD_PT = { x: 180, y: 120, w: 1080, h: 600 };
const NOTED = [
  "[TARGET:share:Share]",
  "[TEXT:900,300:sends the chart]",
  "[TARGET:june:Jun, 286]",
  "[TEXT:540,230:your best month so far]",
];

const MARKS: Film = {
  desktop: "charts",
  lane: "point",
  script: [
    "[NARRATE:June was your best month.]",
    "[TARGET:june:Jun, 286]",
    "[NARRATE:To send this chart, press Share.]",
    "[TARGET:share:Share]",
    "[MSG:Share sends the chart.]",
  ],
  moments: [500, 1400, 2200, 2800, 3300, 4200],
};
const CARD: Film = {
  desktop: "fair",
  lane: "",
  script: [],
  steps: [
    ({ core }) =>
      core.cards.ask({
        owner: "agent-ask",
        rank: "question",
        card: {
          text: "Tidy the inbox?\nChoose what I may do on the way.",
          toggles: [
            { id: "job-permit-send", label: "Send emails", on: true },
            { id: "job-permit-delete", label: "Delete files", on: false },
          ],
          actions: [
            { id: "agent-ask-approve", label: "Start" },
            { id: "agent-ask-deny", label: "Not now" },
          ],
        },
      }),
  ],
  moments: [600, 1200],
};
const AREA: Film = {
  desktop: "fair",
  lane: "",
  script: [],
  steps: [
    ({ send }) => send("overlay:draw-start", { mode: "select" }),
    ({ person }) =>
      person.drag([
        { x: 200, y: 250 },
        { x: 420, y: 380 },
        { x: 620, y: 480 },
      ]),
    ({ send }) => send("overlay:region-captured", { ok: true }),
  ],
  moments: [300, 600, 900],
};
function welcome(
  ask: { voice: boolean; why: "first-run" | "replay" },
  moments: number[],
  more: Partial<Film> = {},
): Film {
  return {
    desktop: "fair",
    lane: "",
    script: [],
    steps: [({ send }) => send("overlay:team-welcome", { v: 1, ...ask, token: "film" })],
    moments,
    ...more,
  };
}

const films: Record<string, Film> = {
  question: {
    desktop: "charts",
    lane: "point",
    question: "How do I share this chart?",
    script: ["[NARRATE:To send this, press Share.]", "[TARGET:share:Share]"],
    size: { width: 1000, height: 690 },
    moments: [...Array.from({ length: 28 }, (_, frame) => frame * 50), 2500],
  },
  "welcome-silent": welcome(
    { voice: false, why: "first-run" },
    [
      500, 1000, 3200, 3900, 5200, 6400, 6900, 7800, 8600, 8850, 9500, 10_300, 12_300, 16_400,
      17_600, 18_200, 19_000, 19_600, 21_500, 23_000, 24_000,
    ],
  ),
  "welcome-again": welcome(
    { voice: false, why: "replay" },
    [
      300, 600, 1400, 3000, 5700, 6100, 6700, 7700, 8200, 8800, 10_000, 11_000, 12_100, 13_500,
      15_500, 17_500, 20_600, 22_000, 23_000, 24_000, 25_000,
    ],
  ),
  "welcome-silent-still": welcome({ voice: false, why: "replay" }, [3300, 7000, 9000, 15_300], {
    reduceMotion: true,
  }),
  welcome: welcome(
    { voice: true, why: "replay" },
    [
      800, 1800, 4000, 5500, 7500, 9500, 12_000, 16_000, 24_000, 30_000, 33_000, 36_000, 41_000,
      44_000,
    ],
  ),
  "welcome-3d": welcome(
    { voice: true, why: "replay" },
    [800, 1800, 5500, 6500, 9500, 12_000, 16_000, 24_000, 30_000, 33_000, 36_000, 41_000, 43_500],
    { is3d: true, scale: 1 },
  ),
  "welcome-silent-3d": welcome(
    { voice: false, why: "first-run" },
    [1000, 3200, 6400, 7800, 8850, 9500, 12_300, 17_600, 18_200, 21_500],
    { is3d: true, scale: 1 },
  ),
  "welcome-still": welcome({ voice: true, why: "replay" }, [900, 12_000, 30_000, 43_500], {
    reduceMotion: true,
  }),
  writing: {
    desktop: "evening",
    lane: "teach",
    script: WRITING,
    crop: { x: 260, y: 400, w: 640, h: 280 },
    moments: [1500, 2400, 4000, 6000, 8000, 9000, 10_000, 11_000, 12_500, 14_000, 15_500, 19_000],
  },
  "writing-plain": {
    desktop: "fair",
    lane: "teach",
    isPlain: true,
    script: ["[SHAPE:circle:400,760;440,760::coral]", "[TEXT:470,740:twice the radius, times π]"],
    moments: [1800, 5000, 12_000],
  },
  paper: {
    desktop: "evening",
    lane: "teach",
    board: "paper",
    script: BOARD_LESSON,
    moments: BOARD_MOMENTS,
  },
  ink: {
    desktop: "fair",
    lane: "teach",
    board: "ink",
    script: BOARD_LESSON,
    moments: BOARD_MOMENTS,
  },
  "paper-still": {
    desktop: "evening",
    lane: "teach",
    board: "paper",
    script: ["[NARRATE:Build a square on each short side.]", ...BOARD_LESSON],
    reduceMotion: true,
    moreContrast: true,
    moments: [100, 3000],
  },
  /** The window moves after the answer was generated, between its two marks. */
  moved: {
    ...MARKS,
    steps: [
      () => {},
      ({ desktop }) => {
        const [app] = desktop.state.scene.apps;
        if (app?.windows[0]) app.windows[0].at.x += 160;
        desktop.bringToFront(app?.pid ?? 0);
      },
      () => {}, // time to read the screen
    ],
    moments: [1400, 1900, 2600, 6000],
  },
  form: { desktop: "fair", lane: "point", script: ["[TARGET:day:Day]"], moments: [1500, 3000] },
  steps: {
    desktop: "fair",
    lane: "guide",
    script: ["[STEP:Title]", "[TARGET:title:Title]", "[STEP:Day]", "[TARGET:day:Day]"],
    steps: [() => {}, () => {}, ({ send }) => send("overlay:walkthrough:advance", {})],
    moments: [100, 3000, 3600, 6500],
  },
  "paper-contrast": {
    desktop: "evening",
    lane: "teach",
    board: "paper",
    script: BOARD_LESSON,
    moreContrast: true,
    moments: [7000, 17_000, 30_000],
  },
  "marks-contrast": { ...MARKS, moreContrast: true, moments: [2200, 4200, 6500] },
  "marks-still": { ...MARKS, reduceMotion: true, moments: [200, 2200, 4200] },
  "marks-1": { ...MARKS, scale: 1 },
  "point-contrast": {
    desktop: "charts",
    lane: "point",
    script: ["[POINT:0,0:Share]"],
    moreContrast: true,
    moments: POINTING,
  },
  "lesson-1": {
    desktop: "evening",
    lane: "teach",
    scale: 1,
    script: LESSON,
    moments: [2100, 5000, 7600, 9500, 18_000, 30_000],
  },
  "card-dark": { ...CARD, desktop: "evening" },
  "card-contrast": { ...CARD, moreContrast: true },
  "card-1": { ...CARD, scale: 1 },
  card: CARD,
  "area-dark": { ...AREA, desktop: "evening" },
  "area-contrast": { ...AREA, moreContrast: true, reduceMotion: true },
  "area-1": { ...AREA, scale: 1 },
  area: AREA,
  "lesson-contrast": {
    desktop: "fair",
    lane: "teach",
    script: LESSON,
    reduceMotion: true,
    moreContrast: true,
    moments: [2600, 8000],
  },
  notes: { desktop: "charts", lane: "point", script: NOTED, moments: [1400, 2600, 7000] },
  "notes-light": {
    desktop: "morning",
    display: 1,
    lane: "point",
    script: ["[TARGET:reply:Reply]", "[TEXT:330,520:answers only the sender]"],
    moments: [1500, 2300, 5000],
  },
  balloon: { desktop: "charts", lane: "point", isFull: true, script: NOTED, moments: [3000, 7000] },
  lesson: {
    desktop: "evening",
    lane: "teach",
    script: LESSON,
    moments: [300, 1500, 2100, 3500, 5000, 7600, 9500, 18_000, 30_000],
  },
  still: {
    desktop: "evening",
    lane: "teach",
    script: LESSON,
    reduceMotion: true,
    moments: [50, 2600, 8000],
  },
  point: { desktop: "charts", lane: "point", script: ["[POINT:0,0:Share]"], moments: POINTING },
  ring: {
    desktop: "morning",
    display: 1,
    lane: "point",
    spoken: true,
    script: ["[POINT:0,0:Reply]"],
    moments: [300, 2500, 5200],
  },
  marks: MARKS,
};

const PAGE = "overlay.html";
const HELPERS = fileURLToPath(new URL("../../../native/bin", import.meta.url));
const COLUMNS = 3;
const CELL_WIDTH = 900;
const MOVING_WIDTH = 1200;

/** Timers, frames and the clock stand still until `advance` moves them. Sound could not, so it is refused. */
const STOPPED_CLOCK = `(() => {
  const due = new Map();
  const channel = new MessageChannel();
  const yieldOnce = () => new Promise((done) => { channel.port1.onmessage = done; channel.port2.postMessage(0); });
  let [now, lastId] = [performance.now(), 1e6];
  performance.now = () => now;
  HTMLMediaElement.prototype.play = () => Promise.reject(new Error("no sound in a film"));
  window.setTimeout = (run, ms = 0) => (due.set(++lastId, { run, at: now + ms }), lastId);
  window.frameMs = 16;
  window.requestAnimationFrame = (run) => setTimeout(() => run(now), window.frameMs);
  window.clearTimeout = window.cancelAnimationFrame = (id) => due.delete(id);
  window.advance = async (ms) => {
    for (const end = now + ms; ; ) {
      await yieldOnce();
      const [id, next] = [...due].sort(([, a], [, b]) => a.at - b.at)[0] ?? [];
      if (!next || next.at > end) return void (now = end);
      now = next.at;
      due.delete(id);
      next.run();
    }
  };
  window.playThrough = async () => {
    const isUp = () => document.querySelector("#overlay-root > *");
    while (!isUp()) await yieldOnce();
    while (isUp()) await advance(1000);
  };
  window.pending = () => due.size;
})()`;
const SLICE_MS = 100;
/** In a moving picture: three typed letters, the whole question, and the last picture. */
const [TYPED_MS, READABLE_MS, LAST_MS] = [120, 900, 3000];
/** The main process reads the screen in real time, while the page's clock stands still. */
const READ_MS = 2000;
/** Counts, by element, the points of a fine grid at which the page would take the pointer. */
const CAUGHT = `(() => {
  const caught = {};
  for (let y = 3; y < innerHeight; y += 6) for (let x = 3; x < innerWidth; x += 6) {
    const at = document.elementFromPoint(x, y);
    if (!at || at === document.body || at === document.documentElement) continue;
    const name = at.closest("[class]")?.getAttribute("class") ?? at.tagName;
    caught[name] = (caught[name] ?? 0) + 1;
  }
  return JSON.stringify(caught);
})()`;

const [folder = "films", ...names] = process.argv.slice(2);
process.env["OTTERVALE_PLATFORM"] = "darwin";
process.env["OTTERVALE_TOOLS"] = join(HELPERS, "tools");
mkdirSync(folder, { recursive: true });
for (const [name, film] of Object.entries(films)) {
  if (names.length === 0 || names.includes(name))
    await onStage(film, (stage) => shoot(stage, name, film));
}
if (names.includes("cost")) {
  // The main process says lines in real time, and would fall ever further behind the stopped clock.
  const silent = LESSON.filter((line) => !line.startsWith("[NARRATE"));
  await onStage(
    {
      desktop: "evening",
      lane: "teach",
      script: ["[TEXT:320,640:a² + b²]", ...silent, "[POINT:300,300:there]"],
      moments: [],
    },
    measure,
  );
}
process.exit(0);

type Stage = Awaited<ReturnType<typeof setStage>>;

async function onStage(film: Film, play: (stage: Stage) => Promise<void>): Promise<void> {
  const data = mkdtempSync(join(tmpdir(), "ottervale-film-"));
  finishSetup(data);
  const [display] = scenes[film.desktop].displays;
  const usual = { ...display };
  if (film.scale) Object.assign(display ?? {}, { scale: film.scale });
  if (film.size) Object.assign(display ?? {}, { at: { x: 0, y: 0, ...film.size } });
  const desk = await openDesktop({
    scene: film.desktop,
    system: "mac",
    helpers: HELPERS,
  });
  const dev = await createShell({ data, desktop: desk.port, platform: "darwin", log: () => {} });
  try {
    await play(await setStage(film, desk, dev));
  } finally {
    await dev.stop();
    await desk.close();
    Object.assign(display ?? {}, usual);
    rmSync(data, { recursive: true, force: true, maxRetries: 5 });
  }
}

async function setStage(
  film: Film,
  desk: Awaited<ReturnType<typeof openDesktop>>,
  dev: Awaited<ReturnType<typeof createShell>>,
) {
  const booted = await boot(dev.shell);
  if (!booted) throw new Error("Another copy of the app runs.");
  await booted.home;
  const { core } = await booted.wired;
  const { state, overlays } = core;
  const { fleet } = overlays;
  while (state.firstRunPending || !state.notchMode) await pause(50);
  fleet.startResident();
  const entry = fleet.overlayForDisplay(
    dev.shell.screen.getAllDisplays()[film.display ?? 0] ?? null,
  );
  const window = frontFirst(dev.host, true).find(({ id }) => id === entry?.win.id);
  if (!entry || !window) throw new Error(`There is no ${PAGE} on that display.`);
  const { win, display } = entry;
  while (!fleet.hasLoaded(win)) await pause(50);
  state.win?.hide();
  const person = createPerson(dev);
  await person.moveTo({ x: display.bounds.x + 300, y: display.bounds.y + 680 });
  const wire = await window.webContents.wire();
  const features = [
    ...(film.reduceMotion ? [{ name: "prefers-reduced-motion", value: "reduce" }] : []),
    ...(film.moreContrast ? [{ name: "prefers-contrast", value: "more" }] : []),
  ];
  if (features.length > 0) await wire.send("Emulation.setEmulatedMedia", { features });

  const k = display.scaleFactor;
  const picture = await desk.port.picture(display.id);
  if (!picture) throw new Error("The display has no picture.");
  const png = writePng(picture);
  const view = { w: picture.width, h: picture.height };
  const native = ({ x, y, w, h }: Box) => ({ x: x * k, y: y * k, w: w * k, h: h * k });
  let occupancy: PageMap | null = await readPage(png, k);
  if (film.isFull) occupancy.words?.push(...textRows(view.w, view.h, k));
  if (film.isPlain) win.webContents.send("overlay:resident-life", { on: false });
  if (film.board) {
    const rect = native(BOARD_PT);
    const slot = copySlot(rect);
    const copy = { ...slot, x: rect.x + slot.x, y: rect.y + slot.y };
    const shot = `data:image/png;base64,${Buffer.from(png).toString("base64")}`;
    const sheet = { theme: film.board, rect, copy, close: closeRect(rect, k), view };
    win.webContents.send("overlay:board", { op: "open", ...sheet, shot, image: view });
    win.webContents.send("overlay:board", {
      op: "copy",
      box: native({ x: 80, y: 90, w: 420, h: 300 }),
    });
    occupancy = boardPage(occupancy, rect, [copy], film.board);
  }
  core.screen.setLastRead(readOf(desk.desktop));
  const beats = extractBeats(["```moxel", ...film.script, "```"].join("\n")).beats.map((beat) => {
    const isNamed =
      beat.kind === "target" || (beat.kind === "point" && "x" in beat && beat.x === 0);
    if (!isNamed) return beat;
    const found = desk.desktop.find(beat.label);
    if (!found) throw new Error(`Nothing on the desktop is named "${beat.label}".`);
    const { x, y, width: w, height: h } = found.at;
    const centre = beat.kind === "point" && { x: x + w / 2, y: y + h / 2 };
    return {
      ...beat,
      ...centre,
      grounded: true as const,
      role: roleOf(found).role,
      bounds: { x, y, w, h },
    };
  });
  return {
    wire,
    crop: film.crop && native(film.crop),
    evaluate: (code: string) => window.webContents.evaluate(code, true),
    acting: {
      core,
      desktop: desk.desktop,
      person,
      notchX: display.bounds.x + display.bounds.width / 2,
      send: (channel: string, payload: unknown) => win.webContents.send(channel, payload),
    },
    show: () =>
      beats.length > 0 &&
      overlays.scenes.showOverlayScene(
        { beats, lane: film.lane },
        { coordScale: k, sceneDisplay: display, occupancy, spoken: film.spoken === true },
      ),
    look: (file: string) => {
      return person.look(file, display.id);
    },
  };
}

/** The app in front, as the accessibility reader would report it. */
function readOf(desktop: Parameters<typeof readApp>[0]) {
  const app = readApp(desktop);
  const asked = { menus: false, allRoles: false, woken: false };
  return app && normalizeScene(sceneDocument(app, asked));
}

function textRows(width: number, height: number, k: number): Box[] {
  const pitch = 24 * k;
  const row = (_: unknown, i: number) => ({ x: 0, y: i * pitch, w: width, h: 14 * k });
  return Array.from({ length: Math.floor(height / pitch) }, row);
}

/** The clock must stand still by now, or the slow frames would bring back the 2D look. */
async function turn3d({ evaluate, acting }: Stage): Promise<void> {
  await evaluate(`(${acceptSoftwareGpu.toString()})(); frameMs = 50`);
  for (const look of ["2d", "3d"] as const) acting.send("overlay:resident-look", { look });
  while (!(await evaluate(`!!document.querySelector(".moxel-resident-3d canvas")`)))
    await evaluate("advance(50)");
}

async function shoot(stage: Stage, name: string, { moments, steps = [], is3d, question }: Film) {
  const { evaluate, show, look, crop, acting } = stage;
  const cells: Buffer[] = [];
  const delays: number[] = [];
  async function take(moment: string | number): Promise<void> {
    const file = join(folder, `${name}-${moment}.png`);
    await look(file);
    const picture = sharp(file);
    if (crop) picture.extract({ left: crop.x, top: crop.y, width: crop.w, height: crop.h });
    cells.push(await picture.resize(question ? MOVING_WIDTH : CELL_WIDTH).toBuffer());
  }
  if (question) {
    await acting.person.clickAt({ x: acting.notchX, y: 8 });
    await pause(READ_MS);
    for (const letters of question.match(/.{1,3}/g) ?? []) {
      await acting.person.type(letters);
      await pause(200);
      await take(`typed-${cells.length}`);
      delays.push(TYPED_MS);
    }
    delays.splice(-1, 1, READABLE_MS);
    await acting.person.press("Escape");
    await pause(READ_MS);
  }
  await evaluate(STOPPED_CLOCK);
  if (is3d) await turn3d(stage);
  show();
  await pause(READ_MS);
  let now = 0;
  for (const [index, moment] of moments.entries()) {
    if (steps[index]) {
      await steps[index](acting);
      await pause(READ_MS);
    }
    for (; now < moment; now += Math.min(SLICE_MS, moment - now)) {
      await evaluate(`advance(${Math.min(SLICE_MS, moment - now)})`);
    }
    await pause(700); // the style sheet's animations run in real time
    console.log(`${name} at ${moment} ms catches the pointer on:`, await evaluate(CAUGHT));
    await take(moment);
    delays.push((moments[index + 1] ?? moment + LAST_MS) - moment);
  }
  if (question) {
    const moving = join(folder, `${name}.webp`);
    const joined = sharp(cells, { join: { animated: true } });
    await joined.webp({ delay: delays, lossless: true, effort: 5 }).toFile(moving);
    console.log(moving);
  }
  const file = join(folder, `${name}.png`);
  await sharp(cells, { join: { across: COLUMNS, shim: 8, background: "#fff" } }).toFile(file);
  console.log(file);
}

/** Prints the script time of frames, what is pending at rest, and the growth over 100 lessons. */
async function measure({ evaluate, show, wire }: Stage): Promise<void> {
  // Thread time from a trace, because wall time mostly measures the machine's other work.
  const times: number[] = [];
  wire.on("Tracing.dataCollected", ({ value }) => {
    for (const { name, tdur } of value)
      if (name === "FireAnimationFrame") times.push(Number(tdur ?? 0) / 1000);
  });
  const traced = new Promise((done) => wire.on("Tracing.tracingComplete", done));
  await wire.send("Tracing.start", { traceConfig: { includedCategories: ["devtools.timeline"] } });
  show();
  await pause(18_000);
  await wire.send("Tracing.end");
  await traced;
  times.sort((a, b) => a - b);
  const at = (share: number) => `${times[Math.floor(share * (times.length - 1))]?.toFixed(2)} ms`;
  console.log(
    `${times.length} frames: median ${at(0.5)}, p95 ${at(0.95)} (budget 1 ms), worst ${at(1)}`,
  );

  while (await evaluate(`!!document.querySelector("#overlay-root > *")`)) await pause(500);
  await evaluate(STOPPED_CLOCK);
  for (let lesson = 1; lesson <= 110; lesson++) {
    show();
    await evaluate("playThrough()");
    if (lesson !== 10 && lesson !== 60 && lesson !== 110) continue;
    await evaluate("advance(1000)");
    await pause(1000);
    await wire.send("HeapProfiler.collectGarbage");
    const { nodes, jsEventListeners } = await wire.send("Memory.getDOMCounters");
    const { usedSize } = await wire.send("Runtime.getHeapUsage");
    const rest = await evaluate(
      `pending() + " timers or frames, " + document.getAnimations().length + " animations"`,
    );
    const held = `${nodes} nodes, ${jsEventListeners} listeners, ${Math.round(usedSize / 1024)} KiB`;
    console.log(`after ${lesson} lessons: ${held}; at rest: ${String(rest)}`);
  }
}
