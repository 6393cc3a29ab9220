import { linkSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { basename, join, parse } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import type {
  MadeMovie,
  RenderFailed,
  RenderHooks,
  RenderRunner,
} from "#main/editing/render/runner/index.ts";
import { srtPathFor } from "#main/editing/render/srt.ts";
import { deferred } from "#main/shared/async.ts";
import type { RenderSpecWire } from "#main/shared/render-spec-wire.ts";
import { createStudioExport, type ExportRequest } from "./index.ts";
import { createWorkFiles } from "./work-files.ts";

const folder = testFolder();
type Result = MadeMovie | RenderFailed;

/**
 * Read through a closure each time, so a test can turn it on in the middle of a render.
 */
let isQuitting: boolean;

/**
 * `start` turns the code “cancelled” into the state `stopped`. Any other code gives `failed`, with
 * these words shown.
 */
const failure = (code: string, words: string | null = null): RenderFailed => ({
  ok: false,
  code,
  words,
});

/** Writes what the exporter would. */
function make(spec: RenderSpecWire): Result {
  // `file` is the working path, not the one chosen in the panel: `start` has replaced the spec's
  // own output file by now.
  const { file, captions } = spec.output;
  writeFileSync(file, "new movie");
  const srt = captions === "sidecar" ? srtPathFor(file) : null;
  if (srt) writeFileSync(srt, "new captions");
  return { ...shape, ok: true, file, srt };
}
/**
 * The 9 bytes are the length of “new movie”. They and the 2 seconds come back in the `done` state.
 */
const shape = { bytes: 9, frames: 50, duration_s: 2, width: 1, height: 1, rate: null, codec: null };

/**
 * `chosen` is the save panel's answer, and null stands for a cancelled panel. `render` may write
 * files, fail, wait or change the surroundings before it answers.
 */
function exporterFor(
  chosen: string | null,
  render: (spec: RenderSpecWire, hooks: RenderHooks) => unknown = make,
) {
  // The wrapper lets `render` answer with or without a promise. `cancel` only records the call and
  // doesn't end the render, so a stop has to hold without the exporter's help.
  const runner = {
    render: vi.fn(async (spec, hooks = {}) => (await render(spec, hooks)) as Result),
    cancel: vi.fn(() => true),
  } satisfies Pick<RenderRunner, "render" | "cancel">;
  const [reveal, onEnd, onSheet] = [vi.fn(), vi.fn(), vi.fn()];
  const saveDialog = vi.fn(async () => chosen);
  const platform = { id: "mac" } as const;
  const workFiles = createWorkFiles(folder("notes", "export.json"), () => isQuitting);
  // The window counts as open and the account stays the same unless a test changes them, so `tell`
  // is normally silent.
  const [isSeen, tell, account] = [vi.fn(() => true), vi.fn(), vi.fn(() => "ada")];
  const told = { account, isSeen, tell };
  const seams = { runner, platform, workFiles, saveDialog, reveal, onEnd, onSheet, ...told };
  const studio = createStudioExport(seams);
  return { studio, workFiles, runner, reveal, onEnd, onSheet, saveDialog, ...told };
}

const request = (more: Partial<ExportRequest> = {}): ExportRequest => ({
  spec: {
    output: { file: "/elsewhere/Edit.mp4" },
    media: [{ id: "v", kind: "video", file: folder("talk.mov") }],
  } as RenderSpecWire,
  allowed: () => true,
  name: "Trip",
  dir: folder(),
  codec: "h264",
  captions: "none",
  missing: null,
  // With `after` null there is nothing to send on, so a finished export counts as sent.
  saved: () => {},
  after: null,
  ...more,
});

beforeEach(() => {
  isQuitting = false;
  writeFileSync(folder("talk.mov"), "the recording");
});
/** As the next start does. */
const recover = () => createWorkFiles(folder("notes", "export.json"), () => false).recover();
/**
 * Maps each name to its text, leaving out the work files' own folder. It can't be used when a
 * folder lies among the files, since reading that as text throws.
 */
const files = () =>
  Object.fromEntries(
    readdirSync(folder())
      .filter((name) => name !== "notes")
      .map((name) => [name, readFileSync(folder(name), "utf8")]),
  );

test("a finished movie has its name, its container and its captions beside it", async () => {
  const { studio, runner, reveal, onEnd, onSheet, saveDialog } = exporterFor(folder("My film.mov"));
  const [after, saved] = [vi.fn(), vi.fn()];
  await studio.start(request({ captions: "sidecar", saved, after }));
  // The suggestion ends in .mp4, but the name chosen here ends in .mov, and that decides the
  // container.
  expect(saveDialog).toHaveBeenCalledWith({ defaultPath: folder("Trip.mp4") });
  expect(runner.render.mock.lastCall?.[0].output).toMatchObject({
    container: "mov",
    codec: "h264",
  });
  expect(studio.state()).toEqual({ state: "done", name: "My film.mov", duration_s: 2, bytes: 9 });
  expect(files()).toEqual({
    "My film.mov": "new movie",
    "My film.srt": "new captions",
    "talk.mov": "the recording",
  });
  expect(saved.mock.calls).toEqual([[folder("My film.mov")]]);
  // `onSheet` runs once, for idle to choosing. The moves on to running and done don't touch idle,
  // so they don't count.
  expect([after, onEnd, onSheet].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 1]);
  expect(studio.reveal()).toEqual({ ok: true });
  expect(reveal).toHaveBeenCalledWith(folder("My film.mov"));
  // `reveal` looks for the file at each call, so a movie deleted after its export is no longer
  // offered although the state is still `done`.
  rmSync(folder("My film.mov"));
  expect(studio.reveal()).toEqual({ ok: false, why: "no-movie" });
  expect([studio.dismiss().ok, studio.reveal().ok, studio.state().state]).toEqual([
    true,
    false,
    "idle",
  ]);
});

