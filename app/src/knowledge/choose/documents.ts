/**
 * NAME     documents: what is chosen from, and what was chosen
 * PURPOSE  A prompt names every document that it quotes, and says where text is left out.
 * SCOPE    Types only; for the choice and its callers.
 */
/** A document that the user attached to a question. */
export interface AttachedDocument {
  readonly id: string;
  /** The file's name, or the page's address. */
  readonly name: string;
  /** As it was read, with its lines. */
  readonly text: string;
  /** How many questions it went along with before this one. */
  readonly askedBefore: number;
}
