/**
 * NAME     progress: tells how far the reading of a pile has got, and what it found
 * PURPOSE  The time left comes from the clips of this very pile, never from a guess.
 * SCOPE    createProgress, progressLine and summaryLine. Pure but for the clock.
 */
import { counted } from "#page/lib/video-lane/text.ts";

export interface ProgressSnapshot {
  done: number;
  total: number;
  cached: number;
  left: number;
  /** Null until a clip has been timed. */
  per_clip_ms: number | null;
  /** Whole seconds. Null until a clip has been timed. */
  eta_s: number | null;
}

export interface Progress {
  /** A clip begins to be read. */
  start(): void;
  /** A clip is finished. A cached one is not timed. */
  finish(isCached: boolean): void;
  setTotal(total: number): void;
  snapshot(): ProgressSnapshot;
}

/** A card's first clips can be slow, while its drive wakes up. */
const TIMINGS_KEPT = 32;

export function createProgress({
  total: given,
  now = () => performance.now(),
}: {
  total: number;
  now?: () => number;
}): Progress {
  const timings: number[] = [];
  let total = Math.max(0, given);
  let [done, cached] = [0, 0];
  let startedAt: number | null = null;
  return {
    start: () => void (startedAt = now()),
    finish(isCached) {
      done += 1;
      if (isCached) cached += 1;
      else if (startedAt !== null) {
        timings.push(Math.max(0, now() - startedAt));
        if (timings.length > TIMINGS_KEPT) timings.shift();
      }
      startedAt = null;
      total = Math.max(total, done);
    },
    setTotal: (next) => void (total = Math.max(done, next)),
    snapshot() {
      const left = total - done;
      const mean = timings.reduce((sum, ms) => sum + ms, 0) / timings.length;
      const isTimed = timings.length > 0;
      const eta_s = left === 0 ? 0 : isTimed ? Math.ceil((mean * left) / 1000) : null;
      return { done, total, cached, left, per_clip_ms: isTimed ? Math.round(mean) : null, eta_s };
    },
  };
}

export function progressLine(
  { done, total, left, eta_s }: ProgressSnapshot,
  { cameras = 0 }: { cameras?: number } = {},
): string {
  return [
    `Reading ${done.toLocaleString("en-US")} of ${counted(total, "clip")}`,
    cameras > 0 && counted(cameras, "camera"),
    left > 0 && eta_s !== null && timeLeft(eta_s),
    "nothing leaves your Mac",
  ]
    .filter(Boolean)
    .join(" · ");
}

function timeLeft(seconds: number): string {
  if (seconds < 60) return "under a minute";
  const whole = Math.round(seconds / 60);
  const [hours, minutes] = [Math.floor(whole / 60), whole % 60];
  if (hours === 0) return `about ${minutes} min`;
  return `about ${hours} h${minutes > 0 ? ` ${minutes} min` : ""}`;
}

export interface PileCounts {
  clips: number;
  seconds: number;
  chapters_joined: number;
  proxies: number;
  duplicates: number;
}

export function summaryLine(counts: PileCounts, cameras: number): string {
  const whole = Math.round(counts.seconds / 60);
  const [hours, minutes] = [Math.floor(whole / 60), whole % 60];
  const length = hours > 0 ? `${hours} h ${minutes} m` : `${minutes} min`;
  const pile = [counted(counts.clips, "clip"), length, cameras > 0 && counted(cameras, "camera")];
  const { chapters_joined: chapters, proxies, duplicates } = counts;
  const found = [
    chapters > 0 && `${chapters} chapter files joined`,
    proxies > 0 && `${proxies} proxies paired`,
    duplicates > 0 && `${duplicates} exact ${duplicates === 1 ? "copy" : "copies"} set aside`,
  ].filter(Boolean);
  return `${pile.filter(Boolean).join(" · ")}.${found.length > 0 ? ` ${found.join(", ")}.` : ""}`;
}
