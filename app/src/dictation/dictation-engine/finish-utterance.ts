/**
 * NAME     finish-utterance: from the sound of an utterance to its clean text, or to what it commands
 * PURPOSE  what was said stands in the field once, in place of its provisional words
 * SCOPE    hearUtterance, cleanUtterance and writeUtterance, in that order
 * NOTES    It is typed once it is clean. When the provisional words are no longer where they were typed (sent, clicked
 *          away, another app), they stay as they are, and only what they lack is typed.
 */
import type { FieldContext } from "#main/screen/ax/text-inject.ts";
import { attempt } from "#main/shared/attempt.ts";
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
}

export async function hearUtterance(
  { options }: Pick<Desk, "options">,
  utterance: Utterance,
): Promise<Heard> {
  await utterance.writing; // its head may just be becoming final
  const pcm = Buffer.concat(utterance.frames);
  if (pcm.length === 0) return { pcm, text: "" };
  try {
    return { pcm, text: ((await withFloats(pcm, options.transcribe)) ?? "").trim() };
  } catch {
    return { pcm, text: null };
  }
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
      commands: readonly DictationCommand[];
    };

export async function cleanUtterance(
  { options, field }: Desk,
  { run, shown, isCommitted }: Utterance,
  { pcm, text: raw }: Heard,
): Promise<Outcome> {
  if (raw === null) return { is: "provisional" };
  if (!raw) return { is: "nothing" };
  const command = options.execCommand && !isCommitted ? parseCommand(raw) : null;
  if (command && options.takesCommand?.(command) !== false) return { is: "command", command };

  const now = await field.read();
  const selected = shown ? "" : selectedIn(now);
  if (selected.trim() && options.rewriteSelection) {
    const changed = await options.rewriteSelection(selected, raw).catch(() => null);
    if (!changed) return { is: "nothing" };
    return { is: "change", field: now, selected, raw, cleaned: changed };
  }

  const { text, hadInline } = options.formatInline?.(raw) ?? { text: raw, hadInline: false };
  const { cleaned, commands } = await clean();
  if (cleaned.trim()) remember(run, cleaned.trim());
  const isFlush = hadInline && /^[.,?!:;…\n]/.test(cleaned);
  return { is: "text", pcm, raw, cleaned, isFlush, commands };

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
  if (utterance.afterPause && !utterance.isCommitted) run.paragraph = true;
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
      const written = await writeText(desk, utterance, cleaned);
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

function writeText(desk: Desk, utterance: Utterance, text: string): Promise<Written> {
  const { options, field } = desk;
  const { run, shown, words } = utterance;
  return onceKeysAreUp(desk, run, async () => {
    if (!shown || !options.replaceText) return options.inject(openingOf(run) + text);
    const { isOurs, before } = await field.look(utterance);
    if (isOurs) return options.replaceText(openingOf(run) + text, shown.length);
    const rest = restAfter(words, text);
    const gap = /\S$/.test(before ?? "") ? " " : "";
    const written = rest ? await options.inject(gap + rest) : { ok: true };
    return { ...written, isElsewhere: true };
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
    run.paragraph = false;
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
      await new Promise<void>((done) => clock.after(KEYS_LOOK_MS, done));
    }
  });
}
