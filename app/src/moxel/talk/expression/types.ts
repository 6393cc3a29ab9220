/**
 * NAME     types: what Moxel's body language is read into
 * PURPOSE  The rules, the fixed lines and the router model's labels build the same record.
 * SCOPE    the expression record, and the vocabulary that it shares with the overlay
 */
import type { ExpressionWire, WireSentence } from "#page/lib/moxel/expression.ts";

export * from "#page/lib/moxel/expression.ts";

export interface Sentence extends Pick<WireSentence, "c0" | "c1"> {
  text: string;
}
export type SentenceAct = Omit<WireSentence, "c0" | "c1">;
export type ExpressionSentence = Sentence & SentenceAct;

export interface ExpressionRecord extends Omit<ExpressionWire, "sentences" | "gen"> {
  sentences: ExpressionSentence[];
}
