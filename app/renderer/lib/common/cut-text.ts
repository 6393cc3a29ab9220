/**
 * NAME     cut-text: truncates a string without splitting a surrogate pair
 * PURPOSE  The gateway rejects text that ends in half a character.
 * SCOPE    Exports cutText, used wherever a text has a length cap.
 * NOTES    Combining marks can still be separated from their base letter.
 */
export function cutText(text: string, max: number): string {
  if (text.length <= max) return text;
  const splitsPair = isHighSurrogate(text.charCodeAt(max - 1));
  return text.slice(0, splitsPair ? max - 1 : max);
}

function isHighSurrogate(unit: number): boolean {
  return unit >= 0xd800 && unit <= 0xdbff;
}
