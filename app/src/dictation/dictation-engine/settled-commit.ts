/**
 * NAME     settled-commit: finalises the start of a long utterance while it is still being spoken
 * PURPOSE  The fast recogniser sees only the last two seconds. Committing older audio keeps its text and hides the
 *          cleanup delay.
 * SCOPE    commitSettled, SLIDING_WINDOW_SECS, MIN_COMMIT_SETTLED_MS.
 */
import { BYTES_PER_SAMPLE, durationMs, rms, SAMPLE_RATE } from "#main/audio/pcm.ts";
import { fitWords } from "../fit-words.ts";
import { type EngineContext, remember, toTranscript, type Utterance } from "./contract.ts";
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
  const { text: raw, language } = toTranscript(
    await withFloats(Buffer.concat(head), options.transcribe),
  );
  if (!raw || !mayShow(utterance)) return;
  const { run } = utterance;
  const style = options.getStyle?.() ?? null;
  const better = await options
    .cleanup(raw, [...run.context], style, null, language)
    .catch(() => raw);
  const cleaned = better.trim() || raw;

  await field.show(utterance, async () => {
    if (!mayShow(utterance)) return;
    const { isOurs, lead, selected } = await field.look(utterance);
    if (!isOurs || selected || !mayShow(utterance)) return;
    const { shown, prefix } = utterance;
    const tail = restAfter(raw.split(/\s+/), shown.slice(prefix.length));
    const settled = fitWords(cleaned, { before: lead ?? "", after: "" }).text;
    const rest = tail && fitWords(tail, { before: settled, after: "" }).text;
    const written = await field.replaceLast(settled + rest, shown.length);
    if (!written?.ok) return; // The audio is kept for the next commit or the final transcription.
    utterance.chunks.splice(0, count);
    for (const frame of head) utterance.chunkBytes -= frame.byteLength;
    Object.assign(utterance, {
      shown: rest,
      prefix: rest.slice(0, rest.length - tail.length),
      words: tail.split(" ").filter(Boolean),
      anchor: anchorOf((lead ?? "") + settled),
      committedAny: true,
    });
    field.dictated.add(settled);
    remember(run, cleaned);
    run.pendingParagraph = false;
    events.emit("commit", { raw, cleaned });
  });
}

/** Counts the frames of the settled audio, up to a pause near its end. 0 if too few. */
function settledFrames({ chunks, chunkBytes }: Utterance): number {
  const settled = chunkBytes - SLIDING_WINDOW_BYTES;
  let total = 0;
  const count = chunks.findIndex((frame) => (total += frame.byteLength) > settled);
  const cut = quietestCut(chunks.slice(0, Math.max(0, count)), CUT_REACH_MS);
  return durationMs(Buffer.concat(chunks.slice(0, cut))) >= MIN_COMMIT_SETTLED_MS ? cut : 0;
}

/** Counts the frames up to the quietest one of the last `reachMs`, to avoid splitting a word. */
export function quietestCut(frames: readonly Uint8Array[], reachMs: number): number {
  let best = { count: frames.length, level: Infinity };
  let passed = 0;
  for (let at = frames.length - 1; at >= 0 && passed < reachMs; at--) {
    const frame = frames[at] ?? new Uint8Array();
    const level = rms(frame);
    if (level < best.level) best = { count: at + 1, level };
    passed += durationMs(frame);
  }
  return best.count;
}
