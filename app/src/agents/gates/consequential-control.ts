/**
 * NAME     consequential-control: decides whether pressing an element performs the action in its label
 * PURPOSE  "Send" on a button asks; a mail whose subject says "send" does not. An unknown role asks.
 * SCOPE    Exports consequentialControl.
 * NOTES    Payments are not decided here: they are refused on any element.
 */
import { toText } from "#main/shared/values.ts";
import { CONTENT_ROLES, CONTROL_ROLES } from "./element-roles.ts";
import { consequentialLabel } from "./consequential-label/index.ts";
import { namesOnly } from "./step-effect/index.ts";

export interface ControlVerdict {
  /** True when pressing the element needs confirmation. */
  match: boolean;
  word: string | null;
  as: "control" | "command" | "unknown-role" | "content" | null;
}

export function consequentialControl(label: unknown, role?: unknown): ControlVerdict {
  const { match, word } = consequentialLabel(label);
  if (!match) return { match: false, word: null, as: null };
  const kind = toText(role);
  const isControl = CONTROL_ROLES.has(kind);
  const isContent = CONTENT_ROLES.has(kind);
  if ((isControl || isContent) && namesOnly(label, kind, word))
    return { match: false, word, as: "content" };
  if (isControl) return { match: true, word, as: "control" };
  if (!isContent) return { match: true, word, as: "unknown-role" };
  const commands = readsAsCommand(label, word);
  return { match: commands, word, as: commands ? "command" : "content" };
}

/** True when a content element's label reads as a command: it starts with the word and has at most three words. */
function readsAsCommand(label: unknown, word: string): boolean {
  const name = toText(label).normalize("NFKC").replace(/\s+/gu, " ").trim();
  if (name === "" || /\.[A-Za-z0-9]{1,5}$/u.test(name)) return false;
  const pieces = name.split(" ").filter((piece) => /[\p{L}\p{N}]/u.test(piece));
  if (pieces.length === 0 || pieces.length > 3) return false;
  const plain = (text: string): string => text.toLowerCase().replace(/[^\p{L}\p{M}\p{N} ]/gu, "");
  return plain(pieces.slice(0, word.split(" ").length).join(" ")) === plain(word);
}
