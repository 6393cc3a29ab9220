/**
 * NAME     commands: runs spoken editing commands
 * PURPOSE  "Delete that" removes what is selected, or else what was dictated last, and never what the user typed. A
 *          selection that was rewritten gets its own text back.
 * SCOPE    createCommands, called once for each run.
 * NOTES    Text is erased only if it can be read back from the field. Line breaks are inserted as text, because the
 *          Return key would send a chat message.
 */
import type { Action, DictationCommand, Format } from "#main/dictation/dictation-commands.ts";
import { endsAsTyped, KEYS_HELD, type Typed } from "#main/dictation/dictation-engine/index.ts";
import { lastSentence } from "#main/dictation/last-sentence.ts";
import { platform } from "#main/platform/index.ts";
import { ERASE_MAX } from "#main/platform/contract.ts";
import type { KeyModifiers } from "#main/platform/types.ts";
import type { TextInjector } from "#main/screen/ax/text-inject.ts";
import type { Dictated } from "./dictated.ts";

export interface CommandDeps {
  text: Pick<TextInjector, "readFieldContext" | "typingWhile">;
  /** Erases `count` UTF-16 units before the caret, then types, with the front app's profile. */
  replace: (text: string, count: number) => Promise<Typed>;
  /** Types text the same way as an utterance. */
  type: (text: string) => Promise<Typed>;
  synthesize: (key: string, modifiers: KeyModifiers) => Promise<Typed & { detail?: string }>;
  dictated: Dictated;
  /** Resolves to null if the rewrite failed. */
  rewrite: (text: string, instruction: string) => Promise<string | null>;
  /** There, what is selected is mostly output, and Backspace would erase the end of the command line instead. */
  inTerminal: () => boolean;
  /** Passes a command to the running walkthrough. Returns false if there is none. */
  steer: (action: Action) => boolean;
  /** Text that was to be erased may stand there in part, such as when the user clicked elsewhere. */
  notErased: () => void;
  /** Other text was to take the place of what stands there. Both may now be there in part, or gone. */
  notReplaced: () => void;
  /** A rewrite changed nothing: it failed, the text is too long, or none that was dictated is before the caret. */
  notChanged: () => void;
  /** The system did not take the keys of a command. `detail`: its own message. */
  notPressed: (detail: string) => void;
}

const FORMAT_KEYS: Readonly<Record<Format, string>> = { bold: "b", italic: "i", underline: "u" };
const NOT_DONE: Typed = { ok: false };

/** Held keys are waited for, and a stop is what the user asked for. */
const isLost = ({ ok, reason }: Typed): boolean =>
  !ok && reason !== KEYS_HELD && reason !== "aborted";

