/**
 * NAME     finish-utterance: turns an utterance's audio into typed text or a command
 * PURPOSE  The final text replaces the provisional text and appears exactly once.
 * SCOPE    transcribeUtterance, cleanUtterance and writeUtterance, called in that order.
 * NOTES    Text is typed after cleanup. If the provisional text is no longer at the cursor (message sent, cursor
 *          moved, another app), it is left alone and only the remainder is typed. A selection made after the
 *          utterance ended is not rewritten.
 */
import type { FieldContext } from "#main/screen/ax/focused-field.ts";
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { capitalised, withEdgeSpaces } from "#page/lib/common/wording.ts";
import {
  afterRetraction,
  type DictationCommand,
  openingCommand,
  parseCommand,
  takesBack,
} from "../dictation-commands.ts";
import {
  type EngineContext,
  PARAGRAPH_PAUSE_MS,
  remember,
  type Run,
  toTranscript,
  type Transcribed,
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

export async function transcribeUtterance(
  { options, field }: EngineContext,
  utterance: Utterance,
): Promise<Transcribed> {
  await utterance.writing; // A commit may be removing the first chunks.
  const pcm = Buffer.concat(utterance.chunks);
  if (pcm.length === 0) return { pcm, heard: toTranscript(""), selected: "" };
  utterance.spokenIn = options.readApp?.();
  const isFresh = !utterance.shown && !utterance.committedAny;
  const [then, heard] = await Promise.all([
    isFresh ? field.read() : null,
    withFloats(pcm, options.transcribe).then(toTranscript, () => {
      utterance.chunks.length = 0; // the recogniser's caller keeps the speech, or has told the user
      return null;
    }),
  ]);
  return { pcm, heard, selected: selectedIn(then) };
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
      language: string | null;
      /** The selection that the text may replace. */
      selected: string;
      /** The command with which the utterance began. It acts on what stood there before. */
      first: DictationCommand | null;
      commands: readonly DictationCommand[];
    };

export async function cleanUtterance(
  context: EngineContext,
  utterance: Utterance,
): Promise<Outcome> {
  const { options, field } = context;
  const { run, shown, committedAny } = utterance;
  const { pcm, heard, selected: selectedThen } = await utterance.transcribed;
  if (options.signal?.aborted || utterance.isPartOfEarlier) return { is: "nothing" };
  if (!heard) return { is: "provisional" };
  const { text: raw, language } = heard;
  if (!raw) return { is: "nothing" };
  const now = await field.read();
  const selected = selectedIn(now) === selectedThen ? selectedThen : "";
  // An earlier instruction may have changed that text while the user went on speaking.
  const isChanged = !selected && field.dictated.replaced.trim() === selectedThen.trim();
  const command = options.execCommand && !committedAny ? parseCommand(raw) : null;
  // Over a selection, "make it shorter" is about the selected text, not the last utterance.
  const isAboutSelected = selectedThen.trim() !== "" && !isChanged && !!options.rewriteSelection;
  const editsSelection = command?.action === "rewrite" && isAboutSelected;
  const there = withoutOurs(now, shown);
  if (command && !editsSelection && options.takesCommand?.(command, there) !== false)
    return { is: "command", command };
  if (editsSelection && !selected) return { is: "nothing" }; // it is gone, and a command is never typed
  const isInstruction =
    editsSelection ||
    (selected.trim() !== "" && (await options.changesSelected?.(raw, now)) !== false);
  if (isInstruction && options.rewriteSelection) {
    const whole = await hearInstruction(context, utterance);
    if (options.signal?.aborted) return { is: "nothing" };
    const changed = await options.rewriteSelection(selected, whole.text).catch(() => null);
    if (!changed) return { is: "nothing" };
    if (changed.trim() === selected.trim())
      return { is: "no-change", raw: whole.text, ...(!editsSelection && { pcm: whole.pcm }) };
    const cleaned = withEdgeSpaces(changed, selected);
    return { is: "change", field: now, selected, raw: whole.text, cleaned };
  }

  const text = options.formatInline?.(raw, language) ?? raw;
  // Model output is trimmed, so spoken line breaks at either end bypass the model.
  const words = text.trim();
  const [leading = "", trailing = ""] = words ? text.split(words) : [text];
  const result = await clean();
  if (result.cleaned) remember(run, result.cleaned);
  // Commands act on the words, so a trailing break is typed after them.
  const breaksLast = trailing !== "" && result.commands.length > 0;
  const cleaned = leading + result.cleaned + (breaksLast ? "" : trailing);
  const opening = openingCommand(raw);
  const first = result.commands.find(({ action }) => action === opening?.action) ?? null;
  const commands = result.commands.filter((one) => one !== first);
  if (breaksLast) commands.push({ action: "insert-char", char: trailing });
  return { is: "text", pcm, raw, cleaned, language, selected, first, commands };

  async function clean(): Promise<{ cleaned: string; commands: readonly DictationCommand[] }> {
    const asSaid = { cleaned: words, commands: [] };
    if (!words) return asSaid; // spoken line breaks alone
    try {
      const style = options.getStyle?.() ?? null;
      const around = [[...run.context], style, there, language] as const;
      const intent = await options.resolveIntent?.(words, ...around);
      const isRetraction = intent?.commands.some(isDeletion) === true;
      const rest = isRetraction ? afterRetraction(words) : null;
      if (intent && rest === null)
        return { cleaned: intent.text.trim(), commands: intent.commands };
      // What was taken back has not been typed, so there is nothing to delete.
      const kept = rest === null ? words : capitalised(rest);
      const better = kept && (await options.cleanup(kept, ...around)).trim();
      const others = intent?.commands.filter((command) => !isDeletion(command)) ?? [];
      return { cleaned: better || kept, commands: others };
    } catch {
      return asSaid;
    }
  }
}

/** Adds what the user says after a breath: "Translate this … into French." */
async function hearInstruction(
  { restOfSpeech }: EngineContext,
  utterance: Utterance,
): Promise<{ text: string; pcm: Uint8Array }> {
  const first = await utterance.transcribed;
  const said = [first];
  for (const next of await restOfSpeech(utterance)) {
    const more = await next.transcribed;
    if (!more.heard || more.selected !== first.selected) break;
    if (takesBack(parseCommand(more.heard.text))) break; // "delete that" is about what the instruction has done
    next.isPartOfEarlier = true;
    said.push(more);
  }
  const text = said.map(({ heard }) => heard?.text ?? "").join(" ");
  return { text: text.trim(), pcm: Buffer.concat(said.map(({ pcm }) => pcm)) };
}

const isDeletion = ({ action }: DictationCommand): boolean => action === "delete-last";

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
  const { options, events, field } = context;
  const { run, shown, prefix } = utterance;
  if (options.signal?.aborted) return;
  // The rest of a partly committed utterance stays in the same paragraph.
  if (utterance.pauseMs >= PARAGRAPH_PAUSE_MS && !utterance.committedAny)
    run.pendingParagraph = true;
  switch (outcome.is) {
    case "nothing":
      await takeBack(context, utterance);
      return;
    case "provisional": {
      const text = shown.slice(prefix.length);
      if (!text) return;
      field.dictated.add(shown);
      remember(run, text);
      run.pendingParagraph = false;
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
      run.pendingParagraph = false;
      // Do not report the instruction as `raw`: the learner would take the rewrite for a correction.
      events.emit("injected", { raw: cleaned, cleaned });
      events.emit("changed");
      return;
    }
    case "text": {
      const { pcm, raw, cleaned, first, commands } = outcome;
      if (!cleaned || first) {
        const isOurs = await takeBack(context, utterance);
        if (isOurs && first) await carryOut(context, utterance, [first]);
        if (isOurs && !cleaned) await carryOut(context, utterance, commands);
      }
      if (!cleaned) return;
      const written = await writeText(context, utterance, outcome);
      if (!written.ok) {
        events.emit("unwritten", { raw, cleaned, reason: written.reason ?? "failed", pcm });
        return;
      }
      run.pendingParagraph = false;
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
  { raw, cleaned: text, language, selected: meant }: Extract<Outcome, { is: "text" }>,
): Promise<Written> {
  const { field } = context;
  const { run, shown, words } = utterance;
  return onceKeysAreUp(context, run, async () => {
    const place = await field.look(utterance);
    const { isOurs, before, selected } = place;
    const rest = isOurs ? text : restAfter(words, text);
    if (!rest) return { ok: true, isElsewhere: true };
    if (selected && selected !== meant) return { ok: false, reason: "selected" };
    if (!isOurs) return { ...(await field.add(rest, { place, language })), isElsewhere: true };
    const isParagraph = run.pendingParagraph;
    const isContinued = goesOn(raw, text);
    const written = await field.add(text, { place, shown, isParagraph, isContinued, language });
    return shown ? written : { ...written, before };
  });
}

/**
 * True if the model begins with a small letter what the recogniser began with a capital. The word must have been said: an
 * address from a snippet says nothing, and neither does "npm".
 */
function goesOn(raw: string, text: string): boolean {
  const [first] = /^\p{Ll}+(?!\p{L})/u.exec(text) ?? [];
  if (first === undefined || /^\p{Ll}+(?!\p{L})/u.test(raw)) return false;
  const said = raw.split(/[^\p{L}\p{M}]+/u);
  return said.includes(first) || said.includes(capitalised(first));
}

/** Erases the provisional words. False when they are no longer before the cursor. */
async function takeBack(context: EngineContext, utterance: Utterance): Promise<boolean> {
  const { field } = context;
  const { run, shown } = utterance;
  if (!shown) return true;
  const { ok } = await onceKeysAreUp(context, run, async () => {
    const { isOurs } = await field.look(utterance);
    return isOurs ? field.replaceLast("", shown.length) : { ok: false };
  });
  if (ok) utterance.shown = "";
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
      ? context.field.replaceSelected(cleaned, selected)
      : { ok: false, reason: "selection-gone" };
  });
}

async function carryOut(
  context: EngineContext,
  { run, spokenIn }: Utterance,
  commands: readonly DictationCommand[],
): Promise<void> {
  const { options, field } = context;
  for (const command of commands)
    await onceKeysAreUp(
      context,
      run,
      async () => (await options.execCommand?.(command, field, spokenIn)) ?? { ok: false },
    );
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
