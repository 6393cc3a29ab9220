/**
 * NAME     finish-utterance: turns an utterance's audio into typed text or a command
 * PURPOSE  The final text replaces the provisional text and appears exactly once.
 * SCOPE    transcribeUtterance, cleanUtterance and writeUtterance, called in that order.
 * NOTES    Text is typed after cleanup. If the provisional text is no longer at the cursor (message sent, cursor
 *          moved, another app), it is left alone and only the remainder is typed. A selection made after the
 *          utterance ended is not rewritten.
 */
import type { FieldContext } from "#main/screen/ax/text-inject.ts";
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { withEdgeSpaces } from "#page/lib/common/wording.ts";
import { type DictationCommand, parseCommand } from "../dictation-commands.ts";
import {
  type EngineContext,
  markWritten,
  PARAGRAPH,
  separatorBefore,
  remember,
  type Run,
  type Typed,
  type Utterance,
} from "./contract.ts";
import { selectedIn } from "./field.ts";
import { withFloats } from "./float-pool.ts";
import { restAfter } from "./words.ts";

/** Windows refuses typed input while any key is held, including the dictation chord. */
export const KEYS_HELD = "keys-held";
/** The reason for words that were taken as an instruction and changed nothing. */
export const NO_CHANGE = "no-change";
const KEYS_RETRY_MS = 150;
/** Retry limit for other keys once the run has ended. During the run there is no limit. */
const KEYS_MAX_RETRIES = 40;

interface Transcribed {
  pcm: Uint8Array;
  /** Null when the recogniser failed. */
  text: string | null;
  /** The selection when the utterance ended. */
  selected: string;
}

export async function transcribeUtterance(
  { options, field }: EngineContext,
  utterance: Utterance,
): Promise<Transcribed> {
  await utterance.writing; // A commit may be removing the first chunks.
  const pcm = Buffer.concat(utterance.chunks);
  if (pcm.length === 0) return { pcm, text: "", selected: "" };
  utterance.spokenIn = options.readApp?.();
  const isFresh = !utterance.shown && !utterance.committedAny;
  const [then, text] = await Promise.all([
    isFresh ? field.read() : null,
    withFloats(pcm, options.transcribe).then(
      (words) => (words ?? "").trim(),
      () => {
        utterance.chunks.length = 0; // the recogniser's caller keeps the speech, or has told the user
        return null;
      },
    ),
  ]);
  return { pcm, text, selected: selectedIn(then) };
}

export type Outcome =
  | { is: "nothing" }
  /** Transcription failed, so the provisional text stays. */
  | { is: "provisional" }
  | { is: "command"; command: DictationCommand }
  /** The selected text stays as it was. `pcm`: the speech, if it may have been text to type instead. */
  | { is: "no-change"; pcm?: Uint8Array; raw: string }
  | { is: "change"; field: FieldContext | null; selected: string; raw: string; cleaned: string }
  | {
      is: "text";
      pcm: Uint8Array;
      raw: string;
      cleaned: string;
      /** It attaches to the existing text without a space: ", and then". */
      isFlush: boolean;
      /** The selection that the text may replace. */
      selected: string;
      commands: readonly DictationCommand[];
    };

