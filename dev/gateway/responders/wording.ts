/**
 * NAME     wording: tidies and rewrites text without a model
 * PURPOSE  Dictation and rewriting go through the gateway as in production, with predictable results.
 * SCOPE    tidy, rewrite
 */

/** Removes fillers, capitalises the start and adds a full stop. Spoken line breaks stay. */
export function tidy(text: string): string {
  const words = text
    .replace(/(^|[\s,])(um+|uh+|erm?|you know|i mean)\b,?/gi, "$1")
    .replace(/\b(\w+)( \1\b)+/gi, "$1")
    .replace(/\s+([,.!?])/g, "$1")
    .replace(/[^\S\n]+/g, " ")
    .trim();
  if (!words) return "";
  const capital = words.charAt(0).toUpperCase() + words.slice(1);
  return capital.replace(/\bi\b/g, "I").replace(/([\p{L}\p{N}])$/u, "$1.");
}

export function rewrite(text: string, instruction: string): string {
  const tidied = tidy(text);
  if (/short|brief|concise/i.test(instruction))
    return /^.*?[.!?](?=\s|$)/s.exec(tidied)?.[0] ?? tidied;
  if (/upper|capital/i.test(instruction)) return tidied.toUpperCase();
  if (/formal|polite|professional/i.test(instruction)) return formal(tidied);
  if (/list|bullet/i.test(instruction)) {
    return tidied
      .split(/(?<=[.!?])\s+|,\s+(?:and\s+)?/)
      .map((it) => `- ${it}`)
      .join("\n");
  }
  return tidied;
}

const LONG_FORMS: readonly (readonly [RegExp, string])[] = [
  [/\bcan['’]t\b/gi, "cannot"],
  [/\bwon['’]t\b/gi, "will not"],
  [/n['’]t\b/gi, " not"],
  [/['’]re\b/gi, " are"],
  [/['’]ll\b/gi, " will"],
  [/['’]ve\b/gi, " have"],
  [/\bI['’]m\b/gi, "I am"],
  [/^(hey|hi)\b/i, "Hello"],
  [/\bthanks\b/gi, "thank you"],
];

const formal = (text: string): string =>
  LONG_FORMS.reduce((words, [short, long]) => words.replace(short, long), text);
