/**
 * NAME     interim: shows provisional text during speech
 * PURPOSE  Gives the user immediate feedback.
 * SCOPE    decodeInterim, called on each tick of an open utterance. Long utterances continue in settled-commit.
 * NOTES    The fast recogniser's output is typed as is: no punctuation folding, cleanup or commands.
 */
import { durationMs } from "#main/audio/pcm.ts";
import { fitWords } from "../fit-words.ts";
import type { EngineContext, Utterance } from "./contract.ts";
import { anchorOf } from "./field.ts";
import { withFloats } from "./float-pool.ts";
import { joinTranscripts } from "./words.ts";
import { commitSettled, SLIDING_WINDOW_BYTES } from "./settled-commit.ts";

export const MIN_INTERIM_AUDIO_MS = 400;

/** Returns the recogniser's time in ms, or null if it was not called or failed. */
export async function decodeInterim(
  context: EngineContext,
  utterance: Utterance,
): Promise<number | null> {
  const { transcribeInterim, replaceText } = context.options;
  if (
    !transcribeInterim ||
    !replaceText ||
    utterance.interimDecoding ||
    !context.mayShow(utterance)
  )
    return null;
  const sound = Buffer.concat(utterance.chunks);
  if (durationMs(sound) < MIN_INTERIM_AUDIO_MS) return null;

  utterance.interimDecoding = true;
  let took: number | null = null;
  try {
    const started = context.clock.monotonic();
    const latest = sound.subarray(-SLIDING_WINDOW_BYTES);
    const heard = await withFloats(latest, transcribeInterim);
    took = context.clock.monotonic() - started;
    const latestWords = (heard ?? "").split(/\s+/).filter(Boolean);
    if (latestWords.length === 0 || !context.mayShow(utterance)) return took;
    const isWhole = latest.length === sound.length;
    const words = isWhole ? latestWords : joinTranscripts(utterance.words, latestWords);
    const text = words.join(" ");
    const { length } = utterance.words;
    const shared = utterance.words.findIndex((word, i) => word !== words[i]);
    const isSameStart = shared < 0;
    if (isSameStart && words.length === length) return took;
    const added = isSameStart && length > 0 ? words.slice(length) : [];
    const isOwnPlace = await context.field.show(utterance, () =>
      show(context, utterance, { text, words, added }),
    );
    if (!context.mayShow(utterance)) return took;
    context.events.emit("interim", text);
    if (isOwnPlace) await commitSettled(context, utterance);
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
  /** The new words, if the earlier ones are unchanged. */
  added: readonly string[];
}

/** Returns false if the cursor is no longer at the utterance's position. */
async function show(
  { options, field, mayShow }: EngineContext,
  utterance: Utterance,
  { text, words, added }: Hearing,
): Promise<boolean> {
  if (!mayShow(utterance)) return false;
  const { isOurs, lead, selected } = await field.look(utterance);
  // With a selection, the utterance is a rewrite instruction.
  if (!isOurs || (selected && options.rewriteSelection) || !mayShow(utterance)) return false;
  // Text in an unreadable field could not be corrected safely.
  if (options.readContext && lead === null) return true;

  const { shown } = utterance;
  const fitted = fitWords(text, { before: lead ?? "", after: "" }).text;
  const prefix = shown ? utterance.prefix : fitted.slice(0, -text.length);
  const more = ` ${added.join(" ")}`;
  const isMore = shown !== "" && added.length > 0;
  const next = isMore ? shown + more : prefix + text;
  const written =
    shown && !isMore
      ? await options.replaceText?.(next, shown.length)
      : await options.inject(isMore ? more : next);
  // Record the write even if the utterance has closed meanwhile: the text is in the field.
  if (written?.ok)
    Object.assign(utterance, { shown: next, prefix, words, anchor: anchorOf(lead ?? "") });
  return true;
}
