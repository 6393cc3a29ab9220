import { EventEmitter } from "node:events";
import { existsSync, mkdirSync, readdirSync, writeFileSync } from "node:fs";
import { PassThrough } from "node:stream";
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { readLines } from "#main/platform/lines.ts";
import type { HelperChild } from "#main/platform/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import type { RenderSpecWire } from "#main/shared/render-spec-wire.ts";
import { prepareBedFolder } from "../../studio/bed-folder.ts";
import { createRenderRunner, partialPath } from "./index.ts";
import { type RenderFailure, wordsFor } from "./words.ts";

const folder = testFolder();

class ScriptedExporter extends EventEmitter implements HelperChild {
  stdin = new PassThrough();
  stdout = new PassThrough();
  stderr = new PassThrough();
  readonly heard: string[] = [];
  readonly signals: string[] = [];
  constructor() {
    super();
    readLines(this.stdin, (line) => this.heard.push(line));
  }
  kill(signal = "SIGTERM"): boolean {
    this.signals.push(signal);
    return true;
  }
  say(line: object): void {
    this.stdout.write(`${JSON.stringify(line)}\n`);
  }
  async close(code: number | null): Promise<void> {
    await turn(); // what it said is read first
    this.emit("close", code);
  }
}
const turn = () => new Promise((resolve) => setImmediate(resolve));

function spec(more: Partial<RenderSpecWire> = {}): RenderSpecWire {
  const file = folder("Trip.mp4");
  const span = { start: 0, end: 30 };
  return {
    v: 1,
    output: { file, container: "mp4", codec: "h264", width: 640, height: 360 },
    rate: { num: 30, den: 1 },
    duration: 30,
    media: [{ id: "m1", file: "/clips/talk & more.mov", kind: "video" }],
    video: [{ media: "m1", seq: span, src: span }],
    ...more,
  };
}

interface Options {
  allowed?: boolean;
  trusted?: boolean;
  after?: Clock["after"];
}

function setUp({ allowed = true, trusted = true, after }: Options = {}) {
  const exporters: ScriptedExporter[] = [];
  const log = vi.fn();
  const clock = createTestClock();
  const spawnRender = vi.fn(() => {
    const exporter = new ScriptedExporter();
    exporters.push(exporter);
    return exporter;
  });
  const video = {
    renderBinaryPath: () => "/app/exporter",
    renderTrusted: (bin: string | null): bin is string => trusted && bin !== null,
    spawnRender,
    outsideEditors: () => [],
    fontStandIns: () => new Map<string, string>(),
    decode: async () => ({ ok: false, reason: "unsupported" }) as const,
  };
  const runner = createRenderRunner({
    platform: { id: "mac", video },
    clock: after ? { ...clock, after } : clock,
    log,
    allowed: () => allowed,
    bedFolder: () => folder("beds"),
  });
  return { runner, clock, log, spawnRender, exporter: () => exporters.at(-1)! };
}

const DONE = { type: "done", frames: 30, width: 640, height: 360, codec: "h264", duration_s: 1 };

test("a movie that checks out is returned with its captions file", async () => {
  const { runner, exporter, spawnRender, clock } = setUp();
  const look = { font: "A", face: "B", size_pct: 5, color: "#ffffff" };
  const shot = spec({
    captions: {
      cues: [{ seq: { start: 0, end: 30 }, text: "Hi" }],
      look: { ...look, place: { edge: "bottom", pct: 5 } },
    },
  });
  shot.output.captions = "sidecar";
  const [onStart, onProgress] = [
    vi.fn(() => {
      throw new Error("a hook");
    }),
    vi.fn(),
  ];
  const made = runner.render(shot, { onStart, onProgress });
  expect(runner.busy()).toBe(true);
  expect(await runner.render(shot)).toMatchObject({ code: "busy" });
  await turn();
  expect(JSON.parse(exporter().heard[0]!)).toEqual(shot);
  expect(spawnRender).toHaveBeenCalledWith("/app/exporter", ["--spec", "-"], {
    env: expect.objectContaining({ PATH: "/usr/bin:/bin:/usr/sbin:/sbin" }),
    stdio: ["pipe", "pipe", "pipe"],
  });

  exporter().stdout.write("not JSON\n");
  exporter().say({ type: "start", frames: 30 });
  exporter().say({ type: "progress", frame: 3, frac: 0.1, eta_s: 9 });
  writeFileSync(shot.output.file, "movie");
  exporter().say({ ...DONE, file: shot.output.file, bytes: 5 });
  await exporter().close(0);
  expect(await made).toMatchObject({
    ok: true,
    bytes: 5,
    width: 640,
    srt: folder("Trip.srt"),
  });
  expect(onProgress).toHaveBeenCalledWith({ frame: 3, frac: 0.1, eta_s: 9 });
  expect([runner.busy(), clock.waiting]).toEqual([false, 0]);
});

