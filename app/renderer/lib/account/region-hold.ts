/**
 * NAME     region-hold: the page shown where Ottervale is not offered yet
 * PURPOSE  First run shows it in place of its steps, and asks for nothing.
 * SCOPE    The words, the verdict and the slot's content. The caller owns the Quit button.
 */
import { make } from "../dom/make.ts";
import { signInErrorText } from "../settings/settings-nav/sign-in-words.ts";

export const WORDS = Object.freeze({
  title: signInErrorText("region_unavailable"),
  line: "We’ll open it there as soon as we can.",
  quit: "Quit Ottervale",
});

/** Only a definite answer holds: offline or slow lets setup continue. */
export function isHeld(answer: unknown): boolean {
  return (
    typeof answer === "object" &&
    answer !== null &&
    "available" in answer &&
    answer.available === false
  );
}

export function paint(
  doc: Document,
  slot: Element,
  classes: { title?: string | null; sub?: string | null } = {},
) {
  const { title: titleClass, sub = "fr-sub" } = classes;
  const title = make(doc, "h2", { class: titleClass || null }, WORDS.title);
  const line = make(doc, "p", { class: sub || null }, WORDS.line);
  slot.replaceChildren(title, line);
  return { title, line };
}

export const RegionHold = { WORDS, isHeld, paint };
