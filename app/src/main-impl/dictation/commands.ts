/**
 * NAME     commands: carries out what was said to the text instead of into it
 * PURPOSE  "delete that" takes back what was dictated, and nothing that the user wrote
 * SCOPE    createCommands, for one run
 * NOTES    Nothing is erased unless it can be read where it was typed. Line breaks are typed as text: as a key, Return
 *          would send what stands in a chat.
 */
import type { Action, DictationCommand, Format } from "#main/dictation/dictation-commands.ts";
import type { Typed } from "#main/dictation/dictation-engine/index.ts";
import type { InputArea, KeyModifiers } from "#main/platform/types.ts";
import type { TextInjector } from "#main/screen/ax/text-inject.ts";

interface Deps {
  text: Pick<TextInjector, "readFieldContext" | "replaceText" | "_typingWhile">;
  /** Types as an utterance is typed. */
  type: (text: string) => Promise<Typed>;
  input: () => Pick<InputArea, "postKey" | "primaryModifier">;
  /** What this run has typed and not taken back, the latest last. */
  typed: string[];
  /** Null when it could not be done. */
  rewrite: (text: string, instruction: string) => Promise<string | null>;
  /** Hands a word to the walkthrough under way; false when there is none. */
  steer: (action: Action) => boolean;
}

const FORMAT_KEYS: Readonly<Record<Format, string>> = { bold: "b", italic: "i", underline: "u" };
const NOT_DONE: Typed = { ok: false };

export function createCommands({ text, type, input, typed, rewrite, steer }: Deps) {
  const press = (key: string, more: KeyModifiers = {}): Promise<Typed> =>
    text._typingWhile(Promise.resolve(input().postKey(key, { cmd: true, ...more })));

  /** What stands before the caret; null when nobody can say. */
  async function before(): Promise<string | null> {
    const field = await text.readFieldContext();
    return field.ok && field.selLength === 0 ? field.value.slice(0, field.cursor) : null;
  }

  async function erase(count: number): Promise<Typed> {
    const erased = await text.replaceText("", count);
    if (!erased.ok) return erased;
    for (let left = count; left > 0 && typed.length > 0;) {
      const last = typed.pop() ?? "";
      if (last.length > left) typed.push(last.slice(0, -left));
      left -= last.length;
    }
    return { ok: true, leavesNothing: typed.length === 0 };
  }

  async function deleteLast(): Promise<Typed> {
    const last = typed.at(-1);
    const standing = await before();
    if (standing === null) return press("z");
    if (!last || !standing.endsWith(last)) return NOT_DONE;
    return erase(last.length);
  }

  async function deleteSentence(): Promise<Typed> {
    const standing = await before();
    const count = lastSentence(standing ?? "").length;
    return count > 0 ? erase(count) : NOT_DONE;
  }

  async function change(instruction: string): Promise<Typed> {
    const last = typed.at(-1);
    if (!last?.trim()) return NOT_DONE;
    const lead = /^\s*/.exec(last)?.[0] ?? "";
    const changed = await rewrite(last.trim(), instruction);
    if (!changed || !(await before())?.endsWith(last)) return NOT_DONE;
    const written = await text.replaceText(lead + changed, last.length);
    if (written.ok) typed.splice(-1, 1, lead + changed);
    return written;
  }

  return async function execCommand(command: DictationCommand): Promise<Typed> {
    const isMac = input().primaryModifier() === "cmd";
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

/** With the blanks around it. A stop within a word or a figure ends nothing. */
function lastSentence(text: string): string {
  let at = text.length;
  while (at > 0 && /[\s.!?…]/.test(text.charAt(at - 1))) at--;
  while (at > 0 && !/^(?:\n|[.!?…]\s)/.test(text.slice(at - 1, at + 1))) at--;
  return text.slice(at);
}
