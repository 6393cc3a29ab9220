/**
 * NAME     pack-timeline: an exported timeline as the video engine takes it
 */
import { basename, dirname } from "node:path";
import { gunzipSync, gzipSync } from "node:zlib";
import { plain } from "#main/editing/catalog/record/index.ts";
import { isRecord, sha256 } from "#main/shared/values.ts";
import type { EditorId } from "#main/shared/video-wire.ts";
import { INFO } from "./find-exports.ts";

const TIMELINE_V = 1;
/** The engine takes no more. */
export const MAX_TIMELINE_BYTES = 8 * 1024 * 1024;

export type Route = "resumed" | "keyboard" | "walkthrough";
export interface TimelineFact {
  v: number;
  editor: EditorId;
  route: Route;
  /** Never with its folder. */
  file_name: string;
  version: string;
  sha256: string;
  /** Before it was packed. */
  bytes: number;
  gz_b64: string;
  at: string;
}

/** Null for a file that is too large. */
export function packTimeline(
  bytes: Uint8Array,
  meta: { file: string; version: string; route: Route; at: number; editor?: EditorId },
): TimelineFact | null {
  if (bytes.length > MAX_TIMELINE_BYTES) return null;
  const { file, version, route, at, editor = "finalcut" } = meta;
  const own = basename(file) === INFO ? basename(dirname(file)) : basename(file);
  return {
    v: TIMELINE_V,
    editor,
    route,
    file_name: plain(own, 200),
    version,
    sha256: sha256(bytes),
    bytes: bytes.length,
    gz_b64: gzipSync(bytes).toString("base64"),
    at: new Date(at).toISOString(),
  };
}

/** Null for a fact that holds no text, or one that is too large. */
export function unpackFact(fact: unknown): string | null {
  const packed = isRecord(fact) ? fact["gz_b64"] : null;
  if (typeof packed !== "string") return null;
  try {
    const bytes = gunzipSync(Buffer.from(packed, "base64"), {
      maxOutputLength: MAX_TIMELINE_BYTES,
    });
    return bytes.toString("utf8");
  } catch {
    return null;
  }
}