export async function cleanUtterance(
  { options, field }: EngineContext,
  { run, shown, committedAny }: Utterance,
  { pcm, text: raw, selected: selectedThen }: Transcribed,
): Promise<Outcome> {
  if (options.signal?.aborted) return { is: "nothing" };
  if (raw === null) return { is: "provisional" };
  if (!raw) return { is: "nothing" };
  const command = options.execCommand && !committedAny ? parseCommand(raw) : null;
  // Over a selection, "make it shorter" is about the selected text, not the last utterance.
  const editsSelection =
    command?.action === "rewrite" && selectedThen.trim() !== "" && !!options.rewriteSelection;
  if (command && !editsSelection && options.takesCommand?.(command) !== false) {
    return { is: "command", command };
  }

  const now = await field.read();
  const selected = selectedIn(now) === selectedThen ? selectedThen : "";
  if (selected.trim() && options.rewriteSelection) {
    const changed = await options.rewriteSelection(selected, raw).catch(() => null);
    if (!changed) return { is: "nothing" };
    if (changed.trim() === selected.trim())
      return { is: "no-change", raw, ...(!editsSelection && { pcm }) };
    const cleaned = withEdgeSpaces(changed, selected);
    return { is: "change", field: now, selected, raw, cleaned };
  }
  if (editsSelection) return { is: "nothing" }; // the selection is gone, and a command is never typed

  const { text, hadInline } = options.formatInline?.(raw) ?? { text: raw, hadInline: false };
  // Model output is trimmed, so spoken line breaks at either end bypass the model.
  const words = text.trim();
  const [leading = "", trailing = ""] = words ? text.split(words) : [text];
  const result = await clean();
  if (result.cleaned) remember(run, result.cleaned);
  // Commands act on the words, so a trailing break is typed after them.
  const breaksLast = trailing !== "" && result.commands.length > 0;
  const cleaned = leading + result.cleaned + (breaksLast ? "" : trailing);
  const commands: DictationCommand[] = [...result.commands];
  if (breaksLast) commands.push({ action: "insert-char", char: trailing });
  const isFlush = hadInline && /^[.,?!:;…\n]/.test(cleaned);
  return { is: "text", pcm, raw, cleaned, isFlush, selected, commands };

  async function clean(): Promise<{ cleaned: string; commands: readonly DictationCommand[] }> {
    const asSaid = { cleaned: words, commands: [] };
    if (!words) return asSaid; // spoken line breaks alone
    try {
      const style = options.getStyle?.() ?? null;
      const heard = [words, [...run.context], style, withoutOurs(now, shown)] as const;
      if (options.resolveIntent) {
        const intent = await options.resolveIntent(...heard);
        return { cleaned: intent.text.trim(), commands: intent.commands };
      }
      const better = (await options.cleanup(...heard)).trim();
      return better ? { cleaned: better, commands: [] } : asSaid;
    } catch {
      return asSaid;
    }
  }
}

/** Removes the provisional text, which the model would otherwise take as already written. */
function withoutOurs(field: FieldContext | null, shown: string): FieldContext | null {
  if (!field?.ok || !shown) return field;
  const cursor = Math.max(0, field.cursor - shown.length);
  return {
    ...field,
    value: field.value.slice(0, cursor) + field.value.slice(field.cursor),
    cursor,
  };
}

export async function writeUtterance(
  context: EngineContext,
  utterance: Utterance,
  outcome: Outcome,
): Promise<void> {
  const { options, events } = context;
  const { run, shown, prefix } = utterance;
  if (options.signal?.aborted) return;
  // The rest of a partly committed utterance stays in the same paragraph.
  if (utterance.afterPause && !utterance.committedAny) run.pendingParagraph = true;
  switch (outcome.is) {
    case "nothing":
      await takeBack(context, utterance);
      return;
    case "provisional": {
      const text = shown.slice(prefix.length);
      if (!text) return;
      remember(run, text);
      markWritten(run);
      events.emit("injected", { raw: text, cleaned: text });
      return;
    }
    case "command":
      // If the cursor has moved, the command would act on the wrong text.
      if (await takeBack(context, utterance)) await carryOut(context, utterance, [outcome.command]);
      return;
    case "no-change": {
      const { is: _, ...said } = outcome;
      events.emit("unwritten", { ...said, cleaned: said.raw, reason: NO_CHANGE });
      return;
    }
    case "change": {
      const { raw, cleaned } = outcome;
      const written = await changeSelection(context, run, outcome);
      if (!written.ok) {
        events.emit("unwritten", { raw, cleaned, reason: written.reason ?? "failed" });
        return;
      }
      markWritten(run);
      run.endsInSpace = cleaned.endsWith(" ");
      // Do not report the instruction as `raw`: the learner would take the rewrite for a correction.
      events.emit("injected", { raw: cleaned, cleaned });
      events.emit("changed");
      return;
    }
    case "text": {
      const { pcm, raw, cleaned, commands } = outcome;
      if (!cleaned) {
        if (await takeBack(context, utterance)) await carryOut(context, utterance, commands);
        return;
      }
      run.isFlush ||= outcome.isFlush;
      const written = await writeText(context, utterance, outcome);
      if (!written.ok) {
        events.emit("unwritten", { raw, cleaned, reason: written.reason ?? "failed", pcm });
        return;
      }
      markWritten(run);
      run.isFlush = cleaned.endsWith("\n");
      attempt(() => options.onTrainingSample?.(pcm, cleaned));
      events.emit("injected", { raw, cleaned, pcm, before: written.before ?? null });
      if (!written.isElsewhere) await carryOut(context, utterance, commands);
    }
  }
}

