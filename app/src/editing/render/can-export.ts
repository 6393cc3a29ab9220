/**
 * NAME     can-export: tells whether the app's own exporter decodes a recording's picture
 * PURPOSE  No edit is paid for whose movie can't be made.
 * NOTES    On a Mac, the exporter decodes what the system decodes.
 */
import { probeMediaDetail } from "#main/jobs/listener/index.ts";
import type { ProbeDeps } from "#main/jobs/listener/media-probe.ts";
import { PICTURE_CODECS } from "#page/lib/render-engine/mp4-read/codec-string.ts";

/** A recording counts as decodable unless its codec is known and isn't. */
export async function canExport(file: string, deps: ProbeDeps): Promise<boolean> {
  if (deps.platform.id !== "windows") return true;
  const answer = await probeMediaDetail(file, deps).catch(() => null);
  const codec = answer?.detail.codec;
  return !codec || PICTURE_CODECS.includes(codec);
}
