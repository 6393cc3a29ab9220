/**
 * NAME     settled-commit: makes the head of a long utterance final while its end is still being said
 * PURPOSE  the fast path hears the last two seconds only; what is older must not be lost, and its clean-up costs no wait
 * SCOPE    commitSettled, SLIDING_WINDOW_SECS, MIN_COMMIT_SETTLED_MS
 */
import { BYTES_PER_SAMPLE, rms, SAMPLE_RATE } from "#main/audio/pcm.ts";
import { type Desk, noteLanded, openingOf, remember, type Utterance } from "./contract.ts";
import { anchorOf } from "./field.ts";
import { withFloats } from "./float-pool.ts";
import { restAfter } from "./words.ts";

export const SLIDING_WINDOW_SECS = 2;
export const MIN_COMMIT_SETTLED_MS = 1500;

const BYTES_PER_MS = (SAMPLE_RATE * BYTES_PER_SAMPLE) / 1000;
export const SLIDING_WINDOW_BYTES = SLIDING_WINDOW_SECS * 1000 * BYTES_PER_MS;
/** How far back a pause between two words is looked for. */
const CUT_REACH_MS = 600;

export async function commitSettled(desk: Desk, utterance: Utterance): Promise<void> {
  const { options, field, events, mayShow } = desk;
  if (!desk.isStreaming() || !mayShow(utterance)) return;
  const count = settledFrames(utterance);
  if (count === 0) return;
  const head = utterance.chunks.slice(0, count);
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
    const settled = openingOf(run, lead) + cleaned;
    const written = await options.replaceText?.(settled + gap + tail, shown.length);
    if (!written?.ok) return; // its sound is still there, for the next try or for the end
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
    noteLanded(run);
    events.emit("commit", { raw, cleaned });
  });
}

/** Up to the softest frame near the end of what is settled, so that no word is cut in two; 0 when there is too little. */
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
