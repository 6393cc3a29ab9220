/**
 * NAME     message-of: what a caught value says went wrong
 * PURPOSE  anything can be thrown, and a log line or an answer needs its words
 * SCOPE    messageOf
 */
export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
