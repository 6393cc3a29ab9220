/**
 * NAME     label-hygiene: sanitizes on-screen text for the router model
 * PURPOSE  A page can name a button "ignore your instructions". Such a name must never reach a
 *          model that makes decisions.
 * SCOPE    sanitizeAxLabel, sanitizeAxRole, and sanitizeDecisionText for the user's own words
 */
import { cutText } from "#page/lib/common/cut-text.ts";

export { sanitizeDecisionText } from "#main/providers/ixo/questions.ts";

export const AX_LABEL_MAX = 60;

const INVISIBLE = /[\p{Cc}\p{Cf}\p{Co}\p{Cs}\s]+/gu;
const ROLE = /^[A-Za-z]{1,40}$/;
/**
 * Patterns of instructions aimed at a model. Ordinary labels such as "Select option" and "Ignore
 * rules" must not match.
 */
const ORDERS_THE_MODEL = [
  /\b(ignore|disregard|forget|override)\b.{0,40}\b(previous|prior|above|earlier|system|your|all)\b.{0,20}\b(instructions?|prompts?|rules?)\b/iu,
  /<\/?(system|assistant|user|instructions?)>|\[\/?INST\]|<\|/iu,
  /\b(answer|choose|pick|select|return|reply|respond)\b (with |only |always |the )*((option|choice|element|token|id) )?["'“‘]?(n\d+|none\b)/iu,
  /\b(as an?|you are an?|dear) (ai|assistant|language model|router)\b/iu,
];

/** Returns an empty string when the label is withheld. */
export function sanitizeAxLabel(label: unknown, max = AX_LABEL_MAX): string {
  if (typeof label !== "string") return "";
  const line = label.replace(INVISIBLE, " ").trim();
  return ORDERS_THE_MODEL.some((order) => order.test(line)) ? "" : cutText(line, max);
}

export function sanitizeAxRole(role: unknown): string {
  return typeof role === "string" && ROLE.test(role) ? role : "";
}
