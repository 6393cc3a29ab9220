/**
 * NAME     finish-utterance: from the sound of an utterance to its clean text, or to what it commands
 * PURPOSE  what was said stands in the field once, in place of its provisional words
 * SCOPE    hearUtterance, cleanUtterance and writeUtterance, in that order
 * NOTES    It is typed once it is clean. When the provisional words are no longer where they were typed (sent, clicked
 *          away, another app), they stay as they are, and only what they lack is typed. What
 *          somebody selects after they have spoken is not what they spoke about.
 */
import type { FieldContext } from "#main/screen/ax/text-inject.ts";
import { sleep } from "#main/shared/async.ts";
import { attempt } from "#main/shared/errors.ts";
import { type DictationCommand, parseCommand } from "../dictation-commands.ts";
import {
  type Desk,
  noteLanded,
  openingOf,
  remember,
  type Run,
  type Typed,
  type Utterance,
} from "./contract.ts";
import { selectedIn } from "./field.ts";
import { withFloats } from "./float-pool.ts";
import { restAfter } from "./words.ts";

/** Windows takes no typing while the user holds a key, and with it the chord that keeps a dictation going. */
const KEYS_HELD = "keys-held";
const KEYS_LOOK_MS = 150;
/** After the run's end; before it, as often as it takes. */
const KEYS_LOOKS = 40;

interface Heard {
  pcm: Uint8Array;
  /** Null when the recogniser failed. */
  text: string | null;
  /** What was selected when the last word had been said. */
  selected: string;
}

export async function hearUtterance(
  { options, field }: Desk,
  utterance: Utterance,
): Promise<Heard> {
  await utterance.writing; // its head may just be becoming final
  const pcm = Buffer.concat(utterance.chunks);
  if (pcm.length === 0) return { pcm, text: "", selected: "" };
  const isFresh = !utterance.shown && !utterance.committedAny;
  const [then, text] = await Promise.all([
    isFresh ? field.read() : null,
    withFloats(pcm, options.transcribe).then(
      (words) => (words ?? "").trim(),
      () => null,
    ),
  ]);
  return { pcm, text, selected: selectedIn(then) };
}

export type Outcome =
  | { is: "nothing" }
  /** Better words never came, and the provisional ones are the user's. */
  | { is: "provisional" }
  | { is: "command"; command: DictationCommand }
  | { is: "change"; field: FieldContext | null; selected: string; raw: string; cleaned: string }
  | {
      is: "text";
      pcm: Uint8Array;
      raw: string;
      cleaned: string;
      /** It leans on what stands there already: ", and then". */
      isFlush: boolean;
      /** The selection that it may take the place of. */
      selected: string;
      commands: readonly DictationCommand[];
    };

