/**
 * NAME     interim: shows words while they are being said
 * PURPOSE  somebody who dictates sees at once that they are heard
 * SCOPE    decodeInterim, at every tick of an open utterance; the settled head of a long one goes on to settled-commit
 * NOTES    the words stand as the fast recogniser heard them: no punctuation, no clean-up, no commands
 */
import { durationMs } from "#main/audio/pcm.ts";
import { type Desk, openingOf, type Utterance } from "./contract.ts";
import { anchorOf } from "./field.ts";
import { withFloats } from "./float-pool.ts";
import { joinHearings } from "./words.ts";
import { commitSettled, SLIDING_WINDOW_BYTES } from "./settled-commit.ts";

export const MIN_INTERIM_AUDIO_MS = 400;

/** Answers how long the recogniser took, in ms; null when it was not asked, or failed. */
export async function decodeInterim(desk: Desk, utterance: Utterance): Promise<number | null> {
  const { transcribeInterim, replaceText } = desk.options;
  if (!transcribeInterim || !replaceText || utterance.interimDecoding || !desk.mayShow(utterance))
    return null;
  const sound = Buffer.concat(utterance.chunks);
  if (durationMs(sound) < MIN_INTERIM_AUDIO_MS) return null;

  utterance.interimDecoding = true;
  let took: number | null = null;
  try {
    const started = desk.clock.monotonic();
    const latest = sound.subarray(-SLIDING_WINDOW_BYTES);
    const heard = await withFloats(latest, transcribeInterim);
    took = desk.clock.monotonic() - started;
    const latestWords = (heard ?? "").split(/\s+/).filter(Boolean);
    if (latestWords.length === 0 || !desk.mayShow(utterance)) return took;
    const isWhole = latest.length === sound.length;
    const words = isWhole ? latestWords : joinHearings(utterance.words, latestWords);
    const text = words.join(" ");
    const { length } = utterance.words;
    const shared = utterance.words.findIndex((word, i) => word !== words[i]);
    const isSameStart = shared < 0;
    if (isSameStart && words.length === length) return took;
    const added = isSameStart && length > 0 ? words.slice(length) : [];
    const isOwnPlace = await desk.field.show(utterance, () =>
      show(desk, utterance, { text, words, added }),
    );
    if (!desk.mayShow(utterance)) return took;
    desk.events.emit("interim", text);
    if (isOwnPlace) await commitSettled(desk, utterance);
  } catch {
    // the next tick tries again
  } finally {
    utterance.interimDecoding = false;
  }
  return took;
}

interface Hearing {
  text: string;
  words: readonly string[];
  /** All that is new, when the words before it stayed. */
  added: readonly string[];
}

/** False when the cursor is not in the utterance's own place. */
async function show(
  { options, field, mayShow }: Desk,
  utterance: Utterance,
  { text, words, added }: Hearing,
): Promise<boolean> {
  if (!mayShow(utterance)) return false;
  const { isOurs, lead, selected } = await field.look(utterance);
  // with a selection, the words will tell how to change it
  if (!isOurs || (selected && options.rewriteSelection) || !mayShow(utterance)) return false;
  // what can't be read back could never be put right without guessing
  if (options.readContext && lead === null) return true;

  const { shown } = utterance;
  const prefix = shown ? utterance.prefix : openingOf(utterance.run, lead);
  const more = ` ${added.join(" ")}`;
  const isMore = shown !== "" && added.length > 0;
  const next = isMore ? shown + more : prefix + text;
  const written =
    shown && !isMore
      ? await options.replaceText?.(next, shown.length)
      : await options.inject(isMore ? more : next);
  // whatever has happened meanwhile, this is what stands there
  if (written?.ok)
    Object.assign(utterance, { shown: next, prefix, words, anchor: anchorOf(lead ?? "") });
  return true;
}
