/**
 * NAME     spoken: what a screen reader says when a card arrives
 * PURPOSE  A screen reader user hears the card's text and actions once.
 * SCOPE    announcement; endSentence for balloons of the overlay's own
 */
import { CARD_TEXT_MAX } from "./limits.ts";
import { field, sanitizeActions } from "./sanitize.ts";
import { BULLET, collapse, cut } from "./words.ts";

function spokenText(payload: unknown): string {
  const text = cut(field(payload, "text"), CARD_TEXT_MAX);
  const lines = text.trim()
    ? text
        .split(/\r\n|\r|\n/)
        .map((line) => line.trim())
        .map((line) => collapse(line.startsWith(BULLET) ? line.slice(BULLET.length) : line))
    : [collapse(cut(field(payload, "lead"), CARD_TEXT_MAX))];
  return lines
    .filter(Boolean)
    .map((line, i, all) => (i < all.length - 1 ? endSentence(line) : line))
    .join(" ");
}

export function announcement(payload: unknown): string {
  const text = spokenText(payload);
  const labels = sanitizeActions(field(payload, "actions")).map(({ label }) => label);
  const isJob = field(payload, "kind") === "progress";
  return labels.length === 0 || isJob ? announceText(text) : announceQuestion(text, labels);
}

export function announceText(text: string): string {
  return `Ottervale: ${text}`;
}
export function announceQuestion(text: string, answers: readonly string[]): string {
  return `Ottervale asks: ${endSentence(text)} Answers: ${answers.join(", ")}.`;
}

export function endSentence(text: string): string {
  return !text || /[.?!…:؟۔।。！？：]["'”’)\]」』）]*$/.test(text) ? text : `${text}.`;
}
