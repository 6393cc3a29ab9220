/**
 * NAME     wording: small pieces of English sentences, for pages and the main process
 */

/** "0:05", "12:30" or "1:02:05". Fractions of a second are dropped. */
export function clockTime(seconds: number): string {
  const whole = Math.floor(seconds);
  const two = (part: number) => String(part).padStart(2, "0");
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60];
  return `${hours > 0 ? `${hours}:${two(minutes)}` : minutes}:${two(whole % 60)}`;
}

/** "a, b and c" */
export function listed(items: readonly string[]): string {
  const last = items.at(-1) ?? "";
  return items.length > 1 ? `${items.slice(0, -1).join(", ")} and ${last}` : last;
}

export function capitalised(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** Returns the text that replaces a selection. Without the spaces at its edges, the neighbouring words would join. */
export function withEdgeSpaces(text: string, selected: string): string {
  return `${selected.startsWith(" ") ? " " : ""}${text}${selected.endsWith(" ") ? " " : ""}`;
}