// The panel asked only about the exact name chosen. An old Trip.srt without its movie was not part
// of that question, so the pair moves to “Trip 2”. Choosing “Trip” without an ending leaves an
// existing Trip.mp4 alone for the same reason. In the last row Trip.srt blocks the first name and
// Trip 2.mp4 the second, which gives “Trip 3”.
test.each([
  { name: "replaces an old movie with its captions", there: ["Trip.mp4", "Trip.srt"], at: "Trip" },
  { name: "spares captions without a movie", there: ["Trip.srt"], at: "Trip 2" },
  { name: "spares a file that the panel didn't ask about", there: ["Trip.mp4"], chosen: "Trip" },
  { name: "skips a taken number", there: ["Trip.srt", "Trip 2.mp4"], at: "Trip 3" },
])("$name", async ({ there, at = "Trip 2", chosen = "Trip.mp4" }) => {
  for (const name of there) writeFileSync(folder(name), "old");
  const { studio } = exporterFor(folder(chosen));
  await studio.start(request({ captions: "sidecar" }));
  expect(studio.state()).toMatchObject({ state: "done", name: `${at}.mp4` });
  const old = Object.fromEntries(there.map((name) => [name, "old"]));
  // Spread after `old` below, so the new text wins where a file was replaced, and the old text
  // stays expected elsewhere.
  const made = { [`${at}.mp4`]: "new movie", [`${at}.srt`]: "new captions" };
  expect(files()).toEqual({ "talk.mov": "the recording", ...old, ...made });
});

test("a new movie is kept under a free name when the old one can't be replaced", async () => {
  // A folder refuses it here, as a movie that is open in a player does on Windows.
  mkdirSync(folder("Trip.mp4"));
  const { studio } = exporterFor(folder("Trip.mp4"));
  await studio.start(request({ captions: "sidecar" }));
  expect(studio.state()).toMatchObject({ state: "done", name: "Trip 2.mp4" });
  expect(readdirSync(folder()).toSorted()).toEqual([
    "Trip 2.mp4",
    "Trip 2.srt",
    "Trip.mp4",
    "notes",
    "talk.mov",
  ]);
});

test("never writes over a file that the edit reads", async () => {
  // A hard link gives the recording a second name, so comparing paths would not show that both are
  // one file. The user's yes to replacing Trip.mp4 doesn't count here.
  linkSync(folder("talk.mov"), folder("Trip.mp4"));
  const { studio } = exporterFor(folder("Trip.mp4"));
  await studio.start(request());
  expect(studio.state()).toMatchObject({ state: "done", name: "Trip 2.mp4" });
  expect(files()).toMatchObject({ "Trip.mp4": "the recording", "talk.mov": "the recording" });
});

