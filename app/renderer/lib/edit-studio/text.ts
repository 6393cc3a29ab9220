/**
 * NAME     text: short texts of the Edit Studio, written the same way everywhere
 */

/** Keeps `max` characters, the last of them "…" when something is missing. */
export function shorten(text: string, max: number): string {
  const characters = Array.from(text);
  if (characters.length <= max) return text;
  return `${characters
    .slice(0, max - 1)
    .join("")
    .trimEnd()}…`;
}

/** "1:05" or "1:02:03", to the nearest second. */
export function clock(seconds: unknown): string {
  const whole = Math.max(0, Math.round(Number(seconds) || 0));
  const two = (value: number) => String(value).padStart(2, "0");
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60];
  return hours > 0
    ? `${hours}:${two(minutes)}:${two(whole % 60)}`
    : `${minutes}:${two(whole % 60)}`;
}
