/**
 * NAME     movie-run: makes a movie from a render spec
 * PURPOSE  The one place where the export engine's parts meet.
 * SCOPE    renderMovie
 * NOTES    The movie streams to the host, which puts it in place when it is whole. The page ends with
 *          its job, so nothing is closed here.
 */
import {
  createAudioPlan,
  createMixer,
  type Mixer,
  masterSettings,
  sampleOf,
} from "../audio/index.ts";
import { createCompositor, type FrameRecord } from "../compositor/index.ts";
import type { StandIns } from "../graphics/fonts.ts";
import { canvasMeasure, createGraphics, withStandIns } from "../graphics/index.ts";
import { gpuCube, type Lattice, parseCube } from "../media/cube.ts";
import { openFile, type OpenMedia, openMedia } from "../media/index.ts";
import { createMp4Writer } from "../mp4-write/index.ts";
import { createPicturePlan, type PicturePlan, spineTrackSlot } from "../plan.ts";
import { readSpec, RenderError, type RenderSpec } from "../spec/index.ts";
import { bitrateOf } from "./encoder-settings.ts";
import { createPictureEncoder, createSoundEncoder } from "./encoders.ts";
import { bundledFonts, fontTester } from "./fonts.ts";
import { type Host, openOutput } from "./host.ts";
import { laneReader, measurePass } from "./loudness-pass.ts";
import { createPictures } from "./pictures.ts";
import { type Catalog, checkRanges } from "./ranges.ts";
import { withSecondTry } from "./second-try.ts";
import { createSteadyDrawing, type Drawing } from "./steady-drawing.ts";

export interface RenderOptions {
  bedOnly: boolean;
  fontStandIns: StandIns;
}

const PROGRESS_MS = 250;
/** The movie's index has 32 bits for a time. */
const MAX_TIME = 2 ** 32 - 1;
/** An export that is silent for a minute is stopped. Opening many files, or placing a long movie, takes longer. */
const QUIET_MS = 5000;
/** A recording with few key frames is decoded from far back. Past this, something hangs. */
const MAX_FRAME_MS = 600_000;

/** Returns the fields of the last line. */
export async function renderMovie(
  line: string,
  host: Host,
  { bedOnly, fontStandIns }: RenderOptions,
): Promise<Readonly<Record<string, unknown>>> {
  const spec = withStandIns(readSpec(line, bedOnly), fontStandIns);
  await bundledFonts(fontStandIns);
  const catalog = await openCatalog(spec, host);
  const plan = createPicturePlan(spec);
  checkRanges(spec, plan, catalog);
  const mixer = await createMix(spec, catalog, host);
  const movie = await openMovie(spec, mixer, host);
  // Read once: a sleep that resets the card can also take the file's disk away for a moment.
  const cube = spec.lut && (await readCube(host, spec.lut.media));
  const draw = await createSteadyDrawing(() =>
    createDrawing({ spec, plan, catalog, cube, emit: host.emit }),
  );

  const { output, rate, duration } = spec;
  const started = performance.now();
  let lastLine = -Infinity;
  const tell = (frame: number) => {
    const elapsed = (performance.now() - started) / 1000;
    const eta_s = frame > 0 ? Math.round((elapsed / frame) * (duration - frame)) : 0;
    host.emit({ type: "progress", frame, frac: frame / duration, eta_s });
    lastLine = performance.now();
  };
  host.emit({ type: "start", frames: duration });
  let made = 0;
  let madeAt = started;
  const drawing = setInterval(() => {
    if (performance.now() - madeAt < MAX_FRAME_MS) tell(made);
  }, QUIET_MS);
  try {
    while (made < duration) {
      checkCancelled(host);
      await movie.add(await draw(made), made);
      made++;
      madeAt = performance.now();
      if (madeAt - lastLine >= PROGRESS_MS) tell(made);
    }
  } finally {
    clearInterval(drawing);
  }
  tell(duration);
  await movie.flush();
  checkCancelled(host);
  const placing = setInterval(() => tell(duration), QUIET_MS);
  const bytes = await movie.place().finally(() => clearInterval(placing));
  return {
    file: output.file,
    bytes,
    frames: duration,
    width: output.width,
    height: output.height,
    rate,
    codec: output.codec,
    duration_s: (duration * rate.den) / rate.num,
  };
}

function checkCancelled(host: Host): void {
  if (host.cancelled()) throw new RenderError("cancelled", "the export was cancelled");
}

async function openCatalog({ media, rate }: RenderSpec, host: Host): Promise<Catalog> {
  const catalog = new Map<string, OpenMedia>();
  let lastLine = performance.now();
  for (const [index, entry] of media.entries()) {
    checkCancelled(host);
    if (performance.now() - lastLine >= QUIET_MS) {
      host.emit({ type: "measure", pass: 0, frac: index / media.length });
      lastLine = performance.now();
    }
    if (entry.kind !== "lut") catalog.set(entry.id, await openMedia(host, entry, rate));
  }
  return catalog;
}

