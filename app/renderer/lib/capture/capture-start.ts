/**
 * NAME     capture-start: the one switch that starts and stops taking notes
 * PURPOSE  The system may ask the user about the microphone first, for as long as that takes. A start that waited too
 *          long, or that the user took back, never begins to record later.
 * SCOPE    createCaptureToggle, START_GRACE_MS, SLOW_START_MS, LINES and lateLine
 * NOTES    The main process can start notes by itself during the wait. The sound is then kept, whatever became of the press.
 */
import { PlatformFace, type Face } from "../words/platform-face.ts";

/** Longer than a capture takes to open, and shorter than a permission dialog stays up. */
export const START_GRACE_MS = 10_000;
/** Applies where no dialog can be up, so that only a busy computer takes longer. */
export const SLOW_START_MS = 60_000;

export const LINES = Object.freeze({
  cancelled: "Notes won’t start. Nothing is being recorded.",
  late: "macOS asked first, so notes didn’t start. Start notes again when you’re ready.",
});

export type ToggleResult = "started" | "failed" | "late" | "cancelled" | "stopped" | "busy";

export interface CaptureToggleDeps {
  /** The system may ask the user before the microphone opens. */
  mayAsk: () => Promise<boolean>;
  /** `isWanted` turns false when the user takes the start back. What did not open is then not worth a notice. */
  startGraph: (isWanted: () => boolean) => Promise<{ active: boolean }>;
  stopGraph: () => Promise<unknown>;
  /** Tells the main process the wanted state. Resolves to whether notes are being taken. */
  captureToggle: (wanted: boolean) => Promise<boolean>;
  /** What the main process last reported. */
  isListening: () => boolean;
  say: (line: string) => void;
  now?: () => number;
  face?: Pick<Face, "say" | "shows">;
}

export interface CaptureToggle {
  /** Starts notes, or stops them, or takes back a start that is still waiting. */
  toggle(): Promise<ToggleResult>;
  /** True while a start waits. */
  pending(): boolean;
  busy(): boolean;
}

export function createCaptureToggle(deps: CaptureToggleDeps): CaptureToggle {
  const { startGraph, stopGraph, captureToggle, isListening, say } = deps;
  const { now = () => Date.now(), face } = deps;
  let starting: { cancelled: boolean } | null = null;
  let stopping = false;

  async function start(): Promise<ToggleResult> {
    const mine = { cancelled: false };
    const askedAt = now();
    starting = mine;
    try {
      const mayAsk = await deps.mayAsk();
      const { active } = await startGraph(() => !mine.cancelled || isListening());
      if (active && isListening()) return "started";
      if (mine.cancelled) return await dropGraph("cancelled");
      if (!active) return "failed";
      if (now() - askedAt > (mayAsk ? START_GRACE_MS : SLOW_START_MS)) {
        say(mayAsk ? lateLine(face) : LINES.cancelled);
        return await dropGraph("late");
      }
      const isTaking = await captureToggle(true).catch(async (error: unknown) => {
        await stopGraph();
        throw error;
      });
      return isTaking ? "started" : await dropGraph("failed");
    } finally {
      if (starting === mine) starting = null;
    }
  }

  async function dropGraph(result: ToggleResult): Promise<ToggleResult> {
    await stopGraph();
    return result;
  }

  async function stop(): Promise<ToggleResult> {
    if (starting) starting.cancelled = true;
    stopping = true;
    try {
      await stopGraph();
      await captureToggle(false);
      return "stopped";
    } finally {
      stopping = false;
    }
  }

  return {
    async toggle() {
      if (stopping) return "busy";
      if (isListening()) return stop();
      if (!starting) return start();
      if (!starting.cancelled) say(LINES.cancelled);
      starting.cancelled = true;
      return "cancelled";
    },
    pending: () => starting !== null,
    busy: () => starting !== null || stopping,
  };
}

/** Windows never asks first, so there the line only says that nothing is being recorded. */
export function lateLine(face: Pick<Face, "say" | "shows"> = PlatformFace): string {
  if (!face.shows("notice.notes-mac-asked")) return LINES.cancelled;
  return face.say("notice.notes-mac-asked") || LINES.late;
}
