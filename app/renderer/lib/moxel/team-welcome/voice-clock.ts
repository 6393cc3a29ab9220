/**
 * NAME     voice-clock: the scene's time, which follows its recorded voice
 * PURPOSE  Faces and words stay together, and a voice that is late or missing never holds up the scene.
 * SCOPE    Exports createVoiceClock.
 */
import { attempt } from "#page/lib/common/attempt.ts";

export interface VoiceClock {
  /** Returns the scene time, ms. Until the clock starts, this is `startAt`. */
  read(): number;
  /** Whether the recording is heard. */
  isSounding(): boolean;
  stop(): void;
}

/** The scene waits this long for its voice, then begins without it. */
export const VOICE_WAIT_MS = 1200;
/** A smaller difference between picture and voice is not seen. */
const MAX_DRIFT_MS = 80;
/** A late voice that cannot get this close to the scene stays silent. */
const JOIN_MS = 250;

export function createVoiceClock(src: string | null, startAt: number): VoiceClock {
  /** The page time of scene time 0. Null until the clock starts. */
  let origin: number | null = null;
  let voice: "waiting" | "late" | "on" | "off" = src === null ? "off" : "waiting";
  let lastHeardMs = NaN;
  let waitTimer = 0;
  const media = src === null ? null : new Audio();

  function begin(at: number): void {
    origin ??= performance.now() - at;
  }

  function read(): number {
    if (origin === null) return startAt;
    const heardMs = (media?.currentTime ?? NaN) * 1000;
    const t = performance.now() - origin;
    if (voice !== "on" || !Number.isFinite(heardMs) || heardMs === lastHeardMs) return t;
    lastHeardMs = heardMs;
    if (Math.abs(heardMs - t) <= MAX_DRIFT_MS) return t;
    origin = performance.now() - heardMs;
    return heardMs;
  }

  function playing(): void {
    if (!media) return;
    if (voice === "waiting") {
      voice = "on";
      begin(media.currentTime * 1000 || 0);
    } else if (voice === "late") {
      const t = read();
      media.currentTime = t / 1000;
      if (Math.abs(media.currentTime * 1000 - t) <= JOIN_MS) voice = "on";
      else fail();
    }
  }

  function fail(): void {
    if (voice === "on" || voice === "off") return;
    voice = "off";
    attempt(() => media?.pause());
    begin(startAt);
  }

  function stop(): void {
    voice = "off";
    window.clearTimeout(waitTimer);
    if (!media) return;
    media.removeEventListener("playing", playing);
    media.removeEventListener("error", fail);
    attempt(() => media.pause());
    attempt(() => media.removeAttribute("src"));
    attempt(() => media.load());
  }

  if (!media || src === null) begin(startAt);
  else {
    media.addEventListener("playing", playing);
    media.addEventListener("error", fail);
    waitTimer = window.setTimeout(() => {
      if (voice !== "waiting") return;
      voice = "late";
      begin(startAt);
    }, VOICE_WAIT_MS);
    media.src = src;
    media.currentTime = startAt / 1000;
    media.play().catch(fail);
  }
  return { read, isSounding: () => voice === "on", stop };
}
