/**
 * NAME     stills: three small pictures of the recording, for the Studio's previews
 * PURPOSE  The looks are drawn over the user's own picture. It never leaves this computer.
 * SCOPE    createStudioStills, stillTimes
 */
import { isAbsolute } from "node:path";
import { buildStills, type FrameDeps, jpegInfo } from "#main/editing/frames/index.ts";
import { createLog } from "#main/shared/log.ts";
import { isNumber } from "#main/shared/values.ts";

const log = createLog("studio");

/** Where the stills are taken, as shares of the recording's length. */
const SHARES = [0.2, 0.5, 0.8];
/**
 * Matters only for recordings under 1.25 s, where 0.8 of the length would come nearer to the end
 * than this.
 */
const END_MARGIN_S = 0.25;
/**
 * In characters of the whole URL. Base64 turns three bytes into four characters, so a JPEG of
 * nearly 90,000 bytes fits.
 */
const MAX_URL = 120_000;

export interface StudioStill {
  url: string;
  at_s: number;
  width: number;
  height: number;
}
export type StudioStills = { ok: true; stills: StudioStill[] } | { ok: false; why: string };

export interface StillSeed {
  file: string;
  source: { duration_s: number | null; fps: string | null };
}

export interface StillsReader {
  forSeed(seed: StillSeed): Promise<StudioStills>;
}

/** In seconds. */
export function stillTimes(duration_s: unknown): number[] {
  if (!isNumber(duration_s) || duration_s <= 0) return [];
  // The floor of 0 covers recordings shorter than the margin. At 0.3 s this is 0.05, so the shares
  // 0.06, 0.15 and 0.24 all become 0.05.
  const last = Math.max(0, duration_s - END_MARGIN_S);
  return SHARES.map((share) => Math.round(Math.min(share * duration_s, last) * 1000) / 1000);
}

/**
 * Null leaves the picture out: jpegInfo found nothing in it, or its URL is too long.
 */
function dataUrl(jpeg: Buffer): string | null {
  const url = `data:image/jpeg;base64,${jpeg.toString("base64")}`;
  return jpegInfo(jpeg) && url.length <= MAX_URL ? url : null;
}

export function createStudioStills({
  read = buildStills,
  ...deps
}: FrameDeps & { read?: typeof buildStills }): StillsReader {
  return {
    async forSeed({ file, source: { duration_s, fps } }) {
      if (!isAbsolute(file)) return { ok: false, why: "no-recording" };
      const times = stillTimes(duration_s);
      if (times.length === 0 || !fps) return { ok: false, why: "unknown-length" };
      const places = times.map((t) => ({ t }));
      // A rejected read becomes null, so forSeed answers unread instead of rejecting too.
      const answer = await read(file, places, deps, { fps }).catch((error: unknown) => {
        log.warn("the stills were not read:", error);
        return null;
      });
      if (!answer?.ok) return { ok: false, why: answer?.why || "unread" };
      // Pictures match their times by index, so bad ones are dropped in this step. Filtering them
      // out beforehand would give later pictures the wrong time.
      const stills = answer.stills.flatMap((still, index) => {
        const url = "jpeg" in still ? dataUrl(still.jpeg) : null;
        if (!url || !("jpeg" in still)) return [];
        return [{ url, at_s: times[index] ?? 0, width: still.width, height: still.height }];
      });
      // One good picture is enough.
      return stills.length > 0 ? { ok: true, stills } : { ok: false, why: "unread" };
    },
  };
}
