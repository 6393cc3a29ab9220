/**
 * NAME     cut-text: shortens a text to a number of UTF-16 units
 * PURPOSE  a limit never leaves half a character behind, which the gateway would refuse
 * SCOPE    cutText, used wherever a text has a stated cap
 * NOTES    a letter with its accents can still be cut apart; only surrogate pairs are kept whole
 */
export function cutText(text: string, max: number): string {
  if (text.length <= max) return text;
  const splitsPair = isHighSurrogate(text.charCodeAt(max - 1));
  return text.slice(0, splitsPair ? max - 1 : max);
}

function isHighSurrogate(unit: number): boolean {
  return unit >= 0xd800 && unit <= 0xdbff;
}
