/**
 * NAME     commands: carries out what was said to the text instead of into it
 * PURPOSE  "delete that" takes back what was dictated, and nothing that the user wrote
 * SCOPE    createCommands, for one run
 * NOTES    Nothing is erased unless it can be read where it was typed. Line breaks are typed as text: as a key, Return
 *          would send what stands in a chat.
 */
import type { Action, DictationCommand, Format } from "#main/dictation/dictation-commands.ts";
import { endsAsTyped, type Typed } from "#main/dictation/dictation-engine/index.ts";
import { lastSentence } from "#main/dictation/last-sentence.ts";
import { platform } from "#main/platform/index.ts";
import type { KeyModifiers } from "#main/platform/types.ts";
import type { TextInjector } from "#main/screen/ax/text-inject.ts";
import type { Dictated } from "./dictated.ts";

export interface CommandDeps {
  text: Pick<TextInjector, "readFieldContext" | "_typingWhile">;
  /** Erases `count` UTF-16 units before the caret, then types, with the front app's profile. */
  replace: (text: string, count: number) => Promise<Typed>;
  /** Types as an utterance is typed. */
  type: (text: string) => Promise<Typed>;
  synthesize: (key: string, modifiers: KeyModifiers) => Promise<Typed>;
  dictated: Dictated;
  /** Null when it could not be done. */
  rewrite: (text: string, instruction: string) => Promise<string | null>;
  /** Hands a word to the walkthrough under way; false when there is none. */
  steer: (action: Action) => boolean;
}

const FORMAT_KEYS: Readonly<Record<Format, string>> = { bold: "b", italic: "i", underline: "u" };
const NOT_DONE: Typed = { ok: false };

export function createCommands(deps: CommandDeps) {
  const { text, type, replace, synthesize, dictated, rewrite, steer } = deps;
  const press = (key: string, more: KeyModifiers = {}): Promise<Typed> =>
    text._typingWhile(synthesize(key, { cmd: true, ...more }));

  /** What stands before the caret: nothing while text is selected, null when nobody can say. */
  async function before(): Promise<string | null> {
    const field = await text.readFieldContext();
    if (!field.ok) return null;
    return field.selLength === 0 ? field.value.slice(0, field.cursor) : "";
  }

  const erase = (count: number) => noteGone(count, replace("", count));

  async function noteGone(count: number, erasing: Promise<Typed>): Promise<Typed> {
    const erased = await erasing;
    if (!erased.ok) return erased;
    dictated.takeBack(count);
    return { ok: true, leavesNothing: !dictated.hasOwn };
  }

  async function deleteLast(): Promise<Typed> {
    const { last } = dictated;
    if (!last) return NOT_DONE;
    const standing = await before();
    // between two holds the user may have typed, and the app's undo would take that
    if (standing === null) return dictated.hasOwn ? noteGone(last.length, press("z")) : NOT_DONE;
    return endsAsTyped(standing, last) ? erase(last.length) : NOT_DONE;
  }

  async function deleteSentence(): Promise<Typed> {
    const standing = await before();
    const count = lastSentence(standing ?? "").length;
    return count > 0 ? erase(count) : NOT_DONE;
  }

  async function change(instruction: string): Promise<Typed> {
    const { last } = dictated;
    if (!last.trim()) return NOT_DONE;
    const [leading = "", trailing = ""] = last.split(last.trim());
    const changed = await rewrite(last.trim(), instruction);
    if (!changed || !endsAsTyped((await before()) ?? "", last)) return NOT_DONE;
    const reworded = leading + changed + trailing;
    const written = await replace(reworded, last.length);
    if (written.ok) dictated.reword(reworded);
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
        return press("z");
      case "redo":
        return press("z", { shift: true });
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
