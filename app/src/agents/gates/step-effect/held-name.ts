/**
 * NAME     held-name: decides whether a label commands an effect, refuses it or only mentions it
 * PURPOSE  A mail titled "Please send the report" just opens; a "Send" button asks.
 * SCOPE    Exports refusal, commandIn, isTitle, heldName and namesOnly.
 */
import { CONTENT_ROLES } from "../element-roles.ts";
import {
  ARRANGE_RE,
  CLAUSE_LEAD_RE,
  CLAUSE_SPLIT_RE,
  DECLINE_RE,
  EFFECT_THING_RE,
  INFO_LEAD_RE,
  LOOK_LEAD_RE,
  NEG_END_RE,
  NEG_JOINED_RE,
  NEG_LEAD_RE,
  TWO_ACTS_RE,
  UNDO_END_RE,
  UNDO_LEAD_RE,
  VERB_ENDING_RE,
} from "./effect-lists.ts";
import type { Effect } from "./effects.ts";
import { bindingAct } from "./binding-acts.ts";
import { fold } from "./fold.ts";
import { effectAt, textEffect } from "./text-effect.ts";

/** Detects a label that refuses an effect. Returns the text after the refused phrase, which still counts. */
export function refusal(label: unknown): { rest: string } | null {
  const name = fold(label);
  // "Don't renew" and "Decline offer" end something.
  const binding = bindingAct(name);
  if (binding && name.startsWith(binding.word)) return null;
  const declined = DECLINE_RE.exec(name)?.[0];
  if (declined !== undefined) return { rest: restOf(name.slice(declined.length)) };
  const negation = (NEG_LEAD_RE.exec(name) ?? NEG_JOINED_RE.exec(name))?.[0];
  if (negation !== undefined) {
    const refused = name.slice(negation.length).trimStart();
    const length = effectAt(refused);
    if (length > 0) return { rest: restOf(refused.slice(length)) };
  }
  if (takesBack(name)) return { rest: "" };
  const closing = NEG_END_RE.exec(name);
  return closing && effectAt(name.slice(0, closing.index).trimEnd(), true) > 0
    ? { rest: "" }
    : null;
}

const TAKEN_BACK: ReadonlySet<Effect> = new Set(["out", "del", "del-forever", "overwrite"]);

/** "Undo Send". The same words end a subscription or a booking, so money is never taken back. */
function takesBack(name: string): boolean {
  const act = name.replace(UNDO_LEAD_RE, "").replace(UNDO_END_RE, "");
  const undone = act === name ? undefined : textEffect(act)?.effect;
  return undone !== undefined && TAKEN_BACK.has(undone);
}

function restOf(text: string): string {
  return text.replace(/^[\s,;:.!–—-]+/u, "");
}

const POST_IT_RE = /^post(?:-| )?its?(?!\p{L})/u;

/** True when a folded label, or one of its clauses, commands the effect that it names. */
export function commandIn(text: string, word?: string | null): boolean {
  return [text, ...text.split(CLAUSE_SPLIT_RE)].some(
    (clause) => clause !== "" && commands(clause, word ?? ""),
  );
}

function commands(clause: string, word: string): boolean {
  const bare = clause.replace(CLAUSE_LEAD_RE, "");
  if (ARRANGE_RE.test(bare) || EFFECT_THING_RE.test(bare) || POST_IT_RE.test(bare)) return false;
  if (effectAt(bare) > 0 || effectAt(clause) > 0) return true;
  const endsInVerb = [bare, bare.replace(VERB_ENDING_RE, "")].some(
    (form) => effectAt(form, true) > 0,
  );
  if (endsInVerb && !INFO_LEAD_RE.test(bare) && !LOOK_LEAD_RE.test(bare)) return true;
  const given = fold(word);
  return (
    given !== "" && bare.startsWith(given) && !/^[\p{L}\p{N}\p{M}]/u.test(bare.slice(given.length))
  );
}

/** What a command says of the user, or of what stands beside it: "Delete all messages in the trash now" */
const POINTS_RE =
  /(?<!\p{L})(?:i|my|this|these|here|all|selected|yes|account|access|everyone|everything|konto|compte|cuenta|ich|mein\p{L}*|diese\p{L}*|hier|alle|ja|je|j'|mon|ma|mes|cet\p{L}*|ces?|ici|tou(?:s|tes)|oui|mis?|est[aeo]s?|aquí|tod[oa]s|sí)(?!\p{L})|この/u;

/**
 * True for a headline or a mail's subject, which a link has from the page that it opens: "Delete your old accounts before
 * hackers find them". A command is short.
 */
export function isTitle(text: string, role: unknown): boolean {
  if (role !== "AXLink") return false;
  const words = text.split(" ").length;
  const isLong = words > 5 || /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}].{14}/u.test(text);
  return words > 10 || (isLong && !POINTS_RE.test(text));
}

/** True when a folded label only mentions the effect's word. */
export function heldName(text: string, role: unknown, word?: string | null): boolean {
  if (text === "" || commandIn(text, word)) return false;
  if (INFO_LEAD_RE.test(text)) return true;
  if (LOOK_LEAD_RE.test(text) && !TWO_ACTS_RE.test(text)) return true;
  if (ARRANGE_RE.test(text) || EFFECT_THING_RE.test(text) || POST_IT_RE.test(text)) return true;
  return role === "AXLink" || (typeof role === "string" && CONTENT_ROLES.has(role));
}

export function namesOnly(label: unknown, role?: unknown, word?: string | null): boolean {
  const name = fold(label);
  return isTitle(name, role) || heldName(name, role, word);
}