test.each([
  { name: "another size", done: { bytes: 6 } },
  { name: "another length", done: { frames: 29 } },
  { name: "another file", done: { file: "/other.mp4" } },
])("a movie of $name than reported is refused", async ({ done }) => {
  const { runner, exporter } = setUp();
  const shot = spec();
  writeFileSync(shot.output.file, "movie");
  const made = runner.render(shot);
  exporter().say({ ...DONE, file: shot.output.file, bytes: 5, ...done });
  await exporter().close(0);
  expect(await made).toMatchObject({
    code: "render_failed",
    words: "The export stopped: the movie did not check out",
  });
  expect(existsSync(shot.output.file)).toBe(true);
});

test("an exporter that falls silent is stopped, and its part of a movie removed", async () => {
  const { runner, exporter, clock, log } = setUp();
  const shot = spec();
  const made = runner.render(shot);
  writeFileSync(partialPath(shot.output.file), "half");
  await clock.advance(50_000);
  exporter().say({ type: "measure", pass: 1, frac: 0.5 });
  await turn();
  await clock.advance(50_000);
  expect(exporter().signals).toEqual([]);
  await clock.advance(12_000);
  expect(exporter().signals).toEqual(["SIGTERM", "SIGKILL"]);
  await exporter().close(null);
  expect(await made).toMatchObject({
    words: "The export stopped: the exporter stopped responding",
  });
  expect(log).toHaveBeenCalledWith("[render] the helper ended without a result (exit null)");
  expect(readdirSync(folder())).toEqual([]);
});

test("a sleep of the computer doesn't end the export", async () => {
  const due: (() => void)[] = [];
  const { runner, exporter } = setUp({ after: (_, task) => (due.push(task), () => {}) });
  void runner.render(spec());
  for (const task of due.splice(0)) task(); // all that came due meanwhile
  expect(exporter().signals).toEqual([]);
});

test("a cancel is asked for, then enforced", async () => {
  const { runner, exporter, clock } = setUp();
  expect(runner.cancel()).toBe(false);
  const made = runner.render(spec());
  expect([runner.cancel(), runner.cancel()]).toEqual([true, true]);
  await turn();
  expect(exporter().heard.slice(1)).toEqual(["cancel"]);
  await clock.advance(3000);
  expect(exporter().signals).toEqual(["SIGTERM", "SIGKILL"]);
  await exporter().close(null);
  expect(await made).toEqual({ ok: false, code: "cancelled", words: null });
});

test("a movie that was finished before the cancel stands", async () => {
  const { runner, exporter } = setUp();
  const shot = spec();
  const made = runner.render(shot);
  runner.cancel();
  writeFileSync(shot.output.file, "movie");
  exporter().say({ ...DONE, file: shot.output.file, bytes: 5 });
  await exporter().close(0);
  expect(await made).toMatchObject({ ok: true });
});

