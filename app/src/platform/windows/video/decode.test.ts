/*
 * Runs createDecode against scripted export pages and checks the results its callers get. Each
 * test passes a `play` function to `decoder`, which joins it to a real EngineProcess and a test
 * clock, so job lines, page requests and exit codes travel through the production code. `says`
 * covers the common script: write a payload if there is one, emit a done line, exit with 0. Tests
 * that save pictures also look in the folder afterwards, since a refused result must leave nothing
 * behind.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { exportPage, type ExportJob } from "#dev/test-kit/video/export-page.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { DecodeKind } from "../../types.ts";
import { createDecode } from "./decode.ts";
import { EngineProcess } from "./engine-process.ts";

const folder = testFolder();

/**
 * `start` builds a new EngineProcess on each call because an instance serves one job. The clock is
 * returned so that a test can move time forward itself.
 */
function decoder(play: (job: ExportJob) => unknown) {
  const { shell } = exportPage(play);
  const clock = createTestClock();
  const options = { page: "", bridge: "", start: { bedOnly: false, fontStandIns: {} } };
  return {
    clock,
    decode: createDecode({ clock, start: () => new EngineProcess({ shell, ...options }) }),
  };
}

/** A page that gives this result for every recording. `payload` is its output. */
const says = (done: object, payload = "") =>
  decoder(async ({ engine }) => {
    // Skipped without a payload: probe and song jobs have no output, so a write from them would be
    // refused.
    if (payload) {
      await engine.checkOutput();
      await engine.writePayload(new TextEncoder().encode(payload));
      await engine.finish(new Uint8Array());
    }
    // The done line has to come before the exit, because lines said after the end are dropped.
    engine.emit({ type: "done", ...done });
    engine.exit(0);
  }).decode;

// The oversized facts serialize to 256 * 1024 characters plus 8 for `{"a":""}`, just over the
// limit. The song's duration is 900 / 600 = 1.5 seconds, while a timescale of 0 gives null. Two
// audio tracks don't make a protected song playable. A sheet returns the first entry of its list,
// and quality returns the whole list.
test.each<{ said: string; kind: DecodeKind; answer: unknown; is: object }>([
  { said: "facts", kind: "probe", answer: { width: 4 }, is: { ok: true, stdout: '{"width":4}' } },
  {
    said: "a list for facts",
    kind: "probe",
    answer: [],
    is: { ok: false, reason: "failed", detail: "it can't be read" },
  },
  {
    said: "more than facts",
    kind: "probe",
    answer: { a: "x".repeat(256 * 1024) },
    is: { ok: false, reason: "failed" },
  },
  {
    said: "a protected song",
    kind: "song",
    answer: { protected: true, audioTracks: 2, duration: ["900", 0] },
    is: { stdout: '{"protected":true,"playable":false,"duration_s":null,"audioTracks":2}' },
  },
  {
    said: "a song",
    kind: "song",
    answer: { audioTracks: 1, duration: ["900", 600, 1] },
    is: { stdout: '{"protected":false,"playable":true,"duration_s":1.5,"audioTracks":1}' },
  },
  { said: "a sheet", kind: "sheet", answer: [{ w: 2 }], is: { ok: true, stdout: '{"w":2}' } },
  { said: "samples", kind: "quality", answer: [1, 2], is: { ok: true, stdout: "[1,2]" } },
])("$kind returns $said", async ({ kind, answer, is }) => {
  const input = { file: folder("clip.mov"), outFile: folder("out") };
  expect(await says({ answer })(kind, input)).toMatchObject(is);
});

test("each picture is cut out of what the page wrote", async () => {
  // The pictures are written into this folder without creating it, so it has to exist first.
  mkdirSync(folder("skin"));
  const answer = [
    { i: 3, part: 1, t: 0.5 },
    { i: 4, missed: true },
  ];
  // Spans are an offset and a length: part 1 starts at byte 2 and takes 3 bytes, so "01234" yields
  // "234". No entry uses part 0, and the missed picture has no part, so it gets no file.
  const parts = [
    [0, 2],
    [2, 3],
  ];
  const input = { file: folder("clip.mov"), outFile: folder("skin") };
  const read = await says({ answer, parts }, "01234")("skin", input);
  const file = folder("skin", "frame-3.rgba");
  expect(read).toEqual({
    ok: true,
    stdout: JSON.stringify([
      { i: 3, t: 0.5, file },
      { i: 4, missed: true },
    ]),
  });
  expect(readFileSync(file, "utf8")).toBe("234");
  // The payload was in this folder too, so a single name here also proves that it was removed.
  expect(readdirSync(folder("skin"))).toEqual(["frame-3.rgba"]);
});

