/**
 * NAME     long-day: uses the whole app for a day in fast motion, and reports what it left behind
 * PURPOSE  Finds leaks that no single turn shows: memory, nodes, timers, files, processes, and the user's words on disk.
 * SCOPE    Run `npm run build`, then `node dist/dev/bench/long-day.js [--turns=1000] [--keep=FOLDER]`. Exits with 1 if a
 *          leak is found.
 * NOTES    Most turns go without a new picture and read of the screen, because real ones take seconds on a busy computer.
 *          Heaps are measured after a collection. The main process's heap includes the simulated desktop and shell.
 *          --keep saves heap snapshots and the data folder there.
 */
import { fork } from "node:child_process";
import {
  createWriteStream,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { Session } from "node:inspector/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { setFlagsFromString, writeHeapSnapshot } from "node:v8";
import { runInNewContext } from "node:vm";
import { connectDesktop } from "#dev/desktop/connect.ts";
import { openDesktop } from "#dev/desktop/port.ts";
import { sitDown } from "#dev/driver/at-desk.ts";
import { hear } from "#dev/driver/hear.ts";
import { finishSetup } from "#dev/driver/launch.ts";
import { createPerson } from "#dev/driver/person.ts";
import { controlClock } from "#dev/driver/skip-time.ts";
import { signedInEnv } from "#dev/gateway/app-env.ts";
import { arrangeGateway } from "#dev/gateway/arrange.ts";
import { startGateway } from "#dev/gateway/server.ts";
import { loadBundle } from "#dev/shell/bundle.ts";
import { createShell } from "#dev/shell/index.ts";
import { projectRoot } from "#dev/shell/project-root.ts";
import { espeak, speak } from "#dev/test-kit/spoken.ts";
import { toWav } from "#main/audio/pcm.ts";
import type { CaptureMeta } from "#main/screen/capture/screen.ts";

const HUNDRED = 100;
const HALF_HOUR_MS = 30 * 60_000;
const PATIENCE_MS = 90_000;
const SETTLE_MS = 3_000;
const REST_MS = 10_000;
const EXIT_MS = 10_000;
/** What a heap or a count may differ by, for caches that fill and text of another length. */
const GROWTH = 1.03;
const SPARE_KB = 512;
const SPARE_COUNT = 3;
const SOUND_FILE = "said.wav";
const HOLD_MS = 4_000;
/** Unusual words, each used in one place only, so that a search for them shows what was stored. */
const MARKERS = {
  typed: "zorbliquat",
  spoken: "fennimarsh",
  recorded: "wumpersand",
  noted: "quillobrant",
  "in a task": "sk-live-9f8a7b6c5d4e3f2a1b0c",
  "on the screen": "sk-live-4d1e7c0b92a86f35d7e1",
} as const;
/** How files of pictures and sounds begin. */
const PICTURE_OR_SOUND = /^(\x89PNG|\xff\xd8\xff|GIF8|RIFF|ID3|OggS|fLaC)/;

const { values } = parseArgs({
  options: {
    turns: { type: "string", default: "1000" },
    keep: { type: "string" },
    /** Given to the process that runs the app. */
    folder: { type: "string" },
    /** Given to the process that runs the gateway. */
    gateway: { type: "boolean" },
  },
});

if (values.gateway) {
  const gateway = await startGateway({ paceMs: 0 });
  gateway.speech.hear = async () => `We said ${MARKERS.recorded}.`;
  process.send?.(signedInEnv(gateway, "ada@ottervale.example"));
  process.once("disconnect", () => process.exit(0));
} else if (values.folder) {
  process.exit((await liveThroughDay(values.folder)) ? 0 : 1);
} else {
  process.exitCode = (await superviseDay()) ? 0 : 1;
}

interface PageState {
  page: string;
  heapKb: number;
  nodes: number;
  listeners: number;
  documents: number;
}
interface Measurement {
  turns: number;
  heapKb: number;
  externalKb: number;
  openFiles: number;
  processes: number;
  timers: number;
  pages: PageState[];
}

/** Runs the app in another process, and then looks at what it left behind. */
async function superviseDay(): Promise<boolean> {
  const folder = values.keep ?? mkdtempSync(join(tmpdir(), "ottervale-day-"));
  const temporary = join(folder, "tmp");
  mkdirSync(temporary, { recursive: true });
  const args = [...process.argv.slice(2), `--folder=${folder}`];
  const env = { ...process.env, TMPDIR: temporary };
  const day = fork(fileURLToPath(import.meta.url), args, { env, silent: true });
  const output = createWriteStream(join(folder, "output.log"));
  for (const stream of [day.stdout, day.stderr]) {
    stream?.pipe(process.stdout, { end: false });
    stream?.pipe(output, { end: false });
  }
  const code = await new Promise((done) => day.once("close", done));
  await new Promise<void>((done) => output.end(done));

  const started = () => startedWith(`TMPDIR=${temporary}`);
  for (const end = performance.now() + EXIT_MS; started().length > 0; await pause(100))
    if (performance.now() > end) break;
  const left = [...started(), ...readdirSync(temporary)];
  const found = findMarkers(folder);
  console.log(`\nProcesses and temporary files left:\n  ${left.join("\n  ") || "none"}`);
  console.log(`Words found on disk:\n  ${found.join("\n  ") || "none"}`);
  if (!values.keep) rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  return code === 0 && left.length === 0 && found.length === 0;
}

async function liveThroughDay(folder: string): Promise<boolean> {
  const data = join(folder, "data");
  finishSetup(data);

  const gateway = fork(fileURLToPath(import.meta.url), ["--gateway"]);
  const env = await new Promise<Record<string, string>>((done) =>
    gateway.once("message", (sent) => done(Object(sent))),
  );
  const helpers = join(projectRoot(), "dist/native/bin");
  Object.assign(process.env, env, {
    OTTERVALE_PLATFORM: "win32",
    OTTERVALE_TOOLS: join(helpers, "tools"),
    OTTERVALE_QUIET_START: "1",
    OTTERVALE_DEBUG: "1",
    OTTERVALE_STT: "hosted-batch",
  });
  const desk = await openDesktop({ scene: "morning", system: "windows", helpers });
  await arrangeGateway(String(env["QRX_GATEWAY_URL"]), "desktop", { address: desk.address });
  const hands = await sitDown(await connectDesktop(desk.address));
  const sound = join(folder, SOUND_FILE);
  const { frames } = speak([500, "we will ship the new release on friday", 1500], espeak);
  writeFileSync(sound, toWav(Buffer.concat(frames)));
  const { root, boot } = await loadBundle({ withHelpers: true });
  let exited = (): void => {};
  const gone = new Promise<void>((done) => (exited = done));
  const dev = await createShell({
    data,
    root,
    desktop: desk.port,
    deferReady: true,
    microphone: sound,
    systemSound: sound,
    exited,
    log() {},
  });
  const booted = await boot(dev.shell);
  if (!booted) throw new Error("Another copy runs on this data folder.");
  const { clock } = booted.root;
  const { skipTime, stopTimers } = controlClock(clock);
  const timers = watchTimers(clock);
  dev.becomeReady();
  const { core, features } = await booted.wired;
  const { answer, talk, routing, agent, notetaker } = features;
  if (!answer || !talk || !routing || !agent || !notetaker)
    throw new Error(booted.failures.join("\n"));
  await booted.home;
  const person = createPerson(dev);
  await person.waitFor("index.html", "ov.authStatus().then(({ signedIn }) => signedIn)");
  await person.waitFor("overlay.html", "!!document.querySelector('.moxel-resident')");
  await person.evaluate(
    "index.html",
    `ov.settingsSet({ tts: { provider: "off" }, cua: { computerUse: true } })`,
  );

  const until = async (what: string, look: () => unknown): Promise<void> => {
    for (const end = performance.now() + PATIENCE_MS; !look(); await pause(10))
      if (performance.now() > end) throw new Error(`Waited too long for ${what}.`);
  };
  const app = { core, features: { talk, routing } };
  const { sceneReads } = core.screen;
  const real = { capture: core.screen.captureScreenshot, read: sceneReads.read.bind(sceneReads) };
  const askPicture = answer.typedParts.captureAskPicture;
  let isScreenKept = false;
  let shot: ReturnType<typeof real.capture> | null = null;
  const shotMeta: Partial<CaptureMeta> = {};
  let scene: ReturnType<typeof real.read> | null = null;
  const capture: typeof real.capture = (options = {}) => {
    if (!isScreenKept || !shot) {
      shot = real.capture({ ...options, meta: shotMeta });
    }
    return shot.then((picture) => {
      const { resizeScale, imageWidth, imageHeight, sourceWidth, sourceHeight } = shotMeta;
      const size = { resizeScale, imageWidth, imageHeight, sourceWidth, sourceHeight };
      if (options.meta) Object.assign(options.meta, size);
      return picture;
    });
  };
  Object.assign(core.screen, { captureScreenshot: capture });
  sceneReads.read = (options) => {
    if (isScreenKept && scene) return scene;
    const reading = real.read(options);
    void reading.then(({ available }) => {
      if (available) scene = reading;
    });
    return reading;
  };

  await person.evaluate(
    "index.html",
    `ov.on("moxel:talk:transcript", ({ transcript }) => (window.heard = transcript)), 0`,
  );
  desk.desktop.change("letter", `The key is ${MARKERS["on the screen"]}`);

  const displays = [...desk.desktop.state.scene.displays];
  const hall = { id: 9, label: "Hall", at: { x: 5000, y: 0, width: 800, height: 600 }, scale: 1 };
  const countOverlays = () => core.state.overlays.size;
  const mail = desk.desktop.state.scene.apps.find(({ name }) => name === "Mail");

  const events: Record<string, () => Promise<unknown>> = {
    async card() {
      const shown = core.cards.ask({ owner: "bench", rank: "notice", card: { text: "Saved." } });
      await pause(50);
      shown.close();
    },
    async display() {
      desk.desktop.setDisplays([...displays, hall]);
      await until("the new display's overlay", () => countOverlays() === displays.length + 1);
      desk.desktop.setDisplays(displays);
      await until("the removed display's overlay", () => countOverlays() === displays.length);
    },
    async run() {
      if (mail) desk.desktop.bringToFront(mail.pid);
      const before = agent.sessions.listSessions().at(-1);
      await hear(app, `Click "Reply", type "${MARKERS["in a task"]}" into "Message"`);
      await until("the run", () => agent.sessions.listSessions().at(-1) !== before);
      await until("the run's end", () => !agent.sessions.inputBusy());
    },
    async meeting() {
      const press = `document.querySelector("#nt-start").click()`;
      await person.evaluate("index.html", press);
      await until("the recording", () => notetaker.capturing());
      await person.evaluate(
        "index.html",
        `(() => {
          const notes = document.querySelector("#notes-body");
          notes.value = "Remember ${MARKERS.noted}";
          notes.dispatchEvent(new Event("input", { bubbles: true }));
        })()`,
      );
      await person.waitFor("index.html", "ov.ntTranscriptGet().then(({ length }) => length > 0)");
      await person.evaluate("index.html", press);
      await until("the recording's end", () => !notetaker.capturing());
    },
    async hold() {
      await person.evaluate("index.html", "window.heard = ''");
      await hands.hold("talk", HOLD_MS);
      await person.waitFor("index.html", "window.heard !== ''");
    },
    spoken: () => hear(app, `How are you today, ${MARKERS.spoken}?`),
    lesson: () => answer.answerLane("moxel", "Explain Pythagoras"),
    typed: () => answer.answerLane("ask", `Why is the sky blue over ${MARKERS.typed}?`),
  };
  const eventAt = (turn: number): string => {
    const at = turn % HUNDRED;
    if (at === 50) return "meeting";
    if (at === 70) return "hold";
    if (turn % 250 === 20) return "run"; // the slowest by far
    if (at % 50 === 35) return "display";
    if (at % 10 === 5) return "card";
    if (at % 10 === 7) return "spoken";
    return at % 10 === 3 ? "lesson" : "typed";
  };

  const faults = new Map<string, number>();
  const measure = async (turns: number): Promise<Measurement> => {
    await skipTime(HALF_HOUR_MS);
    await pause(SETTLE_MS);
    collectGarbage();
    const { heapUsed, external } = process.memoryUsage();
    const pages = await Promise.all(
      [...dev.host.windows].map(async ({ webContents }) => {
        const wire = await webContents.wire();
        await wire.send("HeapProfiler.collectGarbage");
        await wire.send("Performance.enable", {});
        const { metrics } = await wire.send("Performance.getMetrics");
        const read = (wanted: string) => metrics.find(({ name }) => name === wanted)?.value ?? 0;
        return {
          page: pageName(webContents.getURL()),
          heapKb: Math.round(read("JSHeapUsedSize") / 1024),
          nodes: read("Nodes"),
          listeners: read("JSEventListeners"),
          documents: read("Documents"),
        };
      }),
    );
    return {
      turns,
      heapKb: Math.round(heapUsed / 1024),
      externalKb: Math.round(external / 1024),
      openFiles: readdirSync("/proc/self/fd").length,
      processes: childrenOf(process.pid).length,
      timers: timers.size,
      pages,
    };
  };

  const wanted = Number(values.turns);
  const measurements: Measurement[] = [];
  for (let turn = 0; turn < wanted; turn++) {
    const name = eventAt(turn);
    const startedAt = performance.now();
    Object.assign(answer.typedParts, {
      captureAskPicture: name === "typed" && turn % 10 !== 0 ? async () => null : askPicture,
    });
    isScreenKept = name !== "run" && turn % HUNDRED !== 7;
    await events[name]?.().catch((error: unknown) => {
      const line = `${name}: ${String(error)}`;
      faults.set(line, (faults.get(line) ?? 0) + 1);
    });
    if (values.keep)
      console.log(`${turn} ${name}: ${Math.round(performance.now() - startedAt)} ms`);
    if ((turn + 1) % HUNDRED !== 0) continue;
    const now = await measure(turn + 1);
    measurements.push(now);
    console.log(JSON.stringify(now));
    if (values.keep && (turn + 1 === HUNDRED || turn + 1 === wanted))
      writeHeapSnapshot(join(folder, `main-${turn + 1}.heapsnapshot`));
  }
  for (const [line, times] of faults) console.log(`${times} × ${line}`);
  const grown = growthOf(measurements);
  console.log(`\nGrown since the first hundred turns:\n  ${grown.join("\n  ") || "nothing"}`);
  await skipTime(HALF_HOUR_MS);
  await pause(SETTLE_MS);

  console.log("\nTimers that are running:");
  for (const line of tally(timers.values())) console.log(`  ${line}`);
  console.log(`\nFunctions called in ${REST_MS / 1000} s of rest:`);
  for (const line of await callsAtRest(dev)) console.log(`  ${line}`);

  // Chromium compresses its own files, so what the pages keep is written down to be searched.
  const pages = [...dev.host.windows].map(({ webContents }) => webContents.getURL());
  const kept = await Promise.all(
    pages.map((page) => person.evaluate(page, "[{ ...localStorage }, { ...sessionStorage }]")),
  );
  writeFileSync(join(folder, "page-storage.json"), JSON.stringify(kept));

  dev.shell.app.quit();
  await gone;
  stopTimers();
  await desk.close();
  gateway.disconnect();
  return grown.length === 0 && faults.size === 0;
}

/** Returns a line for each figure that is clearly higher at the end than after the first hundred turns. */
function growthOf(measurements: readonly Measurement[]): string[] {
  const [first, last] = [measurements[0], measurements.at(-1)];
  if (!first || !last) return [];
  const { pages: firstPages, turns: _, ...firstMain } = first;
  const compare = (where: string, before: object, after: object): string[] =>
    Object.entries(before).flatMap(([name, value]) => {
      const now: unknown = Reflect.get(after, name);
      if (typeof value !== "number" || typeof now !== "number") return [];
      const limit = value * GROWTH + (name.endsWith("Kb") ? SPARE_KB : SPARE_COUNT);
      return now > limit ? [`${where}: ${name} from ${value} to ${now}`] : [];
    });
  return [
    ...compare("main process", firstMain, last),
    ...firstPages.flatMap((page) => {
      const same = last.pages.find((one) => one.page === page.page);
      return same ? compare(page.page, page, same) : [];
    }),
  ];
}

/** Returns the place in the code at which each running timer was started. */
function watchTimers(clock: {
  after(ms: number, task: () => void): () => void;
  every(ms: number, task: () => void): () => void;
}): Map<symbol, string> {
  const running = new Map<symbol, string>();
  const note = (kind: string, ms: number): symbol => {
    const id = Symbol(kind);
    const [, , , ...callers] = (new Error("started").stack ?? "").split("\n");
    const places = callers.slice(0, 2).map((line) => line.trim().replace(/file:.*\/dist\//, ""));
    running.set(id, `${kind} ${Math.round(ms)} ms ${places.join(" < ")}`);
    return id;
  };
  const real = { after: clock.after.bind(clock), every: clock.every.bind(clock) };
  clock.after = (ms, task) => {
    const id = note("after", ms);
    const stop = real.after(ms, () => {
      running.delete(id);
      task();
    });
    return () => {
      running.delete(id);
      stop();
    };
  };
  clock.every = (ms, task) => {
    const id = note("every", ms);
    const stop = real.every(ms, task);
    return () => {
      running.delete(id);
      stop();
    };
  };
  return running;
}

/** The overlays' query tells them apart by the display's insets. */
function pageName(address: string): string {
  const { pathname, searchParams } = new URL(address);
  const inset = searchParams.get("insetBottom");
  return `${pathname.split("/").at(-1)}${inset ? ` (inset ${inset})` : ""}`;
}

function tally(lines: Iterable<string>): string[] {
  const counts = new Map<string, number>();
  for (const line of lines) counts.set(line, (counts.get(line) ?? 0) + 1);
  return [...counts].map(([line, times]) => `${times} × ${line}`).toSorted();
}

/** Returns each of the app's functions that ran although nobody did anything, by page. */
async function callsAtRest(dev: Awaited<ReturnType<typeof createShell>>): Promise<string[]> {
  type Coverage = {
    url: string;
    functions: { functionName: string; ranges: { count: number }[] }[];
  };
  const read = (where: string, result: Coverage[]): string[] =>
    result
      .filter(({ url }) => /\/src\/main\/|\/renderer\/|\.html/.test(url))
      .flatMap(({ url, functions }) =>
        functions.map(({ functionName, ranges: [range] }) => ({
          times: range?.count ?? 0,
          line: `${where}: ${functionName || "(anonymous)"} in ${url.split("/").at(-1)}`,
        })),
      )
      .filter(({ times }) => times > 0)
      .toSorted((a, b) => b.times - a.times)
      .map(({ times, line }) => `${times} × ${line}`);

  const main = new Session();
  main.connect();
  await main.post("Profiler.enable");
  await main.post("Profiler.startPreciseCoverage", { callCount: true, detailed: false });
  const pages = await Promise.all(
    [...dev.host.windows].map(async ({ webContents }) => {
      const wire = await webContents.wire();
      await wire.send("Profiler.enable");
      await wire.send("Profiler.startPreciseCoverage", { callCount: true, detailed: false });
      return { wire, name: pageName(webContents.getURL()) };
    }),
  );
  await pause(REST_MS);
  const lines = read("main", (await main.post("Profiler.takePreciseCoverage")).result);
  for (const { wire, name } of pages)
    lines.push(...read(name, (await wire.send("Profiler.takePreciseCoverage")).result));
  main.disconnect();
  return lines;
}

function collectGarbage(): void {
  setFlagsFromString("--expose-gc");
  const collect: () => void = runInNewContext("gc");
  collect();
  collect();
}

/** Returns the commands of all processes that descend from this one, except Chromium's. */
function childrenOf(parent: number): string[] {
  return readdirSync("/proc").flatMap((id) => {
    if (!/^\d+$/.test(id)) return [];
    try {
      const status = readFileSync(`/proc/${id}/stat`, "utf8");
      const after = status.slice(status.lastIndexOf(")") + 2).split(" ");
      if (Number(after[1]) !== parent) return [];
      const program = readlinkSync(`/proc/${id}/exe`);
      const command = readFileSync(`/proc/${id}/cmdline`, "utf8").split("\0").slice(0, 3).join(" ");
      return /chrom/.test(program) ? [] : [command, ...childrenOf(Number(id))];
    } catch {
      return []; // it has just ended
    }
  });
}

/** Returns the commands of the running processes that have this line in their environment. */
function startedWith(line: string): string[] {
  return readdirSync("/proc").flatMap((id) => {
    try {
      const environment = readFileSync(`/proc/${id}/environ`, "utf8").split("\0");
      if (!environment.includes(line)) return [];
      return [readFileSync(`/proc/${id}/cmdline`, "utf8").split("\0").slice(0, 3).join(" ")];
    } catch {
      return []; // not a process, or one that has just ended
    }
  });
}

/** Returns a line for each file that holds one of the words, and for each picture or recording. */
function findMarkers(folder: string): string[] {
  const wanted = Object.entries(MARKERS).map(([kind, word]) => ({ kind, forms: formsOf(word) }));
  return readdirSync(folder, { recursive: true, withFileTypes: true }).flatMap((entry) => {
    if (!entry.isFile() || entry.name.endsWith(".heapsnapshot") || entry.name === SOUND_FILE)
      return [];
    const path = join(entry.parentPath, entry.name);
    const content = readFileSync(path);
    const found = wanted
      .filter(({ forms }) => forms.some((form) => content.includes(form)))
      .map(({ kind }) => kind);
    if (PICTURE_OR_SOUND.test(content.toString("latin1", 0, 4))) found.push("picture or sound");
    return found.map((kind) => `${kind}: ${path.slice(folder.length + 1)}`);
  });
}

/** In Base64, a word looks different at each of three positions. */
function formsOf(word: string): Buffer[] {
  const inBase64 = [0, 1, 2].map((before) => {
    const text = Buffer.from("_".repeat(before) + word).toString("base64");
    const whole = Math.floor(((before + word.length) * 8) / 6);
    return Buffer.from(text.slice(Math.ceil((before * 8) / 6), whole));
  });
  return [Buffer.from(word), Buffer.from(word, "utf16le"), ...inBase64];
}
