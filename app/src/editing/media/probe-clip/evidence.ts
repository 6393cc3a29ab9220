/**
 * NAME     evidence: everything that was read of a recording, before its facts are decided
 */
import type { ProbeDetail, ProbeFacts } from "#main/jobs/listener/media-probe.ts";
import type { Movie, TimecodeStart, Track } from "../boxes/index.ts";
import type { ClipXml } from "../camera-xml.ts";
import type { CameraFamily, PictureStats } from "../encoding/index.ts";
import type { MakerMeta } from "../maker-proto.ts";
import type { Telemetry } from "../telemetry-klv/index.ts";

/** Null stands for a source that the file does not have, or that could not be read. */
export interface ClipEvidence {
  file: string;
  bytes: number | null;
  mtime: number | null;
  /** The media framework's two records. */
  media: ProbeFacts | null;
  detail: ProbeDetail | null;
  movie: Movie | null;
  tc: TimecodeStart | null;
  xml: ClipXml | null;
  klv: Telemetry | null;
  /** In milliseconds. */
  highlights: number[] | null;
  maker: MakerMeta | null;
  /** The names in the file's folder. */
  siblings: readonly string[] | null;
  stats: PictureStats | null;
  problems: readonly string[];
}

/** What the facts are made from, with what several of them need worked out once. */
export interface Sources extends ClipEvidence {
  family: CameraFamily | null;
  picture: Track | null;
}

/** A metadata item of the media framework, as text. */
export function metaText(detail: ProbeDetail | null, key: string): string | null {
  const value = detail?.meta[key];
  return value === null || value === undefined ? null : String(value).trim() || null;
}
