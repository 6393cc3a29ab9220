/**
 * NAME     lesson: an answer that is drawn on the screen
 * PURPOSE  A lesson is written once and formatted as a turn with a drawing, or as a plan.
 * SCOPE    Lesson, asTurn, asPlan, and builders for the drawing script's tags.
 */
import { unionOf } from "#page/lib/common/geometry.ts";
import type { Box, Screen, ScreenElement } from "./screen.ts";

/** The side of the smallest free area in which a figure is still readable. */
const FIGURE_PX = 420;

export interface Lesson {
  /** A one-sentence summary, spoken first. It must make sense without the drawing. */
  say: string;
  steps: Step[];
  /** The steps build one figure, so no step may clear the previous one. */
  isFigure?: true;
}

export interface Step {
  title: string;
  /** Spoken while the step is drawn. A single-step lesson needs none. */
  narrate?: string;
  draw: string[];
  /** The element that the step is about. */
  about?: ScreenElement | undefined;
}

/** A single mark comes before its sentence, so that ink starts while the words are still arriving. */
export function asTurn(lesson: Lesson, screen: Screen): string {
  const { say, steps, isFigure } = lesson;
  const hasScenes = steps.length > 1 && !screen.isBoard && !isFigure;
  const lines = steps.flatMap(({ title, narrate, draw }) => [
    ...(hasScenes ? [`[STEP:${plain(title)}]`] : []),
    ...(narrate ? [`[NARRATE:${plain(narrate)}]`] : []), // spoken while the step is drawn
    ...draw,
  ]);
  if (screen.isBoard) lines.unshift(...copyQuestion(screen));
  const script = lines.length ? ["", "```moxel", ...lines, "```", ""].join("\n") : "";
  const isNarrated = steps.some(({ narrate }) => narrate);
  return `[LANG:en]${isNarrated ? `${say}${script}` : `${script}${say} `}[POINT:none]`;
}

/** The question is the marked area, or else everything that the front window lists. */
function copyQuestion({ area, elements }: Screen): string[] {
  const box = area ?? unionOf(elements.flatMap((element) => element.box ?? []));
  return box ? [`[COPY:${box.x},${box.y};${box.x + box.w},${box.y + box.h}]`] : [];
}

/** A figure that does not fit into the screen's `free` area asks for the board. */
export function asPlan(lesson: Lesson, free: Box | null = null): string {
  const fits = free !== null && Math.min(free.w, free.h) >= FIGURE_PX;
  const room = lesson.isFigure && !fits ? ["ROOM: board"] : [];
  const steps = lesson.steps.map(({ title, narrate, about }, index) => {
    const element = about ? ` {${about.token}}` : "";
    return `${index + 1}. ${narrate ?? title}${element}`;
  });
  return [`[LANG:en]${lesson.say}`, ...steps, ...room].join("\n");
}

export function singleStep(say: string, draw: string[], about?: ScreenElement): Lesson {
  return { say, steps: [{ title: say, draw, about }] };
}

export type Mark = "ring" | "box" | "underline" | "highlight" | "cross" | "tick" | "arrow";

export function mark(element: ScreenElement, kind?: Mark, label = element.name): string {
  return `[TARGET:${element.token}:${plain(label)}${kind ? `:mark=${kind}` : ""}]`;
}

/** Marks a control that appears during the lesson. The overlay then finds it by its name. */
export function markOnceShown(name: string): string {
  return `[TARGET:n0:${plain(name)}]`;
}

export function write(x: number, y: number, words: string, colour = ""): string {
  return `[TEXT:${Math.round(x)},${Math.round(y)}:${plain(words)}${colour && `:${colour}`}]`;
}

export function shape(
  kind: string,
  points: readonly (readonly [number, number])[],
  more = "",
): string {
  const at = points.map(([x, y]) => `${Math.round(x)},${Math.round(y)}`).join(";");
  return `[SHAPE:${kind}:${at}${more && `:${more}`}]`;
}

/** Removes the characters that a tag cannot contain. */
function plain(words: string): string {
  return words
    .replace(/\s+/g, " ")
    .replace(/[[\]:`]/g, "")
    .trim();
}
