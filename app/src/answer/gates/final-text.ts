/**
 * NAME     final-text: computes the final text of an answer
 * PURPOSE  Finished and interrupted answers follow the same rule, which never throws.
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