interface Written extends Typed {
  /** The provisional text is no longer at the cursor. */
  isElsewhere?: boolean;
  /** What stood before the cursor. */
  before?: string | null;
}

function writeText(
  context: EngineContext,
  utterance: Utterance,
  { cleaned: text, selected: meant }: Extract<Outcome, { is: "text" }>,
): Promise<Written> {
  const { options, field } = context;
  const { run, shown, words } = utterance;
  return onceKeysAreUp(context, run, async () => {
    const { isOurs, before, lead, selected } = await field.look(utterance);
    const rest = isOurs ? text : restAfter(words, text);
    if (!rest) return { ok: true, isElsewhere: true };
    if (selected && selected !== meant) return { ok: false, reason: "selected" };
    if (!isOurs) {
      const gap = /\S$/.test(before ?? "") ? " " : "";
      return { ...(await options.inject(gap + rest)), isElsewhere: true };
    }
    const isParagraph = separatorBefore(run, lead, text) === PARAGRAPH;
    if (isParagraph && (await options.takesParagraphs?.()) === false) run.pendingParagraph = false;
    const whole = separatorBefore(run, lead, text) + text;
    return shown && options.replaceText
      ? options.replaceText(whole, shown.length, true)
      : { ...(await options.inject(whole)), before };
  });
}

/** Erases the provisional words. False when they are no longer before the cursor. */
async function takeBack(context: EngineContext, utterance: Utterance): Promise<boolean> {
  const { options, field } = context;
  const { run, shown } = utterance;
  if (!shown) return true;
  const { ok } = await onceKeysAreUp(context, run, async () => {
    const { isOurs } = await field.look(utterance);
    return (isOurs && (await options.replaceText?.("", shown.length, true))) || { ok: false };
  });
  return ok;
}

function changeSelection(
  context: EngineContext,
  run: Run,
  { field: was, selected, cleaned }: Extract<Outcome, { is: "change" }>,
): Promise<Written> {
  return onceKeysAreUp(context, run, async () => {
    const now = await context.field.read();
    const isSame = was?.ok && now?.ok && now.cursor === was.cursor && selectedIn(now) === selected;
    return isSame
      ? context.options.inject(cleaned, selected)
      : { ok: false, reason: "selection-gone" };
  });
}

async function carryOut(
  context: EngineContext,
  { run, spokenIn }: Utterance,
  commands: readonly DictationCommand[],
): Promise<void> {
  for (const command of commands) {
    const done = await onceKeysAreUp(
      context,
      run,
      async () => (await context.options.execCommand?.(command, spokenIn)) ?? { ok: false },
    );
    if (done.leavesNothing) run.hasText = false;
    if (!done.ok || !beginsLine(command)) continue;
    run.pendingParagraph = false;
    run.isFlush = true;
  }
}

/** True if the next word after this command needs no leading space. */
function beginsLine(command: DictationCommand): boolean {
  if (command.action === "insert-char") return /[\s(]$/.test(command.char);
  return ["newline", "new-paragraph", "go-start"].includes(command.action);
}

function onceKeysAreUp(
  { options: { signal, isChordHeld }, field, clock }: EngineContext,
  run: Run,
  write: () => Promise<Written>,
): Promise<Written> {
  const writeUnlessAborted = async () =>
    signal?.aborted ? { ok: false, reason: "aborted" } : write();
  const isLimited = () => run.isOver && isChordHeld?.() !== true;
  return field.inTurn(() => retryWhileKeysHeld(clock, writeUnlessAborted, isLimited));
}

/** Gives up after KEYS_MAX_RETRIES, which count while `isLimited` holds. */
export async function retryWhileKeysHeld<Result extends Typed>(
  clock: Clock,
  write: () => Promise<Result>,
  isLimited: () => boolean,
): Promise<Result> {
  for (let retries = 0; ; retries += isLimited() ? 1 : 0) {
    const written = await write();
    if (written.ok || written.reason !== KEYS_HELD || retries >= KEYS_MAX_RETRIES) return written;
    await sleep(clock, KEYS_RETRY_MS);
  }
}
