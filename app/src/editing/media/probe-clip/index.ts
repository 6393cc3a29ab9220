/**
 * NAME     probe-clip: reads what a recording's own file says about it
 * PURPOSE  The video engine never gets the file. It plans with these facts, and each names its source.
 * SCOPE    probeClip reads a file. composeFacts, from the evidence of a file, is pure.
 * NOTES    Bounded reads only, whatever the size of the file. Nothing is assumed: an unknown fact is null.
 */
import * as nodeFs from "node:fs";
import {
  type ProbeDeps,
  type ProbeDetail,
  type ProbeFacts,
  probeMediaDetail,
} from "#main/jobs/listener/media-probe.ts";
import { cappedReader, fileReader } from "../boxes/index.ts";
import { parseClipXml } from "../camera-xml.ts";
import type { PictureStats } from "../encoding/index.ts";
import { readMakerMeta } from "../maker-proto.ts";
import { composeFacts } from "./compose-facts.ts";
import { failureText } from "./failure-text.ts";
import { type Container, NO_CONTAINER, readContainer } from "./read-container.ts";
import { type ClipFs, readSidecar } from "./read-sidecar.ts";
import type { MediaFacts } from "./types.ts";

export { filenameClock, iso6709, ltcFrames } from "./clock-and-place.ts";
export { composeFacts, FACTS_VERSION, factsAt } from "./compose-facts.ts";
export { type Take, takeOf } from "./take.ts";
export type * from "./types.ts";

export interface ProbeClipDeps extends ProbeDeps {
  fs?: ClipFs;
  /** The names in the file's folder. */
  siblings?: readonly string[] | null;
  stats?: PictureStats | null;
}

/** Rejects only for a file that cannot be read at all, or that is no movie. */
export async function probeClip(file: string, deps: ProbeClipDeps): Promise<MediaFacts> {
  const { fs = nodeFs, siblings = null, stats = null } = deps;
  const { bytes, mtime } = statusOf(file, fs);
  const problems: string[] = [];
  const { media, detail, reason } = await askFramework(file, deps);
  const container = readBoxes(file, fs, problems);
  if (!media?.duration_s && !container.movie?.tracks.length) {
    const computer = deps.platform.id === "windows" ? "this PC" : "this Mac";
    throw new Error(`${computer} could not open it as a movie${reason ? ` (${reason})` : ""}`);
  }

  const { movie, tc, klv, highlights, maker } = container;
  const xml =
    parseClipXml(container.xml ?? "") ?? parseClipXml(readSidecar(file, fs, problems) ?? "");
  return composeFacts({
    file,
    bytes,
    mtime,
    media,
    detail,
    movie,
    tc,
    xml,
    klv,
    highlights,
    maker: maker && readMakerMeta(maker),
    siblings,
    stats,
    problems,
  });
}

function statusOf(file: string, fs: ClipFs): { bytes: number; mtime: number } {
  try {
    const { size, mtimeMs } = fs.statSync(file);
    return { bytes: size, mtime: Math.floor(mtimeMs / 1000) };
  } catch (error) {
    throw new Error(`the clip cannot be read (${failureText(error)})`, { cause: error });
  }
}

interface FrameworkAnswer {
  media: ProbeFacts | null;
  detail: ProbeDetail | null;
  /** Why there is no answer. */
  reason: string;
}

async function askFramework(file: string, deps: ProbeDeps): Promise<FrameworkAnswer> {
  try {
    return { ...(await probeMediaDetail(file, deps)), reason: "" };
  } catch (error) {
    return { media: null, detail: null, reason: failureText(error) };
  }
}

function readBoxes(file: string, fs: ClipFs, problems: string[]): Container {
  try {
    const raw = fileReader(file, fs);
    try {
      return readContainer(cappedReader(raw), problems);
    } finally {
      raw.close();
    }
  } catch (error) {
    problems.push(`the file: ${failureText(error)}`);
    return NO_CONTAINER;
  }
}
