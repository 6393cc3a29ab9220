/**
 * NAME     card-text: a plan in words, as its card shows it
 * PURPOSE  What the user approves is what will run, so the main process writes the card from the plan itself.
 * SCOPE    cardText and its parts; stepLabel for one step; pure
 * NOTES    Steps arrive from a page, so every field may hold anything.
 */
import { toText } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { oneLine, type StatedStep, stepWords } from "#page/lib/common/step-words.ts";
import { CARD_TEXT_MAX } from "#page/lib/moxel/say-card/limits.ts";
import { keysText } from "../format-keys.ts";

const TASK_MAX = 500;

export const SUBLINE = {
  review: "Nothing runs until you approve.",
  restaged: "The screen changed. This is the new plan.",
  waiting: "Every step is routine. Nothing runs until you choose.",
} as const;

export const laneSubline = (editor: string): string =>
  `A step in ${editor}. Nothing runs until you approve.`;

export const countdownSubline = (seconds: number): string =>
  `Every step is routine. It starts by itself in ${seconds} ${seconds === 1 ? "second" : "seconds"} unless you cancel.`;

export function stepLabel(step: StatedStep | null | undefined): string {
  const keys = step?.verb === "press" ? keysText(toText(step.keys)) : "";
  return keys ? `Press ${keys}` : stepWords(step);
}

export function cardText(task: string, subline: string, plan: readonly StatedStep[]): string {
  const labels = plan.map((step) => oneLine(stepLabel(step))).filter(Boolean);
  const head = [askToRun(task), oneLine(subline)].filter(Boolean).join("\n");
  for (let shown = labels.length; shown > 0; shown--) {
    const text = withRows(head, labels, shown);
    if (text.length <= CARD_TEXT_MAX) return text;
  }
  return withRows(head, labels, 0);
}

/** Returns the task as a question. */
export function askToRun(task: string): string {
  const words = oneLine(task).replace(/[.?!]+$/, "");
  const shown = words.length > TASK_MAX ? `${cutText(words, TASK_MAX).trimEnd()}…` : words;
  return `${shown.replace(/^./u, (first) => first.toUpperCase()) || "Run these steps"}?`;
}

/** Never cuts a row. The ones that are left out are counted. */
export function withRows(head: string, labels: readonly string[], shown: number): string {
  const left = labels.length - shown;
  const more = left > 0 ? [`• And ${left} more ${left === 1 ? "step" : "steps"}`] : [];
  return [head, ...labels.slice(0, shown).map((label) => `• ${label}`), ...more].join("\n");
}
