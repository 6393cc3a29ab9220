/**
 * NAME     said-words: Hindi and Hinglish speech as words that rules can read
 * PURPOSE  turn routing, the agent's gates and the Notetaker share one lexicon and one grammar of "not"
 * SCOPE    saidTokens, saidSentences, romanOf, saidKey, verbForm, naTag, negatedAt, keepsGoing, KINDS
 */
export { type Kind, KINDS, verbForm } from "./lexicon.ts";
export { keepsGoing, type NegationOptions, naTag, negatedAt } from "./negation.ts";
export { romanOf, saidKey } from "./roman.ts";
export { type SaidToken, saidSentences, saidTokens } from "./tokens.ts";
