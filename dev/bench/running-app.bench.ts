/**
 * NAME     running-app.bench: what a turn, a drawn frame and rest cost in the whole app, and how well the face keeps time
 * PURPOSE  The user should wait only for the model, see smooth ink and a face that speaks, and pay nothing at rest.
 * SCOPE    npm run bench -- running-app
 * NOTES    The capture and the model answer at once, and the app in front is not read, or was read during the hold. So
 *          only the app's own time counts.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate as nextTurn, setTimeout as pause } from "node:timers/promises";
import sharp from "sharp";
import { afterAll, describe } from "vitest";
import { finishSetup } from "#dev/driver/launch.ts";
import { openDesktop } from "#dev/desktop/port.ts";
import { createPerson } from "#dev/driver/person.ts";
import { LESSON_REPLY } from "#dev/fixtures/lesson-reply.ts";
import type { CdpSession } from "#dev/shell/browser.ts";
import { loadBundle } from "#dev/shell/bundle.ts";
import { createShell } from "#dev/shell/index.ts";
import { projectRoot } from "#dev/shell/project-root.ts";
import { pcm } from "#dev/test-kit/sound.ts";
import { toWav } from "#main/audio/pcm.ts";
import type { SttSession } from "#main/speech/stt-session.ts";
import { SPEECH } from "#page/lib/moxel/character/life/voice-line.ts";
import { extractBeats } from "#page/lib/moxel/script/beats/index.ts";
import { cpuMs, measured } from "./measured.ts";

const DRAWING_MS = 2_000;
const REST_MS = 3_000;
const SETTLE_MS = 1_000;
const HOLD_MS = 2_500;
const REQUEST_LIMIT_MS = 10_000;

const data = mkdtempSync(join(tmpdir(), "ottervale-bench-"));
finishSetup(data);
const helpers = join(projectRoot(), "dist/native/bin");
process.env["OTTERVALE_PLATFORM"] = "win32";
process.env["OTTERVALE_STT"] = "on-device";
process.env["OTTERVALE_TOOLS"] = join(helpers, "tools");
const desk = await openDesktop({ system: "windows", helpers });
const dev = await createShell({ data, desktop: desk.port, deferReady: true, log() {} });
const booted = await (await loadBundle({ withHelpers: true })).boot(dev.shell);
dev.becomeReady();
const { core, features: { answer, input, stt, tts } = {} } = (await booted?.wired) ?? {};
if (!core || !answer || !input || !stt || !tts) throw new Error("The app did not start.");
await booted?.home;
const person = createPerson(dev);
await person.waitFor("overlay.html", "!!document.querySelector('.moxel-resident')");
afterAll(async () => {
  await dev.stop();
  await desk.close();
  rmSync(data, { recursive: true, force: true });
});

const { id: displayId } = dev.shell.screen.getPrimaryDisplay();
const screen = await desk.port.picture(displayId);
if (!screen) throw new Error("The desktop has no picture.");
const raw = { width: screen.width, height: screen.height, channels: 4 } as const;
const jpeg = await sharp(screen.data, { raw }).resize(1568).jpeg().toBuffer();
const image = `data:image/jpeg;base64,${jpeg.toString("base64")}`;
Object.assign(answer.typedParts, {
  captureAskPicture: async () => ({ image, displayId, resizeScale: screen.width / 1568 }),
  screenInventory: async () => () => "",
  isSpoken: () => false,
});
let requestLeftAt = 0;
const realProvider = core.models.createProvider;
const createProvider: typeof realProvider = (settings) => ({
  ...realProvider(settings),
  supportsImages: true,
  ready: true,
  async stream({ onToken }) {
    await nextTurn(); // a request is written only once the caller has yielded
    requestLeftAt = performance.now();
    onToken?.("Blue light scatters most.");
    return "Blue light scatters most.";
  },
});
Object.assign(core.models, { createProvider });

describe("a typed turn, in wall time", () => {
  measured("from the question until the request leaves, within 50 ms", async () => {
    await pause(SETTLE_MS);
    const askedAt = performance.now();
    await answer.answerLane("ask", "Why is the sky blue?");
    if (requestLeftAt < askedAt) throw new Error("No request was made.");
    return requestLeftAt - askedAt;
  });
});

/** As long as a short hold takes to transcribe. The wait for the overlay's drag report runs beside it. */
const HEARING_MS = 400;
let heardAfterMs = 0;
const recogniser: SttSession = {
  async flushAndClose() {
    const askedAt = performance.now();
    await pause(HEARING_MS);
    heardAfterMs = performance.now() - askedAt;
    return "How do I share this chart?";
  },
  sendAudio() {},
  close() {},
  on() {},
};
Object.assign(stt.parts, { deviceReady: () => true, openDevice: async () => recogniser });
const capture: typeof core.screen.captureScreenshot = async ({ meta } = {}) => {
  const resizeScale = screen.width / 1568;
  const imageHeight = Math.round(screen.height / resizeScale);
  if (meta) Object.assign(meta, { imageWidth: 1568, imageHeight, resizeScale });
  return image;
};
Object.assign(core.screen, { captureScreenshot: capture });

describe("a spoken turn without the recogniser, in wall time", () => {
  measured("from the release until the request leaves, within 50 ms", async () => {
    await pause(SETTLE_MS);
    input.handleInputTapAction("talk:hold");
    await pause(HOLD_MS);
    const releasedAt = performance.now();
    input.handleInputTapAction(`talk:release:${HOLD_MS}`);
    while (requestLeftAt < releasedAt) {
      if (performance.now() - releasedAt > REQUEST_LIMIT_MS)
        throw new Error("No request was made.");
      await pause(1);
    }
    return requestLeftAt - releasedAt - heardAfterMs;
  });
});

