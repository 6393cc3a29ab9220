/**
 * NAME     settled-commit: finalises the start of a long utterance while it is still being spoken
 * PURPOSE  The fast recogniser sees only the last two seconds. Committing older audio keeps its text and hides the
 *          cleanup delay.
 * SCOPE    commitSettled, SLIDING_WINDOW_SECS, MIN_COMMIT_SETTLED_MS.
 */
import { BYTES_PER_SAMPLE, rms, SAMPLE_RATE } from "#main/audio/pcm.ts";
import {
  type EngineContext,
  markWritten,
  separatorBefore,
  remember,
  type Utterance,
} from "./contract.ts";
import { anchorOf } from "./field.ts";
import { withFloats } from "./float-pool.ts";
import { restAfter } from "./words.ts";

export const SLIDING_WINDOW_SECS = 2;
export const MIN_COMMIT_SETTLED_MS = 1500;

const BYTES_PER_MS = (SAMPLE_RATE * BYTES_PER_SAMPLE) / 1000;
export const SLIDING_WINDOW_BYTES = SLIDING_WINDOW_SECS * 1000 * BYTES_PER_MS;
/** How far back to search for a pause between words. */
const CUT_REACH_MS = 600;

export async function commitSettled(context: EngineContext, utterance: Utterance): Promise<void> {
  const { options, field, events, mayShow } = context;
  if (!context.isStreaming() || !mayShow(utterance)) return;
  const count = settledFrames(utterance);
  if (count === 0) return;
  const head = utterance.chunks.slice(0, count);
  void options.readApp?.(); // the style depends on it
  const heard = await withFloats(Buffer.concat(head), options.transcribe);
  const raw = (heard ?? "").trim();
  if (!raw || !mayShow(utterance)) return;
  const { run } = utterance;
  const style = options.getStyle?.() ?? null;
  const better = await options.cleanup(raw, [...run.context], style, null).catch(() => raw);
  const cleaned = better.trim() || raw;

  await field.show(utterance, async () => {
    if (!mayShow(utterance)) return;
    const { isOurs, lead, selected } = await field.look(utterance);
    if (!isOurs || selected || !mayShow(utterance)) return;
    const { shown, prefix } = utterance;
    const tail = restAfter(raw.split(/\s+/), shown.slice(prefix.length));
    const gap = tail ? " " : "";
    const settled = separatorBefore(run, lead, cleaned) + cleaned;
    const written = await options.replaceText?.(settled + gap + tail, shown.length);
    if (!written?.ok) return; // The audio is kept for the next commit or the final transcription.
    utterance.chunks.splice(0, count);
    for (const frame of head) utterance.chunkBytes -= frame.byteLength;
    Object.assign(utterance, {
      shown: gap + tail,
      prefix: gap,
      words: tail.split(" ").filter(Boolean),
      anchor: anchorOf((lead ?? "") + settled),
      committedAny: true,
    });
    remember(run, cleaned);
    markWritten(run);
    events.emit("commit", { raw, cleaned });
  });
}

/**
 * Counts the frames up to the quietest one near the end of the settled audio, to avoid splitting a word. 0 if too
 * few.
 */
function settledFrames({ chunks, chunkBytes }: Utterance): number {
  const settled = chunkBytes - SLIDING_WINDOW_BYTES;
  const least = MIN_COMMIT_SETTLED_MS * BYTES_PER_MS;
  let total = 0;
  let best = { count: 0, level: Infinity };
  for (const [i, frame] of chunks.entries()) {
    total += frame.byteLength;
    if (total > settled) break;
    if (total < least || total < settled - CUT_REACH_MS * BYTES_PER_MS) continue;
    const level = rms(frame);
    if (level <= best.level) best = { count: i + 1, level };
  }
  return best.count;
}
