/**
 * NAME     cut-needs: answers what the video engine asks about an edit's cuts
 * PURPOSE  The engine opens no file. It gets each cut's quietest frame edge, pictures of the cuts, and the
 *          timeline that the user has changed.
 * SCOPE    createCutNeeds. It only reads; how sound, pictures and timelines are read is handed in.
 */
import { checkRefineNeed, REFINE, refineCuts, type RefineFacts } from "#main/audio/cut-refine.ts";
import { BYTES_PER_SAMPLE, SAMPLE_RATE } from "#main/audio/pcm.ts";
import type { PcmSource } from "#main/jobs/listener/pcm-source.ts";
import type { AnswerNeed, NeedContext } from "#main/jobs/runner/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { join } from "node:path";
import { cutText } from "#page/lib/common/cut-text.ts";

/** Sound that is read beyond the reach of a cut, in seconds. */
const MARGIN_S = 0.2;
/** How long a decoded recording is kept: a long list of cuts comes in pages. */
const HOLD_MS = 60_000;
/** Pictures on each side of a cut. */
const BURST = 2;
const MAX_TILES = 24;
/** A tile shows its cut's id and its own number. */
const MAX_CUT_ID = 9;
const READBACK_DIR = "Read back";
const MAX_PROJECT = 200;

/** One picture of a cut, by its frame of the recording. */
export interface CutTile {
  id: string;
  frame: number;
}

export interface CutNeedsDeps {
  clock: Clock;
  decode: (file: string, signal: AbortSignal) => Promise<PcmSource>;
  /** Draws the tiles on one sheet. Null where no pictures can be read. */
  drawSheet:
    | ((
        file: string,
        tiles: readonly CutTile[],
        options: { rate: unknown; signal: AbortSignal },
      ) => Promise<UnknownRecord>)
    | null;
  /** Reads back the timeline that the user exports. */
  readback:
    | ((request: {
        jobId: string;
        project: string;
        dir: string;
        signal: AbortSignal;
      }) => Promise<unknown>)
    | null;
}

export interface CutNeeds {
  refine: AnswerNeed;
  frames: AnswerNeed;
  timeline: AnswerNeed;
  /** Lets go of the decoded recording. */
  close: () => void;
}

export function createCutNeeds(deps: CutNeedsDeps): CutNeeds {
  const { clock } = deps;
  let held: { file: string; source: PcmSource; release: () => void } | null = null;

  function close(): void {
    held?.release();
    held?.source.close();
    held = null;
  }

  /** Calls `measure` in the turn in which the recording is open: the next file closes it. */
  async function withSound<T>(
    file: string,
    signal: AbortSignal,
    measure: (source: PcmSource) => T,
  ): Promise<T> {
    if (held?.file !== file) {
      close();
      const source = await deps.decode(file, signal);
      close(); // another job's recording may have come meanwhile
      held = { file, source, release: () => {} };
    }
    held.release();
    held.release = clock.after(HOLD_MS, close);
    return measure(held.source);
  }

  return {
    async refine(need, { signal }): Promise<RefineFacts> {
      const { id, rate, clock: recorder, points } = checkRefineNeed(need);
      const pace = 1 + recorder.drift_ppm / 1e6;
      const refined = await withSound(String(need["file"]), signal, (source) =>
        points.map((point) => {
          const { channels } = source;
          const frame = BYTES_PER_SAMPLE * channels;
          const start = Math.max(point.lo, point.t - REFINE.search_s);
          const end = Math.min(point.hi, point.t + REFINE.search_s);
          const margin = REFINE.window_s / 2 + MARGIN_S;
          // A whole second, so that the times come out as they would over the whole recording.
          const from = Math.max(0, Math.floor(recorder.offset_s + start * pace - margin));
          const to = recorder.offset_s + end * pace + margin;
          const length = Math.max(0, Math.ceil((to - from) * SAMPLE_RATE));
          const pcm = source.read(from * SAMPLE_RATE * frame, length * frame);
          const near = { ...recorder, offset_s: recorder.offset_s - from };
          const facts = refineCuts({ pcm, channels }, { id, rate, clock: near, points: [point] });
          return facts.points;
        }),
      );
      return { v: 1, id, points: refined.flat() };
    },

    async frames(need, { signal }) {
      if (!deps.drawSheet) throw new Error("no pictures can be read here");
      const { file, rate, cuts } = need;
      const tiles = tilesOf(cuts);
      if (typeof file !== "string" || tiles.length === 0) throw new Error("no cuts were named");
      return deps.drawSheet(file, tiles, { rate, signal });
    },

    async timeline(need, { jobId, outDir, signal }: NeedContext) {
      if (!deps.readback || !outDir) throw new Error("the timeline was not read back");
      const { project } = need;
      const name = typeof project === "string" ? cutText(project, MAX_PROJECT) : "";
      const answer = await deps.readback({
        jobId,
        project: name,
        dir: join(outDir, READBACK_DIR),
        signal,
      });
      const { ok, fact, line, why } = isRecord(answer) ? answer : {};
      if (ok === true && isRecord(fact)) return fact;
      const reason = [line, why].find((text) => typeof text === "string" && text !== "");
      throw new Error(typeof reason === "string" ? reason : "the timeline was not read back");
    },

    close,
  };
}

/** A frame that two close cuts share is shown once, with the first. A cut's pictures stay together. */
function tilesOf(cuts: unknown): CutTile[] {
  const tiles: CutTile[] = [];
  const shown = new Set<number>();
  for (const cut of (Array.isArray(cuts) ? cuts : []).filter(isRecord)) {
    const { id, last, first } = cut;
    if (!Number.isInteger(last) || !Number.isInteger(first)) continue;
    const steps = Array.from({ length: BURST }, (_, step) => step);
    const frames = [
      ...steps.map((step) => Number(last) - (BURST - 1 - step)),
      ...steps.map((step) => Number(first) + step),
    ].filter((frame) => frame >= 0 && !shown.has(frame));
    if (tiles.length + frames.length > MAX_TILES) break;
    for (const [at, frame] of frames.entries()) {
      shown.add(frame);
      tiles.push({ id: `${String(id).slice(0, MAX_CUT_ID)}.${at + 1}`, frame });
    }
  }
  return tiles;
}