const pages = await Promise.all(
  [...dev.host.windows].map(async ({ webContents }) => {
    const wire = await webContents.wire();
    await wire.send("Performance.enable", { timeDomain: "threadTicks" });
    return { webContents, wire };
  }),
);
const overlay = pages.find(({ webContents }) => webContents.getURL().includes("overlay.html"));
if (!overlay) throw new Error("There is no overlay.");
const ink = extractBeats(LESSON_REPLY).beats.filter(({ kind }) => kind !== "narrate");
const drawLesson = () => core.overlays.scenes.showOverlayScene({ beats: ink, lane: "teach" });

describe("a frame while a lesson is drawn, on average", () => {
  const perFrame = (metric: string) => async () => {
    const before = await pageMs(overlay.wire, metric);
    drawLesson();
    const frames = await overlay.webContents.evaluate(`new Promise((done) => {
      const end = performance.now() + ${DRAWING_MS};
      const count = (n) => requestAnimationFrame((now) => (now < end ? count(n + 1) : done(n)));
      count(1);
    })`);
    return ((await pageMs(overlay.wire, metric)) - before) / Number(frames);
  };
  measured("script, within 1 ms", perFrame("ScriptDuration"));
  measured("all of the page's main thread, within 8 ms", perFrame("TaskDuration"));
});

describe("one second of rest after a drawn answer", () => {
  const totalMs = async () => {
    const inPages = await Promise.all(pages.map(({ wire }) => pageMs(wire, "TaskDuration")));
    return inPages.reduce((sum, ms) => sum + ms, cpuMs());
  };
  measured("the main process and the pages' main threads, within 10 ms", async () => {
    drawLesson();
    overlay.webContents.send("overlay:clear"); // only the page knows, as when a scene fades
    await pause(SETTLE_MS);
    const before = await totalMs();
    await pause(REST_MS);
    return ((await totalMs()) - before) / (REST_MS / 1000);
  });
});

const VOICE_RATE = 24_000;
const SYLLABLE_MS = 300;
const SYLLABLES = 20;

describe("a spoken line, in wall time", () => {
  const each = (VOICE_RATE * SYLLABLE_MS) / 1000;
  const swell = (i: number) => 9_000 * Math.sin((Math.PI * i) / each) ** 2 * Math.sin(i / 15);
  const line = toWav(pcm(SYLLABLES * each, swell), VOICE_RATE);
  const speaker = tts.sink.speaker({ onHeard() {}, onOver() {}, onStop: () => true });
  let gen = 1_000_000;

  measured("from the planned opening of the eyes to the real one, within 50 ms", async () => {
    // A new life, because one whose ticks are slow is stopped, and this computer may be busy.
    for (const moxelLife of [false, true]) {
      await person.evaluate("index.html", `ov.settingsSet({ moxelLife: ${moxelLife} })`);
      await person.waitFor("overlay.html", `!!document.querySelector(".ml-life") === ${moxelLife}`);
    }
    await person.evaluate(
      "index.html",
      `window.spoken = [];
      window.RealAudio ??= Audio;
      window.Audio = function (address) {
        spoken.push(new RealAudio(address));
        return spoken.at(-1);
      }, 0`,
    );
    speaker.playing({ gen: ++gen, mime: "audio/wav" });
    speaker.chunk(line);
    speaker.done({ ok: true });
    const startedAt = Number(
      await person.waitFor(
        "index.html",
        `(() => {
          const line = spoken.find((it) => it.currentTime > 1); // a short silence wakes the output first
          return line && performance.timeOrigin + performance.now() - 1000 * line.currentTime;
        })()`,
      ),
    );
    const frames = await person.evaluate(
      "overlay.html",
      `new Promise((done) => {
        const eyes = document.querySelector(".moxel-resident .moxel-eyes");
        const frames = [];
        const end = performance.now() + ${(SYLLABLES / 2) * SYLLABLE_MS};
        (function film() {
          const now = performance.now();
          frames.push([performance.timeOrigin + now, Number(eyes.style.scale.split(" ")[1] ?? 1)]);
          if (now < end) requestAnimationFrame(film); else done(frames);
        })();
      })`,
    );
    await person.evaluate("index.html", "window.Audio = RealAudio, 0");
    return lagOf(frames as [at: number, open: number][], startedAt);
  });
});

/** The median, over the syllables, of how far from its time the eyes are widest. */
function lagOf(
  frames: readonly (readonly [at: number, open: number])[],
  startedAt: number,
): number {
  const lags = Array.from({ length: SYLLABLES }, (_, k) => {
    const planned = startedAt + (k + 0.5) * SYLLABLE_MS - SPEECH.eyeLeadMs;
    const near = frames.filter(([at]) => Math.abs(at - planned) < SYLLABLE_MS / 2);
    const [widest] = near.toSorted(([, a], [, b]) => b - a);
    return near.length > 5 && widest ? [widest[0] - planned] : [];
  }).flat();
  if (lags.length < SYLLABLES / 4) throw new Error("Too few frames were drawn.");
  return Math.abs(lags.toSorted((a, b) => a - b)[lags.length >> 1] ?? Number.NaN);
}

async function pageMs(wire: CdpSession, metric: string): Promise<number> {
  const { metrics } = await wire.send("Performance.getMetrics");
  return 1000 * (metrics.find(({ name }) => name === metric)?.value ?? Number.NaN);
}
