/**
 * NAME     message-content: a request without what it wants to be said or written
 * PURPOSE  "Tell Sam I'll be out all afternoon" takes no afternoon, and "ask Ben when he can pay" pays nothing.
 * SCOPE    withoutMessage
 * NOTES    English only. What the user wants done after the message stays.
 */
const QUOTED_RE = /“[^”]*”|"[^"]*"/gu;
const NEXT_ACT =
  "(?:[,;]? (?:and )?then |[,;]? and (?:pay|buy|order|book|transfer|send|open|sort|save|delete|add)(?!\\p{L})|[.!?;] |$)";
const TOLD_RE = new RegExp(
  "(?<!\\p{L})(?:(?:tell|ask|text|message|e-?mail|mail|write|reply|respond|answer|let)(?!\\p{L})(?: [\\p{L}\\p{N}'’.-]+){0,5}?)" +
    ` (?:that|saying|asking|if|whether|when|(?:i|we)(?:['’](?:m|ll|ve|re|d))?)(?!\\p{L}).*?(?=${NEXT_ACT})`,
  "giu",
);

export function withoutMessage(request: string): string {
  return request.replace(QUOTED_RE, " ").replace(TOLD_RE, (told) => told.split(" ", 2).join(" "));
}