test.each([
  {
    name: "fails",
    end: failure("disk_full", "No space"),
    state: { state: "failed", words: "No space" },
  },
  { name: "is stopped", end: failure("cancelled"), state: { state: "stopped" } },
])("an export that $name leaves the old movie and nothing else", async ({ end, state }) => {
  for (const name of ["Trip.mp4", "Trip.srt"]) writeFileSync(folder(name), "old");
  const before = files();
  const { studio, onEnd } = exporterFor(folder("Trip.mp4"), (spec) => {
    // The files are written before the failure is returned, so the test also proves that the
    // half-finished work is removed.
    make(spec);
    return end;
  });
  await studio.start(request({ captions: "sidecar" }));
  expect(studio.state()).toEqual(state);
  expect(files()).toEqual(before);
  expect(onEnd).toHaveBeenCalledOnce();
});

test.each([
  { name: "a movie", end: make, told: { kind: "done", text: "“Trip.mp4” is ready." } },
  {
    name: "a movie without its captions file",
    // The captions were asked for, but the answer has no path for them, which leads to the
    // warning.
    end: (spec: RenderSpecWire) => ({ ...make(spec), srt: null }),
    told: {
      kind: "warning",
      text: "“Trip.mp4” is ready, but its captions file couldn’t be saved.",
    },
  },
  {
    name: "a movie without its fonts",
    end: (spec: RenderSpecWire, { onWarning }: RenderHooks) => {
      // Both names are gathered during the render and joined as “Futura Bold and Didot”.
      for (const font of ["Futura Bold", "Didot"]) onWarning?.({ code: "font_missing", font });
      return make(spec);
    },
    told: {
      kind: "warning",
      text: "“Trip.mp4” is ready, but it has another font in place of Futura Bold and Didot.",
    },
  },
  {
    name: "a failure",
    end: () => failure("disk_full", "No space"),
    told: {
      kind: "warning",
      text: "No space. Say “open my last edit” and export it again.",
    },
  },
  { name: "a stop", end: () => failure("cancelled"), told: null },
  {
    name: "a movie whose edit was to go into Final Cut Pro",
    end: make,
    // Null means that the edit could not be sent on.
    after: () => null,
    told: {
      kind: "warning",
      text: "“Trip.mp4” is ready, but the edit wasn’t sent to Final Cut Pro. Say “open my last edit” and send it from there.",
    },
  },
])("$name that the closed window can't show is told: $told.kind", async ({ end, told, after }) => {
  const { studio, isSeen, tell } = exporterFor(folder("Trip.mp4"), (spec, hooks) => {
    // The window closes during the render, so `start` finds it closed when it decides whether to
    // tell.
    isSeen.mockReturnValue(false);
    return end(spec, hooks);
  });
  await studio.start(request({ captions: "sidecar", after: after ?? null }));
  expect(tell.mock.calls).toEqual(told ? [[told]] : []);
});

test("an edit whose next version took its place in the window is told as not sent to Final Cut Pro", async () => {
  const { studio, tell } = exporterFor(folder("Trip.mp4"));
  // The window still counts as open here. The message is told all the same, because the page can't
  // show that the edit wasn't sent.
  await studio.start(request({ after: () => null }));
  expect(tell.mock.calls).toMatchObject([[{ text: expect.stringContaining("wasn’t sent") }]]);
});

test("an edit that was not sent says so also when its captions file could not be saved", async () => {
  const { studio, tell } = exporterFor(folder("Trip.mp4"), (spec) => ({
    ...make(spec),
    srt: null,
  }));
  await studio.start(request({ captions: "sidecar", after: () => null }));
  const text = expect.stringMatching(/captions file couldn’t be saved.*wasn’t sent/);
  expect(tell.mock.calls).toMatchObject([[{ text }]]);
});

// The movie of the account that was left is still saved. Only its name, and a failure's words,
// which may name a disk such as “Ada”, are kept from the next account.
test.each([
  { end: make, names: ["Trip.mp4", "talk.mov"], told: "done" },
  { end: () => failure("disk_full", "No space on “Ada”"), names: ["talk.mov"], told: "warning" },
  { end: () => failure("cancelled"), names: ["talk.mov"], told: null },
])("an export that outlives its account names nothing to the next: $told", async (one) => {
  const { studio, account, tell } = exporterFor(folder("Trip.mp4"), (spec) => {
    // `start` noted “ada” before the panel opened, so the change shows when it compares again
    // after the render.
    account.mockReturnValue("bob");
    return one.end(spec);
  });
  await studio.start(request());
  expect(Object.keys(files()).toSorted()).toEqual(one.names);
  expect([studio.state(), studio.reveal().ok]).toEqual([{ state: "idle" }, false]);
  expect(tell.mock.calls.map(([{ kind }]) => kind)).toEqual(one.told ? [one.told] : []);
  expect(JSON.stringify(tell.mock.calls)).not.toMatch(/Trip|Ada/);
});