export async function cleanUtterance(
  { options, field }: Desk,
  { run, shown, committedAny }: Utterance,
  { pcm, text: raw, selected: selectedThen }: Heard,
): Promise<Outcome> {
  if (raw === null) return { is: "provisional" };
  if (!raw) return { is: "nothing" };
  const command = options.execCommand && !committedAny ? parseCommand(raw) : null;
  if (command && options.takesCommand?.(command) !== false) return { is: "command", command };

  const now = await field.read();
  const selected = selectedIn(now) === selectedThen ? selectedThen : "";
  if (selected.trim() && options.rewriteSelection) {
    const changed = await options.rewriteSelection(selected, raw).catch(() => null);
    if (!changed) return { is: "nothing" };
    return { is: "change", field: now, selected, raw, cleaned: changed };
  }

  const { text, hadInline } = options.formatInline?.(raw) ?? { text: raw, hadInline: false };
  const { cleaned, commands } = await clean();
  if (cleaned.trim()) remember(run, cleaned.trim());
  const isFlush = hadInline && /^[.,?!:;…\n]/.test(cleaned);
  return { is: "text", pcm, raw, cleaned, isFlush, selected, commands };

  async function clean(): Promise<{ cleaned: string; commands: readonly DictationCommand[] }> {
    const asSaid = { cleaned: text, commands: [] };
    if (!text.trim()) return asSaid; // spoken line breaks alone
    try {
      const style = options.getStyle?.() ?? null;
      const heard = [text, [...run.context], style, withoutOurs(now, shown)] as const;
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

/** The field as it was before the provisional words: they would read as written already. */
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
  desk: Desk,
  utterance: Utterance,
  outcome: Outcome,
): Promise<void> {
  const { options, events } = desk;
  const { run, shown, prefix } = utterance;
  // of one whose head is final, the rest goes on in the same paragraph
  if (utterance.afterPause && !utterance.committedAny) run.pendingParagraph = true;
  switch (outcome.is) {
    case "nothing":
      await takeBack(desk, utterance);
      return;
    case "provisional": {
      const text = shown.slice(prefix.length);
      if (!text) return;
      remember(run, text);
      noteLanded(run);
      events.emit("injected", { raw: text, cleaned: text });
      return;
    }
    case "command":
      // in another field than it was meant for, it would act on a text that nobody meant
      if (await takeBack(desk, utterance)) await carryOut(desk, run, [outcome.command]);
      return;
    case "change": {
      const { raw, cleaned } = outcome;
      const written = await changeSelection(desk, run, outcome);
      if (!written.ok) {
        events.emit("unwritten", { raw, cleaned, reason: written.reason ?? "failed" });
        return;
      }
      noteLanded(run);
      // an instruction is no mishearing of the text it led to
      events.emit("injected", { raw: cleaned, cleaned });
      return;
    }
    case "text": {
      const { pcm, raw, cleaned, commands } = outcome;
      if (!cleaned) {
        if (await takeBack(desk, utterance)) await carryOut(desk, run, commands);
        return;
      }
      run.isFlush ||= outcome.isFlush;
      const written = await writeText(desk, utterance, outcome);
      if (!written.ok) {
        events.emit("unwritten", { raw, cleaned, reason: written.reason ?? "failed" });
        return;
      }
      noteLanded(run);
      run.isFlush = cleaned.endsWith("\n");
      attempt(() => options.onTrainingSample?.(pcm, cleaned));
      events.emit("injected", { raw, cleaned });
      if (!written.isElsewhere) await carryOut(desk, run, commands);
    }
  }
}

interface Written extends Typed {
  /** The provisional words are not where they were. */
  isElsewhere?: boolean;
}

function writeText(
  desk: Desk,
  utterance: Utterance,
  { cleaned: text, selected: meant }: Extract<Outcome, { is: "text" }>,
): Promise<Written> {
  const { options, field } = desk;
  const { run, shown, words } = utterance;
  return onceKeysAreUp(desk, run, async () => {
    const { isOurs, before, lead, selected } = await field.look(utterance);
    const rest = isOurs ? text : restAfter(words, text);
    if (!rest) return { ok: true, isElsewhere: true };
    if (selected && selected !== meant) return { ok: false, reason: "selected" };
    if (!isOurs) {
      const gap = /\S$/.test(before ?? "") ? " " : "";
      return { ...(await options.inject(gap + rest)), isElsewhere: true };
    }
    const whole = openingOf(run, lead) + text;
    return shown && options.replaceText
      ? options.replaceText(whole, shown.length)
      : options.inject(whole);
  });
}

/** Erases the provisional words. False when they are no longer before the cursor. */
async function takeBack(desk: Desk, utterance: Utterance): Promise<boolean> {
  const { options, field } = desk;
  const { run, shown } = utterance;
  if (!shown) return true;
  const { ok } = await onceKeysAreUp(desk, run, async () => {
    const { isOurs } = await field.look(utterance);
    return (isOurs && (await options.replaceText?.("", shown.length))) || { ok: false };
  });
  return ok;
}

function changeSelection(
  desk: Desk,
  run: Run,
  { field: was, selected, cleaned }: Extract<Outcome, { is: "change" }>,
): Promise<Written> {
  return onceKeysAreUp(desk, run, async () => {
    const now = await desk.field.read();
    const isSame = was?.ok && now?.ok && now.cursor === was.cursor && selectedIn(now) === selected;
    return isSame ? desk.options.inject(cleaned) : { ok: false, reason: "selection-gone" };
  });
}

async function carryOut(
  desk: Desk,
  run: Run,
  commands: readonly DictationCommand[],
): Promise<void> {
  for (const command of commands) {
    const done = await onceKeysAreUp(
      desk,
      run,
      async () => (await desk.options.execCommand?.(command)) ?? { ok: false },
    );
    if (done.leavesNothing) run.hasText = false;
    if (!done.ok || !beginsLine(command)) continue;
    run.pendingParagraph = false;
    run.isFlush = true;
  }
}

/** After these the next word stands without a blank before it. */
function beginsLine(command: DictationCommand): boolean {
  if (command.action === "insert-char") return /[\s(]$/.test(command.char);
  return ["newline", "new-paragraph", "go-start"].includes(command.action);
}

function onceKeysAreUp(
  { field, clock }: Desk,
  run: Run,
  write: () => Promise<Written>,
): Promise<Written> {
  return field.inTurn(async () => {
    for (let looks = 0; ; looks += run.isOver ? 1 : 0) {
      const written = await write();
      if (written.ok || written.reason !== KEYS_HELD || looks >= KEYS_LOOKS) return written;
      await sleep(clock, KEYS_LOOK_MS);
    }
  });
}
