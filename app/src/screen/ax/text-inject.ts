/**
 * NAME     text-inject: types into the focused field of the frontmost app
 * PURPOSE  Dictation and the agent insert text where the user's typing would go, and read it back.
 * SCOPE    createTextInjector, made once by screen/wire.ts
 * NOTES    Nothing rejects. A refusal's reason is the inserter's own code, or "no-text",
 *          "too-long", "secure-field", "clipboard-unavailable", "not-darwin" (no text input here)
 *          or "failed". Calls are not serialized here.
 */
import { ERASE_MAX } from "#main/platform/contract.ts";
import type { InputArea, PlatformEnvelope } from "#main/platform/types.ts";
import { isRecord } from "#main/shared/values.ts";
import { type ClipboardPasteDeps, createClipboardPaste } from "./clipboard-paste.ts";
import type { FieldContext, InsertProfile, InsertResult, TextInjector } from "./focused-field.ts";
import { finite, text as textOf } from "./reader/normalize.ts";
import { createSelectionReplacer } from "./replace-selection.ts";

export { ERASE_MAX };

export interface TextInjectDeps extends ClipboardPasteDeps {
  input: () => Pick<
    InputArea,
    "injectRun" | "pasteKeystroke" | "postKey" | "hasTextInput" | "textByPaste"
  >;
  readSelection: () => Promise<{ secure: boolean }>;
}

export function createTextInjector(deps: TextInjectDeps): TextInjector {
  const { input, clipboard, readSelection } = deps;
  const pasteAndGiveBack = createClipboardPaste(deps);
  let typing = 0;
  /**
   * The tail of the pasted text, kept because one Backspace erases a whole emoji of two UTF-16
   * units.
   */
  let pasted = "";

  async function typingWhile<T>(operation: Promise<T>): Promise<T> {
    typing++;
    try {
      return await operation;
    } finally {
      typing--;
    }
  }

  async function runInserter(argv: readonly string[], text: string): Promise<InsertResult> {
    const reply = await input().injectRun(argv, text);
    if (!isRecord(reply)) return refused("unsupported");
    if (reply["ok"] === true) return { ok: true, tier: textOf(reply["tier"]) };
    return refused(textOf(reply["reason"]) || "failed");
  }

  async function pasteKeeping(text: string): Promise<InsertResult> {
    const sent = await pasteAndGiveBack(text, () => input().pasteKeystroke());
    if (!sent) return refused("clipboard-unavailable");
    if (sent.ok) pasted = (pasted + text).slice(-ERASE_MAX);
    return pasteAnswer(sent);
  }

  async function eraseBack(units: number): Promise<InsertResult> {
    const ours = pasted.length >= units ? pasted.slice(-units) : "";
    const presses = ours ? Array.from(ours).length : units;
    for (let press = 0; press < presses; press++) {
      const sent = await input().postKey("delete");
      if (!sent.ok) return refused(sent.detail ?? sent.reason);
    }
    pasted = pasted.slice(0, Math.max(0, pasted.length - units));
    return { ok: true, tier: "paste" };
  }

  async function isSecure(): Promise<boolean> {
    return (await readSelection()).secure;
  }

  async function pasteIn(text: string): Promise<InsertResult> {
    return (await isSecure()) ? refused("secure-field") : pasteKeeping(text);
  }

  async function swapByPaste(text: string, prevLength: number): Promise<InsertResult> {
    if (text && (await isSecure())) return refused("secure-field");
    const erased = await eraseBack(prevLength);
    return erased.ok && text ? pasteKeeping(text) : erased;
  }

  async function pasteLeaving(text: string): Promise<InsertResult> {
    if (input().hasTextInput() !== true) return refused("not-darwin");
    if (!text) return refused("no-text");
    try {
      await clipboard.writeText(text);
    } catch {
      return refused("clipboard-unavailable");
    }
    return pasteAnswer(await input().pasteKeystroke());
  }

  const pasteText = (text: string) => typingWhile(pasteLeaving(text));

  async function insertText(text: string, profile: InsertProfile = {}): Promise<InsertResult> {
    const words = sanitized(text, profile);
    if (!words) return refused("no-text");
    if (input().textByPaste() === true) return typingWhile(pasteIn(words));
    if (profile.usePasteboard) return pasteText(words);
    return typingWhile(runInserter(["--insert", ...(profile.args ?? [])], words));
  }

  async function replaceText(
    text: string,
    prevLength: number,
    profile: InsertProfile = {},
  ): Promise<InsertResult> {
    if (!(prevLength > 0)) return insertText(text, profile);
    const words = sanitized(text, profile);
    if (input().textByPaste() === true)
      return prevLength > ERASE_MAX
        ? refused("too-long")
        : typingWhile(swapByPaste(words, prevLength));
    const argv = ["--replace", String(prevLength), ...(profile.args ?? [])];
    return typingWhile(runInserter(argv, words));
  }

  async function readFieldContext(): Promise<FieldContext> {
    const reply = await input().injectRun(["--read"]);
    if (!isRecord(reply)) return refused("unsupported");
    if (reply["ok"] !== true) return refused(textOf(reply["reason"]) || "failed");
    return {
      ok: true,
      value: textOf(reply["value"]),
      cursor: finite(reply["cursor"]) ?? 0,
      selLength: finite(reply["selLength"]) ?? 0,
      ...(reply["partial"] === true && { partial: true }),
    };
  }

  const replaceSelection = createSelectionReplacer({
    insertText,
    replaceText,
    readFieldContext,
    pressKey: (key, modifiers) => input().postKey(key, modifiers),
  });

  return {
    insertText,
    replaceText,
    replaceSelection: (...edit) => typingWhile(replaceSelection(...edit)),
    pasteText,
    injectText: (text) => typingWhile(runInserter([], text)),
    readFieldContext,
    typingNow: () => typing > 0,
    typingWhile,
  };
}

function sanitized(text: string | undefined, { collapseNewlines }: InsertProfile): string {
  return collapseNewlines ? (text ?? "").replace(/[\r\n]/g, " ") : (text ?? "");
}

function refused(reason: string): { ok: false; reason: string } {
  return { ok: false, reason };
}

function pasteAnswer(sent: PlatformEnvelope): InsertResult {
  if (sent.ok) return { ok: true, tier: "paste" };
  return { ok: false, tier: "paste", reason: sent.detail || sent.reason || "failed" };
}
