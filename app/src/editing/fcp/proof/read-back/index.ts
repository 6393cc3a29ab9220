/**
 * NAME     read-back: what Final Cut Pro was shown to keep of the effects that the app writes
 * PURPOSE  An effect goes into a user's film only once this Final Cut gave it back as it was written.
 * NOTES    Pure: it takes texts and returns records, and throws nothing.
 */
export { checkFacts, type CheckProjectFacts } from "./check-facts.ts";
export { compareProof, type ProofComparison } from "./compare.ts";
export * from "./effect-tables.ts";
export * from "./hand-exports.ts";
