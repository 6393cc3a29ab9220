/**
 * NAME     form-buttons: recognises the button that sends a filled-in form
 * PURPOSE  "Register" sends what was written into its page. On an empty page it only opens the form.
 * SCOPE    Exports isFormButton.
 */
import { FORM_BUTTONS, FORM_VERBS } from "../effect-lexicon/index.ts";
import { appointmentAct } from "./appointments.ts";
import { fold } from "./fold.ts";

const FORM_NAMES: ReadonlySet<string> = new Set(FORM_BUTTONS.map(fold));
const formVerbs: ReadonlySet<string> = new Set(FORM_VERBS.map(fold));
/** A longer text is a sentence about the form. */
const FORM_WORDS_MAX = 5;
/** "Sign up for the course", "Create your free account", "Request a quote" */
const FORM_RE =
  /^(?:(?:sign up|enrol+|apply) (?:for|to|as|with|here|today)(?= )|create (?:\p{L}+ ){0,3}account$|complete (?:\p{L}+ )?(?:registration|application|sign-?up|enrol+ment)$|request (?:an? |my )?(?:quote|demo|refund|access|call ?back|information|info)$)/u;

/** True for a button that sends what was written into its page. */
export function isFormButton(label: unknown): boolean {
  const name = fold(label).replace(/[\s.!…›»→>]+$/u, "");
  const words = name.split(/[\s']+/u);
  const hasVerb = words.length <= FORM_WORDS_MAX && words.some((word) => formVerbs.has(word));
  return hasVerb || FORM_NAMES.has(name) || FORM_RE.test(name) || appointmentAct(name) !== null;
}
