import { mkdirSync, writeFileSync } from "node:fs";
import { gunzipSync } from "node:zlib";
import { describe, expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { planPromises } from "#main/editing/gates/cards/card-promises.ts";
import { createIssuedPaths } from "#main/services/security/issued-paths.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { StyleRequest } from "#main/shared/video-wire.ts";
import { registerJobsIpc, type JobCalls } from "../ipc/jobs.ts";
import { bufferSource } from "../listener/pcm-source.ts";
import type { ProbedRecording } from "../listener/recording-facts.ts";
import { createMemoryStore } from "../store/file-store.ts";
import type { SubtitlesRead } from "../subtitle-file.ts";
import { type AsksDeps, createAsksResolver } from "./asks/index.ts";
import { createResultOpener } from "./open-result.ts";
import { createPickers } from "./pickers.ts";
import { createStyleLearner } from "./styles/learn-style.ts";
import type { Backend, JobRecord } from "./types.ts";

const folder = testFolder();
const FACTS = { duration_s: 60, width: 1920, height: 1080, fps: "25/1" } as ProbedRecording;

function backendWith(style: (request: StyleRequest) => unknown): Backend {
  return {
    kind: "gateway",
    engine: { style: async (body: StyleRequest) => style(body), audio: async () => null },
    transcribe: async () => ({ language: "en", chunks: [] }),
  } as unknown as Backend;
}

/** The user chooses `files` in every panel. */
function pickersFor(
  files: string[],
  facts: Partial<ProbedRecording> = {},
  subtitles: SubtitlesRead = { ok: false, why: "has no captions with times" },
) {
  const issuedPaths = createIssuedPaths();
  const showPicker = vi.fn(async () => ({ canceled: files.length === 0, filePaths: files }));
  const probe = async () => ({ ...FACTS, ...facts });
  const pickers = createPickers({
    panels: { showPicker },
    issuedPaths,
    probe,
    probeSound: async () => ({ ...FACTS, ...facts }),
    readSubtitles: async () => subtitles,
  });
  return { pickers, issuedPaths, showPicker };
}

test("a page may plan with the recording that was picked, and with no other", async () => {
  const { pickers, issuedPaths } = pickersFor(["/films/talk.mov"]);
  const page = createTestChannels();
  const planForWindow = vi.fn((_params: unknown, issued: { has(path: unknown): boolean }) =>
    Promise.resolve({ ok: issued.has("/films/talk.mov"), other: issued.has("/etc/passwd") }),
  );
  registerJobsIpc({
    channels: page.registry,
    fromTrustedFrame: page.fromTrustedFrame,
    issuedPaths,
    calls: { pickers, runner: { planForWindow } } as unknown as JobCalls,
  });
  expect(await page.ask("jobs:plan-video", {})).toEqual({ ok: false, other: false });
  expect(await page.ask("jobs:pick-recording")).toMatchObject({
    ok: true,
    file: "/films/talk.mov",
  });
  expect(await page.ask("jobs:plan-video", {})).toEqual({ ok: true, other: false });
  expect(await page.as("overlay").ask("jobs:pick-recording")).toMatchObject({ ok: false });
});

test("a recording without a frame rate can't be edited", async () => {
  const { pickers } = pickersFor(["/films/talk.mov"], { fps: null });
  const refusal = { ok: false, error: "its frame rate could not be read" };
  expect(await pickers.onPickRecording()).toEqual(refusal);
});

test("of nine cameras, the first eight count", async () => {
  const files = Array.from({ length: 9 }, (_, at) => `/films/camera-${at + 1}.mov`);
  const { pickers, issuedPaths } = pickersFor(files);
  const picked = await pickers.onPickCameras();
  expect(picked.ok && picked.angles.map(({ file }) => file)).toEqual(files.slice(0, 8));
  expect(files.filter((file) => !issuedPaths.has(file))).toEqual(files.slice(8));
});

describe("learning a style", () => {
  function learner(files: string[], style: (request: StyleRequest) => unknown) {
    const styles = createMemoryStore();
    let account = "ann";
    const learn = createStyleLearner({
      clock: { now: () => Date.now() },
      backendNow: () => backendWith(style),
      styles,
      account: () => account,
      pickSamples: async () => files,
      async decode(file) {
        if (file.includes("broken")) throw new Error("it has no sound");
        return bufferSource(new Uint8Array(64));
      },
    });
    return { learn, styles, signIn: (name: string) => (account = name) };
  }

  test("reads projects and videos, and names the one that it couldn't read", async () => {
    mkdirSync(folder("Trip.fcpxmld"));
    writeFileSync(folder("Trip.fcpxmld/Info.fcpxml"), "<fcpxml/>");
    const seen: StyleRequest[] = [];
    const { learn, styles } = learner(
      [folder("Trip.fcpxmld"), "/films/broken.mov", "/films/a.mov"],
      (request) => {
        seen.push(request);
        return { style: { name: "Fast", evidence: [{ kind: "project" }] } };
      },
    );
    expect(await learn({ via: "click" })).toMatchObject({
      ok: true,
      errors: ["broken.mov: it has no sound"],
    });
    const [project] = seen[0]?.projects ?? [];
    expect(gunzipSync(Buffer.from(project?.gz ?? "", "base64")).toString()).toBe("<fcpxml/>");
    expect(seen[0]?.transcripts).toHaveLength(1);
    expect(await styles.list()).toHaveLength(1);
  });

  test("never saves a style for an account that has signed in meanwhile", async () => {
    const { learn, styles, signIn } = learner(["/films/a.mov"], () => {
      signIn("ben");
      return { style: { name: "Ann's", evidence: [] } };
    });
    expect(await learn({ via: "voice" })).toMatchObject({ ok: false });
    expect(await styles.list()).toEqual([]);
  });
});

describe("what a plan asks of this computer", () => {
  const lut = (label: string, id = `lut-${label}`) => ({ id, sha256: "a", label, input: null });
  function resolver(files: string[], more: Partial<AsksDeps> = {}) {
    const { pickers, issuedPaths, showPicker } = pickersFor(files);
    const resolve = createAsksResolver({
      pickers,
      issuedPaths,
      canExport: async () => true,
      newestStyle: async () => null,
      nativeCheck: async () => ({ planned: [], notDone: [] }),
      loops: null,
      luts: null,
      reference: null,
      footage: null,
      ...more,
    });
    return { showPicker, resolve, issuedPaths };
  }
  const backend = backendWith(() => ({ style: { name: "Your reference", colour: {} } }));

  test("is named as not done where this computer can't do it", async () => {
    const { resolve } = resolver([]);
    const asks = {
      style: "mine",
      music: { from: "loops" },
      cameras: true,
      broll: "folders",
      reference: "colour",
      lut: { name: "Kodak" },
      subtitles: true,
    };
    const params: UnknownRecord = { file: "/films/talk.mov" };
    const answer = await resolve(params, asks, backend);
    const kinds = "notDone" in answer ? answer.notDone.map(({ kind }) => kind) : [];
    expect(kinds).toEqual([
      "style",
      "reference",
      "colour",
      "music",
      "cameras",
      "broll",
      "subtitles",
    ]);
    expect(params).toEqual({ file: "/films/talk.mov" });
  });

  test("leaves out cameras that the app can't export, unless another editor takes the edit", async () => {
    const { resolve } = resolver(["/b.mov"], { canExport: async () => false });
    const why = "the picture is in a form this computer does not decode";
    expect(await resolve({ editor: "finalcut" }, { cameras: true }, backend)).toEqual({
      notDone: [{ kind: "cameras", ask: "the other cameras", why }],
    });
    expect(await resolve({ editor: "premiere" }, { cameras: true }, backend)).toEqual({
      notDone: [],
    });
  });

  test("goes into the plan: a song, cameras, a style, Final Cut's own captions", async () => {
    const { resolve } = resolver(["/b.mov", "/films/talk.mov"], {
      newestStyle: async () => "style-9",
      nativeCheck: async () => ({
        planned: [{ recipe: "fcp.generate-captions" }],
        notDone: [{ ask: "Auto Mask", why: "this version lacks it" }],
      }),
    });
    const params: UnknownRecord = {
      file: "/films/talk.mov",
      captions: { style: "clean" },
      mix: { gain_db: -2 },
    };
    const asks = {
      style: "mine",
      music: { from: "file", level: "low" },
      cameras: true,
      native: ["fcp.generate-captions", "fcp.auto-mask"],
    };
    expect(await resolve(params, asks, backend)).toEqual({
      notDone: [{ kind: "native", ask: "Auto Mask", why: "this version lacks it" }],
    });
    expect(params).toEqual({
      file: "/films/talk.mov",
      styleId: "style-9",
      music: { file: "/b.mov", duration_s: 60 },
      mix: { gain_db: -8 },
      angles: [{ file: "/b.mov", duration_s: 60, width: 1920, height: 1080, fps: "25/1" }],
      captions: { style: "clean", burn: false },
      native: [{ recipe: "fcp.generate-captions" }],
    });
  });

  test("names the folders that were chosen for cutaways, which a change of the plan may read again", async () => {
    const { resolve, issuedPaths } = resolver(["/films/trips"], {
      footage: async ({ pickFolders }) => ({
        ok: true,
        roots: [...(await pickFolders())],
        clips: [],
      }),
    });
    const params: UnknownRecord = {};
    const answer = await resolve(params, { broll: "folders" }, backend);
    expect(answer).toEqual({ notDone: [], chosen: { folders: ["/films/trips"] } });
    expect(params).toEqual({ broll: { roots: ["/films/trips"], clips: [] } });
    expect(issuedPaths.has("/films/trips")).toBe(true);
  });

  test("the Edit Studio's user hears that a recording outside every event needs folders", async () => {
    const { resolve } = resolver([], { footage: async () => ({ ok: false, error: "cancelled" }) });
    const whyOf = async (broll: string) => {
      const answer = await resolve({}, { broll, picked: { broll: [] } }, backend);
      return "notDone" in answer && answer.notDone[0]?.why;
    };
    expect([await whyOf("event"), await whyOf("folders")]).toEqual([
      "no event holds this recording, so pick folders",
      "no folder was chosen",
    ]);
  });

  test("opens no panel for the Edit Studio, and takes only files that the user handed over", async () => {
    const { resolve, issuedPaths, showPicker } = resolver(["/never.mov"]);
    issuedPaths.issue("/picked.mp3");
    const params: UnknownRecord = {};
    const picked = { music: "/picked.mp3", cameras: ["/etc/passwd"] };
    await resolve(params, { music: { from: "file" }, cameras: true, picked }, backend);
    expect(params).toEqual({ music: { file: "/picked.mp3", duration_s: 60 } });
    expect(showPicker).not.toHaveBeenCalled();
  });

  test("asks for the subtitle file also for the Edit Studio, whose window picks none", async () => {
    const { resolve } = resolver(["/talk.srt"]);
    const why = "that file has no captions with times";
    expect(await resolve({}, { subtitles: true, picked: {} }, backend)).toEqual({
      notDone: [{ kind: "subtitles", ask: "your own subtitle file", why }],
    });
  });

  test("the subtitle file is asked for once, and not again at the Edit Studio's next price", async () => {
    const cues = [{ start: 1, end: 2, lines: ["Hello"] }];
    const { pickers, issuedPaths, showPicker } = pickersFor(
      ["/talk.srt"],
      {},
      { ok: true, cues, skipped: 0 },
    );
    const { resolve } = resolver([], { pickers, issuedPaths });
    const first = await resolve({}, { subtitles: true, picked: {} }, backend);
    expect(first).toEqual({ notDone: [], chosen: { subtitles: "/talk.srt" } });
    const params: UnknownRecord = {};
    await resolve(params, { subtitles: true, picked: { subtitles: "/talk.srt" } }, backend);
    expect(params).toEqual({ cues: [{ start_s: 1, end_s: 2, text: "Hello" }] });
    expect(showPicker).toHaveBeenCalledTimes(1);
  });

  test("captions of the subtitle file that are left out are named, and the others go in", async () => {
    const cues = [{ start: 1, end: 2, lines: ["Hello"] }];
    const { pickers, issuedPaths } = pickersFor(["/talk.srt"], {}, { ok: true, cues, skipped: 2 });
    const { resolve } = resolver([], { pickers, issuedPaths });
    const params: UnknownRecord = {};
    const answer = await resolve(params, { subtitles: true }, backend);
    const [row] = "notDone" in answer ? answer.notDone : [];
    expect(row?.ask).toBe("2 captions of your subtitle file");
    expect(planPromises({ editor: "finalcut", notDone: row ? [row] : [] }).leave).toEqual([]);
    expect(params["cues"]).toHaveLength(1);
  });

  test.each([
    ["the recording itself", "/films/talk.mov", "that is the recording being edited"],
    ["another video", "/films/other.mov", null],
  ])("a video to match can't be %s", async (_, file, why) => {
    const { resolve } = resolver([file], {
      reference: {
        probe: async () => FACTS,
        read: async () => ({ ok: true, facts: { colour: {} } }),
        decode: async () => bufferSource(new Uint8Array(0)),
      },
    });
    const params: UnknownRecord = { file: "/films/talk.mov" };
    const answer = await resolve(params, { reference: "colour" }, backend);
    const [row] = "notDone" in answer ? answer.notDone : [];
    if (why) expect(row?.why).toContain(why);
    else expect(params["grade"]).toEqual({ kind: "reference" });
    expect("chosen" in answer && answer.chosen).toEqual(why ? false : { reference: file });
  });

  test.each([
    { said: "Teal-Night", known: ["Teal Night v2", "Warm"], found: "Teal Night v2" },
    { said: "night", known: ["Teal Night", "Night walk"], why: "more than one of your LUTs" },
    { said: "Teal", known: ["Teal Night", "Teal"], found: "Teal" },
    { said: "Teal Night", known: ["Teal"], why: "not a custom LUT" },
    { said: null, known: ["Warm"], found: "Warm" },
    { said: "—", known: ["रात", "Warm"], why: "not a custom LUT" },
    { said: "रात", known: ["रात", "Warm"], found: "रात" },
  ])("the LUT “$said” among $known", async ({ said, known, found, why }) => {
    const { resolve } = resolver([], {
      luts: {
        read: async () => ({ luts: known.map((label) => lut(label)), missing: [] }),
        register: async () => ({ ok: false, why: "not a custom LUT" }),
        isWindows: false,
      },
    });
    const params: UnknownRecord = {};
    const answer = await resolve(params, { lut: { name: said } }, backend);
    const [row] = "notDone" in answer ? answer.notDone : [];
    if (found) expect(params["grade"]).toMatchObject({ kind: "lut", lut: { label: found } });
    else expect(row?.why).toContain(why);
  });
});

test("opens the newest project before the captions, and only kinds that a job writes", async () => {
  const written = [
    { path: "/edits/Talk.srt", role: "captions" },
    { path: "/edits/Talk r1.fcpxml", role: "project" },
    { path: "/edits/Talk.fcpxml", role: "project" },
    { path: "/edits/run.app", role: null },
  ];
  const opened: string[] = [];
  const open = createResultOpener({
    store: { load: async (id) => (id === "job-1" ? ({ written } as JobRecord) : null) },
    openPath: async (path) => {
      opened.push(path);
      return "";
    },
    openWithApp: async () => "it did not open",
  });
  expect(await open({ jobId: "job-1" })).toEqual({ ok: true, path: "/edits/Talk.fcpxml" });
  expect(await open({ jobId: "job-1", path: "/edits/run.app" })).toMatchObject({ ok: false });
  expect(await open({ jobId: "job-2" })).toEqual({ ok: false, error: "no result to open" });
  expect(await open({ jobId: "job-1" }, "com.apple.FinalCut")).toMatchObject({ ok: false });
  expect(opened).toEqual(["/edits/Talk.fcpxml"]);
});