test("a stop counts until the movie is in place", async () => {
  const exporting = deferred<void>();
  const { studio, runner } = exporterFor(folder("Trip.mp4"), async (spec) => {
    await exporting.promise;
    return make(spec);
  });
  expect(studio.cancel()).toEqual({ ok: false, why: "idle" });
  const ended = studio.start(request());
  // `start` runs up to the panel before it first waits, so the state is already `choosing` and
  // only the panel itself can be cancelled.
  expect(studio.cancel()).toEqual({ ok: false, why: "panel" });
  expect(await studio.start(request())).toEqual({ ok: false, why: "busy" });
  await vi.waitFor(() => expect(studio.state()).toMatchObject({ state: "running", frac: 0 }));
  expect(studio.dismiss()).toEqual({ ok: false, why: "busy" });
  expect(studio.cancel()).toEqual({ ok: true });
  // The exporter finishes with a whole movie after the stop. The stop still wins, and the movie is
  // not put in place.
  exporting.resolve();
  await ended;
  expect([runner.cancel.mock.calls.length, studio.state()]).toEqual([1, { state: "stopped" }]);
  expect(Object.keys(files())).toEqual(["talk.mov"]);
});

test("what a killed app left beside the movie goes at the next start", async () => {
  // 14 × 17 characters and the ending make 242, close to the 255 that many file systems allow. A
  // working name that simply added to this one could become too long.
  const long = `${"A very long name ".repeat(14)}.mp4`;
  const { studio, runner } = exporterFor(folder(long), (spec) => {
    make(spec);
    const { dir, name } = parse(spec.output.file);
    writeFileSync(join(dir, `.${name}.partial-payload`), "half a movie");
    // A promise that doesn't settle keeps `start` from tidying up, as a killed app would.
    return new Promise(() => {});
  });
  void studio.start(request());
  await vi.waitFor(() => expect(runner.render).toHaveBeenCalled());
  // The recording, the working movie and the half-written payload.
  expect(Object.keys(files())).toHaveLength(3);
  expect(recover()).toBe(long);
  expect(Object.keys(files())).toEqual(["talk.mov"]);
  expect([recover(), readdirSync(folder("notes"))]).toEqual([null, []]);
});

// A name is told only when a quit cut the export short and the user is still signed in. The second
// `recover` gives null, so it is told once.
test.each([
  { name: "cut short by a quit", quits: true, end: failure("cancelled"), told: "Trip.mp4" },
  { name: "made just before the quit", quits: true, told: null },
  { name: "that the user stopped", quits: false, end: failure("cancelled"), told: null },
  {
    name: "whose user has signed out",
    quits: true,
    leaves: true,
    end: failure("cancelled"),
    told: null,
  },
])("the next start tells of a movie $name: $told", async ({ quits, leaves, end, told }) => {
  const { studio, workFiles } = exporterFor(folder("Trip.mp4"), (spec) => {
    if (leaves) workFiles.forgetName();
    isQuitting = quits;
    return end ?? make(spec);
  });
  await studio.start(request());
  expect([recover(), recover()]).toEqual([told, null]);
});

test("makes no movie from a file that the edit didn't use, and none after a cancelled panel", async () => {
  const { studio, runner, saveDialog } = exporterFor(null);
  const allowed = (file: string) => basename(file) !== "talk.mov";
  // The refused file ends the export before the panel opens. A failed export isn't busy, so the
  // next `start` needs no `dismiss` first.
  await studio.start(request({ allowed }));
  expect(studio.state()).toMatchObject({
    state: "failed",
    words: expect.stringContaining("part of"),
  });
  await studio.start(request({ missing: "logo" }));
  expect(studio.state()).toMatchObject({ words: expect.stringContaining("logo") });
  expect(saveDialog).not.toHaveBeenCalled();
  await studio.start(request());
  expect([studio.state(), runner.render.mock.calls.length]).toEqual([{ state: "idle" }, 0]);
});