test("the exporter's own failure is told and logged, and a next export starts", async () => {
  const { runner, exporter, log } = setUp();
  const made = runner.render(spec());
  exporter().stderr.write("first\nlast words\n");
  exporter().say({ type: "error", code: "media_missing", message: "gone", media: "m1" });
  await exporter().close(1);
  expect(await made).toEqual({
    ok: false,
    code: "media_missing",
    words: "I can't find talk & more.mov any more",
    media: "m1",
  });
  expect(log).toHaveBeenCalledWith("[render] media_missing: last words");
  const unsupported = runner.render(spec());
  exporter().say({ type: "error", code: "codec_unsupported", message: "no WebGL2" });
  await exporter().close(1);
  expect(await unsupported).toMatchObject({ code: "codec_unsupported" });
  expect(log).toHaveBeenLastCalledWith("[render] codec_unsupported: no WebGL2");
  const next = runner.render(spec());
  exporter().emit("error", new Error("no such program"));
  expect(await next).toMatchObject({ words: "The export stopped: the exporter could not start" });
});

test("nothing starts while the Studio is off, or with an exporter that fails its check", async () => {
  const off = setUp({ allowed: false });
  expect(await off.runner.render(spec())).toEqual({ ok: false, code: "studio-off", words: null });
  const changed = setUp({ trusted: false });
  expect(await changed.runner.render(spec())).toMatchObject({
    words: "The export stopped: the exporter failed its check",
  });
  const relative = spec();
  relative.output.file = "Trip.mp4";
  expect(await setUp().runner.render(relative)).toMatchObject({ code: "spec_invalid" });
  expect(changed.spawnRender).not.toHaveBeenCalled();
});

test("a preview of loops is written only into its own folder", async () => {
  const { runner, exporter } = setUp();
  const beds = folder("beds");
  const pieces = [{ media: "m1", seq: { start: 0, end: 30 } }];
  const shot = spec({ v: 2, music: { pieces } });
  const file = folder("beds", "bed-1.m4a");
  mkdirSync(beds, { mode: 0o755 });
  expect(await runner.renderBed(shot, file)).toMatchObject({ code: "not-bed-folder" });
  prepareBedFolder(beds);
  mkdirSync(folder("beds", "deep"), { mode: 0o700 });
  expect(await runner.renderBed(shot, folder("beds", "deep", "a.m4a"))).toMatchObject({
    code: "not-bed-folder",
  });
  expect(await runner.renderBed(spec(), file)).toMatchObject({ code: "spec_invalid" });

  const failing = runner.renderBed(shot, file);
  await turn();
  expect(JSON.parse(exporter().heard[0]!)).toMatchObject({ output: { file, width: 640 } });
  mkdirSync(folder("beds", ".bed-1.partial-x"));
  await exporter().close(1);
  expect(await failing).toMatchObject({ code: "render_failed" });
  expect(readdirSync(beds)).toEqual(["deep"]);

  writeFileSync(file, "bed");
  expect(await runner.renderBed(shot, file)).toMatchObject({ code: "out_exists" });
});

test.each<{ failure: RenderFailure; codec?: "hevc"; words: string }>([
  { failure: { code: "media_unreadable" }, words: "I can't read a file in this edit" },
  { failure: { code: "codec_unsupported" }, words: "This PC can't make a movie this size" },
  {
    failure: { code: "codec_unsupported" },
    codec: "hevc",
    words: "This PC can't make HEVC; try H.264",
  },
  { failure: { code: "out_unwritable" }, words: "I can't save to Movies" },
  {
    failure: { code: "disk_full", needed: 2.5e9 },
    words: "There isn't enough space for this movie (2.5 GB needed)",
  },
  {
    failure: { code: "disk_full", needed: 400_000 },
    words: "There isn't enough space for this movie (1 MB needed)",
  },
  { failure: { code: "odd", message: " " }, words: "The export stopped: something went wrong" },
])("$failure.code is told as: $words", ({ failure, codec, words }) => {
  const output = { ...spec().output, file: "/home/ann/Movies/Trip.mp4", ...(codec && { codec }) };
  expect(wordsFor(failure, spec({ output }), "windows")).toBe(words);
});
