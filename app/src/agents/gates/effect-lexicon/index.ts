/**
 * NAME     effect-lexicon: control and field labels in the system's interface languages
 * PURPOSE  The step-effect gate judges a German or Japanese app as it does an English one.
 * SCOPE    Data only. The step-effect gate folds every entry before use.
 */
export { MORE, MORE_CREDENTIALS, MORE_GENERIC, GET_WORDS, ADD_WORDS } from "./effect-words.ts";
export { MORE_CURRENCY, JOINED_CURRENCY } from "./money-words.ts";
export { DIALOG_STEMS } from "./effect-words.ts";
export {
  MONEY_OBJECTS,
  NOT_COMMITTING,
  LIST_WORDS,
  SEQUENCE_WORDS,
  POINTING_WORDS,
} from "./money-words.ts";
export { NEGATIONS, NEGATIONS_JOINED, NEGATION_ENDS, DECLINES } from "./refusal-words.ts";
export { UNDO_LEADS, UNDO_LEADS_JOINED, UNDO_ENDS } from "./refusal-words.ts";
export {
  PAGE_QUIET_ENDS,
  PAGE_QUIET_LEADS,
  PAGE_QUIET_WHOLE,
  TILL_EXITS,
  TOTAL_WORDS,
} from "./money-words.ts";
export { MORE_2 } from "./effect-words.ts";
export { FALSE_FRIENDS, INFLECTED, PERMANENCE_WORDS } from "./inflected-words.ts";
export { OTHER_FIELDS, TO_FIELDS } from "./field-words.ts";
export { FORM_BUTTONS, FORM_VERBS } from "./form-words.ts";
export { CANCELS, DISMISSALS, KEEPS } from "./cancel-words.ts";
