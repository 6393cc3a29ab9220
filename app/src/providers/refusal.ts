/**
 * NAME     refusal: a model that declines
 * PURPOSE  the user reads the same two sentences whoever declined and why, and never a category
 * SCOPE    refusalError for the providers, isRefusalError for whoever tells the user, refusalRetryable
 */
export const REFUSAL = "refusal";
export const REFUSAL_MESSAGE = "I can’t help with that one. Try asking another way.";

/** Another model may see these otherwise. An unknown category is never asked again. */
const RETRY_CATEGORIES = new Set(["cyber", "bio"]);

export class RefusalError extends Error {
  override readonly name = "RefusalError";
  readonly userMessage = REFUSAL_MESSAGE;
  readonly stopReason = REFUSAL;
  readonly refusalCategory: string | null;

  constructor(category: string | null) {
    super(REFUSAL_MESSAGE);
    this.refusalCategory = category;
  }
}

export function refusalError(category?: unknown): RefusalError {
  return new RefusalError(typeof category === "string" && category ? category : null);
}

export function isRefusalError(error: unknown): boolean {
  return error instanceof Error && "stopReason" in error && error.stopReason === REFUSAL;
}

/** Whether another model may be asked once. */
export function refusalRetryable(category: string | null | undefined): boolean {
  return category === null || category === undefined || RETRY_CATEGORIES.has(category);
}