export function createCommands(deps: CommandDeps) {
  const { text, type, replace, synthesize, dictated, rewrite, steer } = deps;
  const { notErased, notReplaced, notChanged, notPressed, inTerminal } = deps;
  /** The latest rewrite until it is typed, so that waiting for held keys does not ask the model again. */
  let reworded: { from: string; instruction: string; to: string } | null = null;

  async function pressKey(key: string, modifiers: KeyModifiers): Promise<Typed> {
    const pressed = await text.typingWhile(synthesize(key, modifiers));
    if (isLost(pressed)) notPressed(pressed.detail ?? "");
    return pressed;
  }

  const press = (key: string, more: KeyModifiers = {}): Promise<Typed> =>
    pressKey(key, { cmd: true, ...more });

  /** The text before the caret: empty while text is selected, null if the field cannot be read. */
  async function before(): Promise<string | null> {
    const field = await text.readFieldContext();
    if (!field.ok) return null;
    return field.selLength === 0 ? field.value.slice(0, field.cursor) : "";
  }

  function erase(count: number, instead = ""): Promise<Typed> {
    return noteGone(count, swap(instead, count));
  }

  async function swap(to: string, count: number): Promise<Typed> {
    const written = await replace(to, count);
    if (!isLost(written)) return written;
    if (!to) notErased();
    // Too long a text is refused before its first key. "Undo" would take back something else.
    else if (written.reason === "too-long") notChanged();
    else notReplaced();
    return written;
  }

  async function noteGone(count: number, erasing: Promise<Typed>): Promise<Typed> {
    const erased = await erasing;
    if (!erased.ok) return erased;
    dictated.takeBack(count);
    dictated.forgetRewrite();
    return { ok: true, leavesNothing: !dictated.hasOwn };
  }

  /** After "select all" or a selection by hand, "delete that" means what is selected. */
  async function deleteSelected(): Promise<Typed> {
    const erased = await pressKey("delete", {});
    if (!erased.ok) return erased;
    dictated.beginRun(); // what stands before the caret decides about the next space
    dictated.forgetRewrite();
    return { ok: true, leavesNothing: true };
  }

  async function deleteLast(): Promise<Typed> {
    const field = await text.readFieldContext();
    if (field.ok && field.selLength > 0) return inTerminal() ? NOT_DONE : deleteSelected();
    const { last } = dictated;
    if (!last) return NOT_DONE;
    // The user may have typed between two holds, and the app's undo would remove that instead.
    if (!field.ok) return dictated.hasOwn ? noteGone(last.length, press("z")) : NOT_DONE;
    const stands = endsAsTyped(field.value.slice(0, field.cursor), last);
    return stands ? erase(last.length, dictated.replaced) : NOT_DONE;
  }

  async function deleteSentence(): Promise<Typed> {
    const standing = await before();
    const count = lastSentence(standing ?? "").length;
    return count > 0 ? erase(count) : NOT_DONE;
  }

  /**
   * On Windows a rewrite goes in by many key presses, and the app's undo would take back only the latest of them. The
   * text from before it is typed again instead.
   */
  async function undo(isMac: boolean): Promise<Typed> {
    const { last, beforeRewrite } = dictated;
    const isOurs = !isMac && beforeRewrite !== null && last.length <= ERASE_MAX;
    if (!isOurs || !endsAsTyped((await before()) ?? "", last)) return press("z");
    const written = await swap(beforeRewrite, last.length);
    if (!written.ok) return written;
    dictated.undoRewrite();
    return { ok: true, leavesNothing: !dictated.hasOwn };
  }

  async function change(instruction: string): Promise<Typed> {
    const { last } = dictated;
    if (reworded?.from !== last || reworded.instruction !== instruction) {
      const words = last.trim();
      const [leading = "", trailing = ""] = last.split(words);
      const changed = words && (await rewrite(words, instruction));
      reworded = changed ? { from: last, instruction, to: leading + changed + trailing } : null;
    }
    if (!reworded || !endsAsTyped((await before()) ?? "", last)) {
      notChanged();
      return NOT_DONE;
    }
    const { to } = reworded;
    const written = await swap(to, last.length);
    if (!written.ok) return written;
    dictated.reword(to);
    reworded = null;
    return written;
  }

  return async function execCommand(command: DictationCommand): Promise<Typed> {
    const isMac = platform().input.primaryModifier() === "cmd";
    switch (command.action) {
      case "delete-last":
        return deleteLast();
      case "delete-sentence":
        return deleteSentence();
      case "undo":
        return undo(isMac);
      case "redo":
        // With Ctrl+Shift+Z, Word on Windows removes the formatting.
        return isMac ? press("z", { shift: true }) : press("y");
      case "select-all":
        return press("a");
      case "go-end":
        return press(isMac ? "down" : "end");
      case "go-start":
        return press(isMac ? "up" : "home");
      case "format":
        return press(FORMAT_KEYS[command.format]);
      case "newline":
        return type("\n");
      case "new-paragraph":
        return type("\n\n");
      case "insert-char":
        return type(command.char);
      case "rewrite":
        return change(command.instruction);
      case "wt-next":
      case "wt-back":
      case "wt-skip":
      case "wt-repeat":
      case "wt-stop":
      case "wt-undo":
        return { ok: steer(command.action) };
    }
  };
}
