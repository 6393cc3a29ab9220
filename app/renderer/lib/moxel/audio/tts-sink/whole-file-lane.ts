/**
 * NAME     whole-file-lane: plays a line whose audio has fully arrived
 * PURPOSE  Plays one line at a time and reports when it really starts and ends.
 * SCOPE    createWholeFileLane, for the sink in this folder
 * NOTES    Every handler first checks that its line is still current, so that late events of an
 *          older line are ignored.
 */
import { LEAD_IN_MS, leadIn } from "./lead-in.ts";

export interface SpokenLine {
  gen: number;
  mime: string;
  rate: number;
}
export interface PlaybackReport {
  playing(gen: number): void;
  /** Called however the line ended. */
  ended(gen: number): void;
}

interface Live {
  gen: number;
  audio: HTMLAudioElement;
  address: string;
  isHeard: boolean;
}

/** After so long without sound the output may sleep. */
const COLD_AFTER_MS = 10_000;
/** Extra time allowed for the lead-in beyond its own length. */
const LEAD_IN_SLACK_MS = 150;

export function createWholeFileLane(report: PlaybackReport) {
  let live: Live | null = null;
  let lastHeardAt = -Infinity;
  /** Resolves when the running lead-in is over. */
  let waking: Promise<void> | null = null;

  function halt(): void {
    if (!live) return;
    const { gen, audio, address } = live;
    if (live.isHeard) lastHeardAt = performance.now();
    live = null;
    audio.pause();
    audio.removeAttribute("src");
    URL.revokeObjectURL(address);
    report.ended(gen);
  }

  function play({ gen, mime, rate }: SpokenLine, sound: readonly Uint8Array<ArrayBuffer>[]): void {
    halt();
    const address = URL.createObjectURL(new Blob([...sound], { type: mime }));
    const audio = new Audio(address);
    audio.playbackRate = rate; // set before playing, or the start glitches
    const line: Live = { gen, audio, address, isHeard: false };
    live = line;

    const hear = (): void => {
      if (live !== line || line.isHeard) return;
      line.isHeard = true;
      lastHeardAt = performance.now();
      report.playing(gen);
    };
    const finish = (): void => {
      if (live === line) halt();
    };
    audio.addEventListener("playing", hear);
    audio.addEventListener("timeupdate", () => audio.currentTime > 0 && hear());
    audio.addEventListener("ended", finish);
    audio.addEventListener("error", finish);

    const start = (): void => {
      if (live === line) audio.play().catch(finish);
    };
    wake();
    if (waking) void waking.then(start);
    else start();
  }

  /** Plays the lead-in if the output may be asleep. Call it while the line is still being fetched. */
  function wake(): void {
    if (waking || live?.isHeard || performance.now() - lastHeardAt < COLD_AFTER_MS) return;
    const silence = new Audio(leadIn());
    waking = new Promise((resolve) => {
      for (const over of ["ended", "error"]) silence.addEventListener(over, resolve);
      silence.play().catch(resolve);
      setTimeout(resolve, LEAD_IN_MS + LEAD_IN_SLACK_MS);
    }).then(() => {
      waking = null;
      lastHeardAt = performance.now();
    });
  }

  return { play, halt, wake };
}
