/**
 * NAME     can-export: tells whether the app's own exporter decodes a recording's picture
 * PURPOSE  No edit is paid for whose movie can't be made.
 * NOTES    On a Mac, the exporter decodes what the system decodes.
 */
import { buildStills, NO_PICTURE } from "#main/editing/frames/index.ts";
import { probeMediaDetail } from "#main/jobs/listener/index.ts";
import type { ProbeDeps } from "#main/jobs/listener/media-probe.ts";
import { HEVC, PICTURE_CODECS } from "#page/lib/render-engine/mp4-read/codec-string.ts";

/** Only names the moments that are looked at. */
const FPS = 25;
/** Small: a grainy picture that is too many bytes counts as none. */
const LONG = 64;

/** False only when it is certain. */
export async function canExport(file: string, deps: ProbeDeps): Promise<boolean> {
  if (deps.platform.id !== "windows") return true;
  const answer = await probeMediaDetail(file, deps).catch(() => null);
  const codec = answer?.detail.codec;
  if (!codec) return true;
  if (!HEVC.includes(codec)) return PICTURE_CODECS.includes(codec);
  const pictures = await buildStills(file, [0, FPS], deps, { rate: FPS, long: LONG }).catch(
    () => null,
  );
  return !pictures || pictures.ok || pictures.why !== NO_PICTURE;
}
