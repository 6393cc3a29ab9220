/**
 * NAME     speech.bench: the app's own share of the delay before and after a spoken line
 * PURPOSE  Moxel must start to speak as soon as the voice allows, and stop as soon as the user does.
 * SCOPE    npm run bench -- speech.bench. Runs the whole app on a simulated Mac; the benchmark is the gateway.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { afterAll, bench, type BenchOptions, describe } from "vitest";
import { createSpeech } from "#dev/gateway/speech.ts";
import type { TalkMode } from "#main/moxel/talk/talk-mode/index.ts";
import { deferred } from "#main/shared/async.ts";
import { bootHere, built, loadApp } from "../../tests/journeys/app-here.ts";

const SENTENCE = "Air scatters blue light far more than red light.";
/** How long the model takes to write a first sentence. */
const MODEL_MS = 500;
/** Long enough for the player to take the output as asleep. */
const ASLEEP_MS = 10_500;

const helpers = fileURLToPath(new URL("native/bin", built));
Object.assign(process.env, {
  OTTERVALE_DEBUG: "1",
  OTTERVALE_PLATFORM: "darwin",
  OTTERVALE_TOOLS: `${helpers}/tools`,
});
const { openDesktop } = await loadApp();
const desk = await openDesktop({ scene: "charts", system: "mac", helpers });
const app = await bootHere({ desktop: desk.port, platform: "darwin" });
await app.home;
afterAll(async () => {
  await app.end();
  await desk.close();
});

const mp3: Uint8Array[] = [];
for await (const chunk of createSpeech().speak(SENTENCE, "en", new AbortController().signal))
  mp3.push(chunk);

const { talk } = app.features;
/** Resolves at the speech request, with the function that delivers the last chunk. */
let requested = deferred<() => void>();
let reported = { playing: deferred<void>(), ended: deferred<void>() };

async function stream(): Promise<Response> {
  const sound = new ReadableStream<Uint8Array>({
    start(body) {
      for (const chunk of mp3) body.enqueue(chunk);
      requested.resolve(() => body.close());
    },
  });
  return new Response(sound);
}
Object.assign(app.core.models.account, { gateway: () => ({ stream }) });
app.core.shell.ipcMain.on("moxel:tts:playback", (_event, report) => {
  reported[Reflect.get(Object(report), "state") === "playing" ? "playing" : "ended"].resolve();
});

async function commitTurn(idleMs = 0): Promise<void> {
  const question = talk.bargeInNewTurn();
  await sleep(idleMs);
  talk.armTurn(question);
  await sleep(MODEL_MS);
  requested = deferred();
  reported = { playing: deferred(), ended: deferred() };
}

function writeFirstSentence(): Promise<() => void> {
  (talk.engine as TalkMode).emit("tts:first", { text: SENTENCE, lang: "en" });
  return requested.promise;
}

let deliverLastChunk = (): void => {};
async function fetchLine(idleMs = 0): Promise<void> {
  await commitTurn(idleMs);
  deliverLastChunk = await writeFirstSentence();
  await sleep(50);
}

async function hearLine(): Promise<void> {
  deliverLastChunk();
  await reported.playing.promise;
}

/** Runs `prepare`, untimed, before every iteration. */
function after(prepare: () => Promise<void>, iterations = 15): BenchOptions {
  const setup: BenchOptions["setup"] = (task) => void (task.opts.beforeEach = prepare);
  return { setup, iterations, time: 0, warmupIterations: 1, warmupTime: 0 };
}

describe("from the first whole sentence to the speech request, within 10 ms", () => {
  bench(
    "an armed turn",
    async () => {
      await writeFirstSentence();
    },
    after(commitTurn),
  );
});

describe("from the last chunk to sound, within 80 ms", () => {
  bench(
    "the first line after a silence",
    hearLine,
    after(() => fetchLine(ASLEEP_MS), 5),
  );
  bench("a later line", hearLine, after(fetchLine));
});

describe("from a new hold to silence, within 50 ms", () => {
  bench(
    "until the player has reported the end",
    async () => {
      talk.bargeInNewTurn();
      await reported.ended.promise;
    },
    after(() => fetchLine().then(hearLine)),
  );
});