/** Returns null for a movie without sound. */
async function createMix(spec: RenderSpec, catalog: Catalog, host: Host): Promise<Mixer | null> {
  const plan = createAudioPlan(spec);
  if (plan.lanes.length === 0) return null;
  const readLane = laneReader(catalog);
  let pass = 0;
  const report =
    spec.loudness &&
    (await masterSettings(spec.loudness, (settings) =>
      measurePass({
        plan,
        readLane,
        settings,
        pass: ++pass,
        emit: host.emit,
        checkCancelled: () => checkCancelled(host),
      }),
    ));
  return createMixer(plan, readLane, { master: report?.settings ?? null });
}

interface MovieFile {
  /** Takes the frame's planes, and adds the sound that plays with it. */
  add(planes: Uint8Array, frame: number): Promise<void>;
  flush(): Promise<void>;
  /** Returns the movie's size in bytes. */
  place(): Promise<number>;
}

async function openMovie(spec: RenderSpec, mixer: Mixer | null, host: Host): Promise<MovieFile> {
  const { output, rate, duration, chapters } = spec;
  const { sampleRate, channels, kbps } = output.audio;
  if (duration * rate.den > MAX_TIME) {
    throw new RenderError("spec_invalid", "$.duration: the movie is too long for its rate");
  }
  const picture = await withSecondTry(() =>
    createPictureEncoder(output, rate, (it) => writer.addVideo(it)),
  );
  const sound =
    mixer &&
    (await withSecondTry(() =>
      createSoundEncoder(kbps * 1000, mixer, (it) => writer.addAudio(it)),
    ));

  const seconds = (duration * rate.den) / rate.num;
  const bits = bitrateOf(output, rate.num / rate.den) + kbps * 1000;
  // The host holds the movie twice while it puts it together.
  const file = await openOutput(host, Math.ceil((2 * seconds * bits) / 8));
  const writer = createMp4Writer({
    container: output.container,
    video: {
      codec: output.codec === "hevc" ? "hvc1" : "avc1",
      width: output.width,
      height: output.height,
      timescale: rate.num,
      get config() {
        return picture.config;
      },
    },
    ...(sound && {
      audio: {
        sampleRate,
        channels,
        kbps: sound.kbps,
        presented: sampleOf(rate, duration),
        get config() {
          return sound.config;
        },
        get priming() {
          return sound.priming;
        },
      },
    }),
    chapters: chapters.map(({ start, name }) => ({ start: start * rate.den, name })),
    writePayload: file.write,
  });

  return {
    async add(planes, frame) {
      await picture.encode(planes, frame);
      await sound?.pumpAudio(sampleOf(rate, frame + 1));
      await file.settle();
    },
    async flush() {
      await picture.flush();
      await sound?.flush();
    },
    place: async () => file.finish(writer.finish()),
  };
}

interface DrawingParts {
  spec: RenderSpec;
  plan: PicturePlan;
  catalog: Catalog;
  cube: Lattice | null;
  emit: Host["emit"];
}

async function createDrawing(parts: DrawingParts): Promise<Drawing> {
  const { spec, plan, catalog, cube, emit } = parts;
  const { output, rate, video, overlays, lut } = spec;
  const { width, height } = output;
  const compositor = await withSecondTry(() => createCompositor({ width, height }));
  if (lut) compositor.setLut(cube, lut.strength);
  const pictures = createPictures(catalog, 2 + plan.overlayTrackCount);
  const secondsOf = (srcFrame: number) => (srcFrame * rate.den) / rate.num;

  const context = new OffscreenCanvas(width, height).getContext("2d");
  if (!context) throw new Error("no canvas to draw on");
  const graphics = createGraphics(spec, {
    measure: canvasMeasure(context),
    makeCanvas: (wide, high) => new OffscreenCanvas(wide, high),
    image: (id) => catalog.get(id)?.still ?? null,
    hasFont: fontTester(context),
    warn: (font) => emit({ type: "warning", code: "font_missing", font }),
  });

  const draw = async (frame: number) => {
    const planned = plan.frame(frame);
    const record: FrameRecord = {
      spine: await Promise.all(
        planned.spine.map(async (layer) => {
          const { media, layout } = video[layer.clip]!;
          const slot = `spine ${spineTrackSlot(layer.clip)}`;
          const picture = await pictures.at(media, slot, secondsOf(layer.srcFrame));
          return { ...picture, layout, layer };
        }),
      ),
      overlays: await Promise.all(
        planned.overlays.map(async ({ overlay, track, srcFrame }) => {
          const { media, place } = overlays[overlay]!;
          const picture = await pictures.at(media, `overlay ${track}`, secondsOf(srcFrame));
          return { ...picture, place };
        }),
      ),
      graphics: !graphics.isEmpty && graphics.draw(context, frame) ? context.canvas : null,
      level: planned.level,
    };
    return compositor.drawPlanes(record);
  };

  return { draw, isLost: () => compositor.isLost(), close: () => pictures.close() };
}

async function readCube(host: Host, media: string): Promise<Lattice> {
  const { read, size } = await openFile(host, media);
  const text = new TextDecoder().decode(await read(0, size));
  try {
    return gpuCube(parseCube(text));
  } catch (error) {
    const why = error instanceof Error ? error.message : "";
    throw new RenderError("media_unreadable", `the colour table can't be read: ${why}`, { media });
  }
}
