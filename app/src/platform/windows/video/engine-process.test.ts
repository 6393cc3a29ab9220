/*
 * Drives EngineProcess as a parent drives a child process: a job line goes in, and the output
 * streams, the close event and the files on disk are compared. `engine` starts a job with a
 * scripted page, and `spec` writes a ten-byte recording and returns a job line for it. The scripts
 * call the same requests a page would send, so access to media, output and exit codes is tested
 * from the page's side.
 */
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { text } from "node:stream/consumers";
import { expect, test } from "vitest";
import { exportPage, type ExportJob } from "#dev/test-kit/video/export-page.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { EngineProcess } from "./engine-process.ts";
import { MAX_READ } from "./media.ts";

const folder = testFolder();
const start = { bedOnly: true, fontStandIns: { Futura: "Urbanist" } };

/**
 * Both streams and the close event are followed from the start, before a test sends its line. The
 * default page does nothing, so its job ends only from outside.
 */
function engine(play: (job: ExportJob) => unknown = () => undefined) {
  const { shell, windows } = exportPage(play);
  const job = new EngineProcess({ shell, page: "render.html", bridge: "bridge.js", start });
  const ended = new Promise<unknown[]>((done) => job.once("close", (...how) => done(how)));
  return { job, windows, ended, said: text(job.stdout), complained: text(job.stderr) };
}

/** A movie of one recording. */
function spec(more: object = {}): string {
  writeFileSync(folder("clip.mov"), "0123456789");
  // The last two entries lack a text id or file; they are skipped and don't spoil the job.
  const media = [{ id: "m0", file: folder("clip.mov") }, { id: 7 }, null];
  // `more` is spread last so that it can override: an undefined `output` disappears from the JSON.
  return `${JSON.stringify({ media, output: { file: folder("Trip.mp4") }, ...more })}\n`;
}

test("a page reads the job's recording and its movie takes its place", async () => {
  const { job, ended, said, windows } = engine(async ({ engine: page, spec: line, options }) => {
    expect(JSON.parse(line)).toMatchObject({ output: { file: folder("Trip.mp4") } });
    expect(options).toEqual(start);
    expect(await page.stat("m0")).toEqual({ exists: true, isFile: true, size: 10 });
    expect(await page.checkOutput({ estimatedBytes: 10 })).toEqual({ ok: true });
    // Asks for far more than is left: from offset 4 of ten bytes, the read returns the six bytes
    // "456789".
    const body = await page.read("m0", 4, 100);
    if (body instanceof Uint8Array) await page.writePayload(body);
    // The bytes given to `finish` land at the head of the movie: "AB" and six bytes of payload
    // make the 8 reported below.
    const placed = await page.finish(new Uint8Array([65, 66]));
    page.emit({ type: "done", ...Object(placed) });
    page.exit(0);
  });
  job.stdin.write(spec());
  expect(await ended).toEqual([0, null]);
  expect(await said).toBe('{"type":"done","ok":true,"bytes":8}\n');
  expect(readFileSync(folder("Trip.mp4"), "utf8")).toBe("AB456789");
  expect(windows.map(({ destroyed }) => destroyed)).toEqual([true]);
});

test("a page gets the job's media and nothing else", async () => {
  const refused: string[] = [];
  const { job, ended } = engine(async ({ engine: page }) => {
    // An id outside the job, a read one byte too long, a negative and a fractional offset, and a
    // write in a job without output.
    const asks = [
      () => page.read("m1", 0, 1),
      () => page.read("m0", 0, MAX_READ + 1),
      () => page.read("m0", -1, 1),
      () => page.read("m0", 0.5, 1),
      () => page.writePayload(new Uint8Array(1)),
    ];
    for (const ask of asks) refused.push(await ask().then(() => "given", errorMessage));
    // Media are looked up by id, so even the true path of the job's own recording finds nothing.
    expect(await page.stat(folder("clip.mov"))).toEqual({ exists: false });
    expect(await page.checkOutput()).toMatchObject({ message: "this job writes nothing" });
    // NaN is not an integer, so the exit code becomes 1.
    page.exit(Number.NaN);
  });
  job.stdin.write(spec({ op: "probe", output: undefined }));
  expect(await ended).toEqual([1, null]);
  const range = "a read out of range";
  expect(refused).toEqual(["not a media of this spec", range, range, range, "no payload"]);
});

// The last line fails for its missing media list; a probe may leave out its output, but not that.
test.each(["nonsense", "[]", '{"media":[]}', '{"media":[],"output":{"file":7}}', '{"op":"probe"}'])(
  "an invalid job line opens nothing: %s",
  async (line) => {
    const { job, ended, said, windows } = engine();
    job.stdin.write(`${line}\n`);
    expect(await ended).toEqual([1, null]);
    expect(JSON.parse(await said)).toMatchObject({ type: "error", code: "spec_invalid" });
    expect(windows).toEqual([]);
  },
);

test.each([
  { said: "the word", cancel: (job: EngineProcess) => job.stdin.write(" cancel \n") },
  { said: "the end of its input", cancel: (job: EngineProcess) => job.stdin.end() },
])("$said cancels, also before the page has loaded", async ({ cancel }) => {
  // The cancel is posted while the page is still loading, so it has to wait in the port until the
  // page can receive it.
  const { job, ended } = engine(({ engine: page, cancelled }) => page.exit(cancelled() ? 2 : 0));
  job.stdin.write(spec());
  cancel(job);
  expect(await ended).toEqual([2, null]);
  expect(job.kill()).toBe(false);
});

test("a killed job is gone at once, with what it had written", async () => {
  // Lets the test kill the job only after the payload has been written.
  let writing = (): void => undefined;
  const written = new Promise<void>((done) => (writing = done));
  const { job, ended } = engine(async ({ engine: page }) => {
    await page.checkOutput();
    await page.writePayload(new Uint8Array(100));
    writing();
  });
  job.stdin.write(spec());
  await written;
  expect([job.kill("SIGKILL"), job.kill()]).toEqual([true, false]);
  // Checked before the close event is awaited, because the unfinished output must be gone by the
  // time `kill` returns.
  expect(readdirSync(folder())).toEqual(["clip.mov"]);
  expect(await ended).toEqual([null, "SIGKILL"]);
});

test("a page that dies or closes ends its job", async () => {
  for (const end of ["gone", "closed"]) {
    const { job, ended, complained, windows } = engine();
    job.stdin.write(spec());
    // The job line passes through a stream, so the window may not exist yet right after the write.
    await expect.poll(() => windows).toHaveLength(1);
    if (end === "gone") windows[0]?.webContents.emit("render-process-gone");
    else windows[0]?.destroy();
    expect(await ended).toEqual([1, null]);
    expect(await complained).toBe("the exporter stopped\n");
  }
});
