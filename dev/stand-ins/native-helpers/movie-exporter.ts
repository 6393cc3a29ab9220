/**
 * NAME     movie-exporter: stands in for the exporter of macOS
 * PURPOSE  The app's own export page makes the movie, behind the same lines and signals.
 * SCOPE    Exports movieExporter, the program of `ottervale-render`.
 * NOTES    The page can't lay a bed of loops, so ffmpeg mixes it first. Its dips have no ramps here.
 */
import { execFile } from "node:child_process";
import { mkdtempSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { projectRoot } from "#dev/shell/project-root.ts";
import { startExporter } from "#dev/test-kit/video/exporter.ts";
import { readLines } from "#main/platform/lines.ts";
import type { LoopBedWire, RenderSpecWire } from "#main/shared/render-spec-wire.ts";

/**
 * The promise rejects when the program exits with an error, which is how a failed mix reaches the
 * catch in movieExporter.
 */
const run = promisify(execFile);
const say = (line: object) => process.stdout.write(`${JSON.stringify(line)}\n`);

export async function movieExporter(args: string[]): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), "ottervale-render-"));
  // Stays 1 if anything below throws, so the process then exits as failed.
  let code = 1;
  try {
    const lines = linesOf(process.stdin);
    // The first line is the spec. The same iterator then goes to makeMovie, which passes the later
    // lines on.
    const spec: RenderSpecWire = JSON.parse((await lines.next()).value ?? "");
    code = args.includes("--bed-only")
      ? await makeBed(spec)
      : await makeMovie(await withSong(spec, join(folder, "bed.wav")), lines);
  } catch (error) {
    say({ type: "error", code: "render_failed", message: String(error) });
  } finally {
    // Has to happen before process.exit, which ends the process at once.
    rmSync(folder, { recursive: true, force: true });
  }
  process.exit(code);
}

/**
 * Turns the callback of readLines into a loop that can be awaited. Lines that arrive while the
 * consumer is busy wait in the queue, in order.
 */
async function* linesOf(stream: NodeJS.ReadStream): AsyncGenerator<string> {
  const waiting: string[] = [];
  let wake = (): void => {};
  readLines(stream, (line) => {
    waiting.push(line);
    wake();
  });
  for (;;) {
    const line = waiting.shift();
    // No line can slip in between the empty shift and the setting of wake, since both run without
    // a pause. Once woken, the loop shifts again.
    if (line === undefined) await new Promise<void>((resolve) => (wake = resolve));
    else yield line;
  }
}

async function makeMovie(spec: RenderSpecWire, lines: AsyncIterable<string>): Promise<number> {
  const exporter = await startExporter(join(projectRoot(), "dist"));
  const { video } = exporter.platform;
  const job = video.spawnRender(video.renderBinaryPath(), ["--spec", "-"]);
  // Listens from the start, so an early end isn't missed. A job killed by a signal gives null,
  // which is returned as 1 below.
  const ended = new Promise<number | null>((resolve) => job.once("close", resolve));
  // A handler replaces Node's own exit on SIGTERM, so this process lives on to stop the exporter
  // and remove its folder.
  process.once("SIGTERM", () => void job.kill());
  job.stdout?.pipe(process.stdout, { end: false });
  // The page replaces the Mac's fonts by their names. CSS finds a font in lower case, too.
  const text = JSON.stringify(spec).replace(/"font":"[^"]*"/g, (font) => font.toLowerCase());
  job.stdin?.write(`${text}\n`);
  // Not awaited, because linesOf has no end: waiting for it would keep the function from ever
  // returning.
  void (async () => {
    for await (const line of lines) job.stdin?.write(`${line}\n`);
  })();
  const code = await ended;
  await exporter.stop();
  return code ?? 1;
}

/** Puts a song in place of the loops. */
async function withSong(spec: RenderSpecWire, file: string): Promise<RenderSpecWire> {
  const { music, media, duration, v } = spec;
  // A spec without music, or with music that isn't made of pieces, goes on unchanged.
  if (!music || !("pieces" in music)) return spec;
  await mixLoops(spec, music, file, ["-c:a", "pcm_s16le"]);
  const song = { id: "the mixed bed", file, kind: "audio" } as const;
  // The song runs from frame 0 to the full duration, which fits because mixLoops cuts the bed to
  // that length. Ducking is handed on and not mixed in here.
  return {
    ...spec,
    v: v === 2 ? 1 : v,
    media: [...media.filter(({ kind }) => kind !== "loop"), song],
    music: {
      media: song.id,
      seq: { start: 0, end: duration },
      ...(music.duck && { duck: music.duck }),
    },
  };
}

async function makeBed(spec: RenderSpecWire): Promise<number> {
  const { music, output, duration, rate } = spec;
  if (!music || !("pieces" in music)) throw new Error("no loops");
  say({ type: "start", frames: duration });
  const dips = (music.duck ?? []).map(({ seq, db }) => {
    // Frames become seconds: at 30000/1001, frame 300 is 300 * 1001 / 30000 = 10.01.
    const [from, to] = [seq.start, seq.end].map((frame) => (frame * rate.den) / rate.num);
    // The quotes keep the commas inside between() from being read as the start of another filter.
    return `volume=${db}dB:enable='between(t,${from},${to})'`;
  });
  await mixLoops(spec, music, output.file, ["-c:a", "aac"], dips);
  const duration_s = (duration * rate.den) / rate.num;
  const bytes = statSync(output.file).size;
  say({ type: "done", file: output.file, bytes, frames: duration, duration_s });
  return 0;
}

async function mixLoops(
  { media, rate, duration }: RenderSpecWire,
  { pieces }: LoopBedWire,
  out: string,
  coding: string[],
  filters: string[] = [],
): Promise<void> {
  const seconds = (frames: number) => (frames * rate.den) / rate.num;
  const fileOf = (id: string) => media.find((one) => one.id === id)?.file ?? "";
  // Gives every piece its own input, so a piece's index is also its input number in the graph. The
  // options stand before -i to act on that input: it loops endlessly and is cut to the piece's
  // length.
  const inputs = pieces.flatMap(({ media: id, seq }) => {
    const length = String(seconds(seq.end - seq.start));
    return ["-stream_loop", "-1", "-t", length, "-i", fileOf(id)];
  });
  const placed = pieces.map(({ seq, gain_db = 0 }, at) => {
    // The delay is in milliseconds, so frame 45 at 30 frames a second gives 1500. With all=1 it
    // applies to every channel.
    const delay = `adelay=${Math.round(seconds(seq.start) * 1000)}:all=1`;
    return `[${at}:a]aresample=48000,volume=${gain_db}dB,${delay}[p${at}]`;
  });
  // Without normalize=0, amix would scale the inputs down and the gains set above would no longer
  // hold.
  const joined = `${pieces.map((_, at) => `[p${at}]`).join("")}amix=inputs=${pieces.length}:normalize=0`;
  // The extra filters follow the mix, so a dip lowers all pieces together. The apad adds silence
  // without end, and only the -t below stops it at the movie's length.
  const graph = [...placed, [joined, ...filters, "apad"].join(",")].join(";");
  const length = ["-t", String(seconds(duration)), "-ac", "2"];
  // With -n ffmpeg refuses to overwrite, so the output file must not exist yet.
  const args = [
    "-v",
    "error",
    "-n",
    ...inputs,
    "-filter_complex",
    graph,
    ...length,
    ...coding,
    out,
  ];
  await run("ffmpeg", args);
}
