/**
 * NAME     runner: makes the movie that a render spec describes, by running the exporter
 * PURPOSE  Every failure is a result with one plain sentence, and a failed export leaves nothing behind.
 * SCOPE    createRenderRunner, for the Edit Studio
 */
import { lstatSync } from "node:fs";
import { readdir, rm, stat } from "node:fs/promises";
import { dirname, extname, isAbsolute, join, parse } from "node:path";
import type { Platform } from "#main/platform/types.ts";
import { attempt } from "#main/shared/errors.ts";
import type { RenderSpecWire } from "#main/shared/render-spec-wire.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { isPrivateFolder } from "../../studio/bed-folder.ts";
import { writeSidecar } from "../srt.ts";
import {
  type ExporterDeps,
  type ExporterRun,
  type RenderHooks,
  startExporter,
} from "./exporter-run.ts";
import { type RenderFailure, wordsFor } from "./words.ts";

export type { RenderHooks } from "./exporter-run.ts";

export interface RenderRunnerDeps extends ExporterDeps {
  platform: Pick<Platform, "id" | "video">;
  /** Whether the user's settings allow the Edit Studio now. */
  allowed: () => boolean;
  /** Null when it could not be made safe. */
  bedFolder: () => string | null;
}

export interface RenderFailed {
  ok: false;
  code: string;
  /** Null when there is nothing to tell. */
  words: string | null;
  media?: string;
}

export interface MadeBed {
  ok: true;
  file: string;
  bytes: number;
  frames: number;
  duration_s: number;
}

export interface MadeMovie extends MadeBed {
  width: number;
  height: number;
  /** As the exporter gives them. */
  rate: unknown;
  codec: unknown;
  /** The captions file beside the movie. */
  srt: string | null;
}

export interface RenderRunner {
  render(spec: RenderSpecWire, hooks?: RenderHooks): Promise<MadeMovie | RenderFailed>;
  /** Makes a preview of a bed of loops, in the bed folder. */
  renderBed(
    spec: RenderSpecWire,
    file: string,
    hooks?: RenderHooks,
  ): Promise<MadeBed | RenderFailed>;
  /** Returns whether a movie was being made. */
  cancel(): boolean;
  cancelBed(): boolean;
  busy(): boolean;
  busyBed(): boolean;
}

export function createRenderRunner(deps: RenderRunnerDeps): RenderRunner {
  const { platform, allowed, bedFolder } = deps;
  let current: ExporterRun | null = null;
  let currentBed: ExporterRun | null = null;
  const isAllowed = () => attempt(allowed) === true;
  const stopped = (run: ExporterRun | null) => {
    run?.stop();
    return run !== null;
  };

  function failed(failure: RenderFailure, spec: Partial<RenderSpecWire>): RenderFailed {
    const { code, media } = failure;
    return {
      ok: false,
      code,
      words: wordsFor(failure, spec, platform.id),
      ...(media !== undefined && { media }),
    };
  }

  async function render(
    spec: RenderSpecWire,
    hooks: RenderHooks = {},
  ): Promise<MadeMovie | RenderFailed> {
    if (!isAllowed()) return { ok: false, code: "studio-off", words: null };
    if (current) return { ok: false, code: "busy", words: "An export is already running" };
    if (!isAbsolute(fileOf(spec))) return failed({ code: "spec_invalid" }, {});

    const run = startExporter(spec, ["--spec", "-"], hooks, deps);
    current = run;
    try {
      const end = await run.ended;
      if ("failure" in end) {
        if (end.isSilent) await rm(partialPath(spec.output.file), { force: true });
        return failed(end.failure, spec);
      }
      const made = await checked(end.done, spec);
      if (!made)
        return failed({ code: "render_failed", message: "the movie did not check out" }, spec);
      const { width, height, rate, codec } = end.done;
      const srt = await writeSidecar(spec);
      return { ...made, width: Number(width), height: Number(height), rate, codec, srt };
    } finally {
      current = null;
    }
  }

  async function renderBed(
    spec: RenderSpecWire,
    file: string,
    hooks: RenderHooks = {},
  ): Promise<MadeBed | RenderFailed> {
    if (!isAllowed()) return { ok: false, code: "studio-off", words: null };
    if (currentBed) return { ok: false, code: "busy", words: null };
    const { music } = spec;
    const hasLoops = music && "pieces" in music && music.pieces.length > 0;
    const isSound = isAbsolute(file) && extname(file).toLowerCase() === ".m4a";
    if (!hasLoops || !isSound) return failed({ code: "spec_invalid" }, spec);
    const folder = attempt(bedFolder);
    if (folder !== dirname(file) || !isPrivateFolder(folder))
      return { ok: false, code: "not-bed-folder", words: null };
    const bed = { ...spec, output: { ...spec.output, file } };
    if (attempt(() => lstatSync(file))) return failed({ code: "out_exists" }, bed);

    const run = startExporter(bed, ["--spec", "-", "--bed-only"], hooks, deps);
    currentBed = run;
    try {
      const end = await run.ended;
      const made = "done" in end ? await checked(end.done, bed) : null;
      if (made) return made;
      await removeBedWork(file);
      const failure =
        "failure" in end
          ? end.failure
          : { code: "render_failed", message: "the music did not check out" };
      return failed(failure, bed);
    } finally {
      currentBed = null;
    }
  }

  return {
    render,
    renderBed,
    cancel: () => stopped(current),
    cancelBed: () => stopped(currentBed),
    busy: () => current !== null,
    busyBed: () => currentBed !== null,
  };
}

/** The spec comes from the gateway. */
function fileOf(spec: unknown): string {
  const output = isRecord(spec) ? spec["output"] : null;
  const file = isRecord(output) ? output["file"] : null;
  return typeof file === "string" ? file : "";
}

/** Where the exporter makes the movie before it is whole. */
export function partialPath(output: string): string {
  const { dir, name, ext } = parse(output);
  return join(dir, `.${name}.partial${ext}`);
}

/** Returns null when the file is not what the exporter reports, or not what was asked for. */
async function checked(
  { file, bytes, frames, duration_s }: UnknownRecord,
  { output, duration }: RenderSpecWire,
): Promise<MadeBed | null> {
  const facts = await stat(output.file).catch(() => null);
  if (!facts?.isFile() || file !== output.file || Number(bytes) !== facts.size) return null;
  if (Number(frames) !== duration) return null;
  const length = Number(duration_s);
  return { ok: true, file, bytes: facts.size, frames: duration, duration_s: length };
}

async function removeBedWork(file: string): Promise<void> {
  const { dir, name } = parse(file);
  const names = await readdir(dir).catch(() => []);
  const work = names.filter((entry) => entry.startsWith(`.${name}.partial-`));
  await Promise.allSettled(
    work.map((entry) => rm(join(dir, entry), { recursive: true, force: true })),
  );
}
