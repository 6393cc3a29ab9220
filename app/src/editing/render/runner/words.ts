/**
 * NAME     words: tells the user in one sentence why an export failed
 */
import { basename, dirname } from "node:path";
import type { Platform } from "#main/platform/types.ts";
import type { RenderSpecWire } from "#main/shared/render-spec-wire.ts";

export interface RenderFailure {
  code: string;
  message?: string | undefined;
  /** The id of the media at fault. */
  media?: string | undefined;
  /** In bytes. */
  needed?: number | undefined;
}

const MAX_REASON = 80;
const GB = 1e9;
const MB = 1e6;

/** Returns null for a cancel, which the user asked for. */
export function wordsFor(
  { code, message, media, needed = 0 }: RenderFailure,
  spec: Partial<Pick<RenderSpecWire, "media" | "output">>,
  platform: Platform["id"],
): string | null {
  const file = spec.media?.find(({ id }) => id === media)?.file;
  const fileName = file ? basename(file) : "a file in this edit";
  const computer = platform === "windows" ? "This PC" : "This Mac";
  switch (code) {
    case "cancelled":
      return null;
    case "spec_invalid":
      return "I couldn't make this movie: part of the edit can't be exported yet";
    case "media_missing":
      return `I can't find ${fileName} any more`;
    case "media_unreadable":
      return `I can't read ${fileName}`;
    case "codec_unsupported":
      return spec.output?.codec === "hevc"
        ? `${computer} can't make HEVC; try H.264`
        : `${computer} can't make a movie this size`;
    case "out_exists":
      return "A movie with that name is already there";
    case "out_unwritable": {
      const folder = spec.output?.file ? basename(dirname(spec.output.file)) : "";
      return `I can't save to ${folder || "that folder"}`;
    }
    case "disk_full": {
      const room = needed > 0 ? ` (${sizeText(needed)} needed)` : "";
      return `There isn't enough space for this movie${room}`;
    }
    default:
      return `The export stopped: ${message?.trim().slice(0, MAX_REASON) || "something went wrong"}`;
  }
}

function sizeText(bytes: number): string {
  return bytes >= GB
    ? `${(bytes / GB).toFixed(1)} GB`
    : `${Math.max(1, Math.round(bytes / MB))} MB`;
}