// Names stop at 999, so 1000 is the first one refused. The span [3, 3] would end at byte 6 of a
// 5-byte payload.
test.each([
  { said: "a name out of range", answer: [{ i: 1000, part: 0 }], parts: [[0, 1]] },
  { said: "a name with path traversal", answer: [{ i: "../../x", part: 0 }], parts: [[0, 1]] },
  { said: "a part past the end", answer: [{ i: 0, part: 0 }], parts: [[3, 3]] },
  { said: "an invalid part", answer: [{ i: 0, part: "length" }], parts: [[0, 1]] },
])("$said saves nothing", async ({ answer, parts }) => {
  mkdirSync(folder("stills"));
  const input = { file: folder("clip.mov"), outFile: folder("stills") };
  expect(await says({ answer, parts }, "01234")("stills", input)).toMatchObject({
    ok: false,
    detail: "out_unwritable",
    error: { message: "the pictures came back malformed", killed: false },
  });
  expect(readdirSync(folder("stills"))).toEqual([]);
});

test("a contact sheet's recordings are named by id", async () => {
  const seen: string[] = [];
  const { decode } = decoder(({ engine, spec }) => {
    seen.push(spec);
    engine.exit(1);
  });
  const [file, other] = [folder("a.mov"), folder("b.mov")];
  // In turn: a first path, a second one, the first again under the same id, a relative path that
  // becomes "none", and a tile without a file, which passes unchanged.
  const tiles = [{ file, t: 1 }, { file: other }, { file }, { file: "c.mov" }, { t: 2 }];
  await decode("sheet", { file, outFile: folder("sheet.png"), req: { tiles, columns: 2 } });
  expect(JSON.parse(seen[0] ?? "")).toMatchObject({
    media: [
      { id: "m0", file },
      { id: "m1", file: other },
    ],
    req: {
      columns: 2,
      tiles: [{ t: 1, media: "m0" }, { media: "m1" }, { media: "m0" }, { media: "none" }, { t: 2 }],
    },
  });
});

test("stops a hanging page on timeout or abort", async () => {
  const { decode, clock } = decoder(() => undefined);
  const input = { file: folder("clip.mov") };
  const late = decode("probe", input);
  // No timeout was given, so this is exactly the default limit of a probe.
  await clock.advance(60_000);
  expect(await late).toMatchObject({ reason: "timeout", error: { killed: true } });
  const stopped = new AbortController();
  const reading = decode("probe", input, { signal: stopped.signal });
  stopped.abort();
  // The abort also kills the job and leaves a null exit code, yet it must not be reported as a
  // timeout.
  expect(await reading).toMatchObject({ reason: "aborted" });
  expect(clock.waiting).toBe(0);
});

test("passes the page's error to the caller, and rejects a job without its paths", async () => {
  const { decode } = decoder(({ engine }) => {
    engine.emit({ type: "error", code: "media_unreadable", message: "no movie index" });
    engine.exit(1);
  });
  const file = folder("clip.mov");
  writeFileSync(file, "");
  // The page's code isn't one of the special reasons, so it becomes the detail and the reason
  // stays "failed".
  expect(await decode("sound", { file, outFile: folder("a.wav") })).toEqual({
    ok: false,
    reason: "failed",
    detail: "media_unreadable",
    error: { message: "no movie index", killed: false, signal: null, name: "Error" },
  });
  // These three are refused before a process is started; a sound without an output path has its
  // own code.
  expect(await decode("sound", { file })).toMatchObject({ detail: "spec_invalid" });
  expect(await decode("stills", { file })).toMatchObject({ detail: "not-a-full-path" });
  expect(await decode("probe", { file: "clip.mov" })).toMatchObject({ detail: "not-a-full-path" });
  const nowhere = createDecode({ clock: createTestClock(), start: () => null });
  expect(await nowhere("probe", { file })).toMatchObject({ reason: "unsupported" });
});
