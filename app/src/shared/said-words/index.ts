/**
 * NAME     said-words: tokenises Hindi and Hinglish speech for rule matching
 * PURPOSE  Turn routing, the agent's gates and the Notetaker share one lexicon and one grammar of negation.
 * SCOPE    Exports saidTokens, saidSentences, isLaughter, rawSentences, rawClauses, romanOf, saidKey, verbForm, naTag,
 *          negatedAt, keepsGoing, REMINDS_RE and KINDS.
 */
export { type Kind, KINDS, verbForm } from "./lexicon.ts";
export { keepsGoing, type NegationOptions, naTag, negatedAt, REMINDS_RE } from "./negation.ts";
export { romanOf, saidKey } from "./roman.ts";
export {
  isLaughter,
  rawClauses,
  rawSentences,
  type SaidToken,
  saidSentences,
  saidTokens,
} from "./tokens.ts";
