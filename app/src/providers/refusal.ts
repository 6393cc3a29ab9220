/**
 * NAME     refusal: the error for a model's refusal
 * PURPOSE  The user sees the same message for every model and reason, and never the category.
 * SCOPE    refusalError for the providers, isRefusalError for callers, refusalRetryable
 */
export const REFUSAL = "refusal";
export const REFUSAL_MESSAGE = "I can’t help with that one. Try asking another way.";

/** Categories that another model may judge differently. An unknown category is never retried. */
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
