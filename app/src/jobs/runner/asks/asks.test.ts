import { describe, expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { FACTS, pickersFor } from "#dev/test-kit/video/file-pickers.ts";
import { planPromises } from "#main/editing/gates/cards/card-promises.ts";
import { createFilePanels } from "#main/jobs/file-panels.ts";
import { createIssuedPaths } from "#main/services/security/issued-paths.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { LibraryClip } from "#main/shared/video-wire.ts";
import type { Shell } from "#main/shell/contract.ts";
import { bufferSource } from "../../listener/pcm-source.ts";
import { createPickers, type PickerDeps } from "../pickers.ts";
import type { Backend } from "../types.ts";
import { type AsksDeps, createAsksResolver } from "./index.ts";

const BACKEND = {
  kind: "gateway",
  engine: {
    style: async () => ({ style: { name: "Your reference", colour: {} } }),
    audio: async () => null,
  },
  transcribe: async () => ({ language: "en", chunks: [] }),
} as unknown as Backend;
const lut = (label: string) => ({ id: `lut-${label}`, sha256: "a", label, input: null });

/** The user chooses `files` in every panel. */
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

describe("what a plan asks of this computer", () => {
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
    const answer = await resolve(params, asks, BACKEND);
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
    expect(await resolve({ editor: "finalcut" }, { cameras: true }, BACKEND)).toEqual({
      notDone: [{ kind: "cameras", ask: "the other cameras", why }],
    });
    expect(await resolve({ editor: "premiere" }, { cameras: true }, BACKEND)).toEqual({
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
    expect(await resolve(params, asks, BACKEND)).toEqual({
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
    const answer = await resolve(params, { broll: "folders" }, BACKEND);
    expect(answer).toEqual({ notDone: [], chosen: { folders: ["/films/trips"] } });
    expect(params).toEqual({ broll: { roots: ["/films/trips"], clips: [] } });
    expect(issuedPaths.has("/films/trips")).toBe(true);
  });

  test("the Edit Studio's user hears that a recording outside every event needs folders", async () => {
    const { resolve } = resolver([], { footage: async () => ({ ok: false, error: "cancelled" }) });
    const whyOf = async (broll: string) => {
      const answer = await resolve({}, { broll, picked: { broll: [] } }, BACKEND);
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
    await resolve(params, { music: { from: "file" }, cameras: true, picked }, BACKEND);
    expect(params).toEqual({ music: { file: "/picked.mp3", duration_s: 60 } });
    expect(showPicker).not.toHaveBeenCalled();
  });

  test("asks for the subtitle file also for the Edit Studio, whose window picks none", async () => {
    const { resolve } = resolver(["/talk.srt"]);
    const why = "that file has no captions with times";
    expect(await resolve({}, { subtitles: true, picked: {} }, BACKEND)).toEqual({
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
    const first = await resolve({}, { subtitles: true, picked: {} }, BACKEND);
    expect(first).toEqual({ notDone: [], chosen: { subtitles: "/talk.srt" } });
    const params: UnknownRecord = {};
    await resolve(params, { subtitles: true, picked: { subtitles: "/talk.srt" } }, BACKEND);
    expect(params).toEqual({ cues: [{ start_s: 1, end_s: 2, text: "Hello" }] });
    expect(showPicker).toHaveBeenCalledTimes(1);
  });

  test("captions of the subtitle file that are left out are named, and the others go in", async () => {
    const cues = [{ start: 1, end: 2, lines: ["Hello"] }];
    const { pickers, issuedPaths } = pickersFor(["/talk.srt"], {}, { ok: true, cues, skipped: 2 });
    const { resolve } = resolver([], { pickers, issuedPaths });
    const params: UnknownRecord = {};
    const answer = await resolve(params, { subtitles: true }, BACKEND);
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
    const answer = await resolve(params, { reference: "colour" }, BACKEND);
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
        read: async () => ({ luts: known.map(lut), missing: [] }),
        register: async () => ({ ok: false, why: "not a custom LUT" }),
        isWindows: false,
      },
    });
    const params: UnknownRecord = {};
    const answer = await resolve(params, { lut: { name: said } }, BACKEND);
    const [row] = "notDone" in answer ? answer.notDone : [];
    if (found) expect(params["grade"]).toMatchObject({ kind: "lut", lut: { label: found } });
    else expect(row?.why).toContain(why);
  });
});

const clip = (id: string, file: string): LibraryClip => ({
  id,
  file,
  name: file,
  origin: "library",
  duration_s: 8,
  fps: "25/1",
  width: 1920,
  height: 1080,
  has_audio: false,
});

test.each([
  ["an edit cuts to no clip that would stop its export", "finalcut", ["/Summer/Boat.mp4"]],
  [
    "another editor may decode what the app doesn't",
    "premiere",
    ["/Summer/Boat.mp4", "/Summer/Downloaded.mp4"],
  ],
])("%s", async (_, editor, files) => {
  const { resolve } = resolver([], {
    canExport: async (file) => file !== "/Summer/Downloaded.mp4",
    footage: async () => ({
      ok: true,
      roots: ["/Summer"],
      clips: [clip("b1", "/Summer/Boat.mp4"), clip("b2", "/Summer/Downloaded.mp4")],
    }),
  });
  const params: UnknownRecord & { broll?: { clips: LibraryClip[] } } = {
    editor,
    file: "/Talk.mp4",
  };
  await resolve(params, { broll: "folders" }, BACKEND);
  expect(params.broll?.clips.map(({ file }) => file)).toEqual(files);
});

test("no other file panel comes up once the user has moved on", async () => {
  const showOpenDialog = vi.fn(() => new Promise(() => {})); // nobody answers
  const shell = { app: { focus() {} }, dialog: { showOpenDialog } } as unknown as Shell;
  const panels = createFilePanels({ shell, clock: createTestClock() });
  const issuedPaths = createIssuedPaths();
  const pickers = createPickers({ panels, issuedPaths } as unknown as PickerDeps);
  const { resolve } = resolver([], { pickers, issuedPaths });

  // "Edit this with my own music and the other cameras"
  void resolve({}, { music: { from: "file" }, cameras: true }, BACKEND);
  await vi.waitFor(() => expect(panels.pickerOpen()).toBe(true));
  panels.yieldPickers(); // "Never mind"
  await new Promise(setImmediate);
  expect(showOpenDialog).toHaveBeenCalledTimes(1);
});
