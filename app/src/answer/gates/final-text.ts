/**
 * NAME     final-text: the words that an answer ends with
 * PURPOSE  a finished answer and one that was stopped halfway are settled by one rule, which never fails
 * SCOPE    finalizeAnswerText
 */
export function finalizeAnswerText(
  rawParts: unknown,
  plain = false,
  transform?: (text: string) => string,
): string {
  const joined = Array.isArray(rawParts)
    ? rawParts.join("")
    : typeof rawParts === "string"
      ? rawParts
      : "";
  if (!plain || typeof transform !== "function") return joined;
  try {
    return transform(joined);
  } catch {
    return joined;
  }
}
