/**
 * NAME     plain-text: brings a text of the user's into one line
 * PURPOSE  Two texts that look the same compare equal, and have the same length.
 */
export function plainText(text: string): string {
  return text.normalize("NFC").replace(/\s+/gu, " ").trim();
}

/** Counts code points, not UTF-16 units. */
export function characterCount(text: string): number {
  return Array.from(text).length;
}

/** "0:45", "12:30" or "1:02:05" */
export function clockText(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds));
  const two = (value: number) => String(value).padStart(2, "0");
  const minutes = Math.floor(whole / 60);
  if (minutes < 60) return `${minutes}:${two(whole % 60)}`;
  return `${Math.floor(minutes / 60)}:${two(minutes % 60)}:${two(whole % 60)}`;
}
