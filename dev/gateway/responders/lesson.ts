/**
 * NAME     lesson: an answer that teaches on the screen
 * PURPOSE  a lesson is written once and read as a spoken answer with its drawing, as a typed one, or as a plan
 * SCOPE    Lesson, asTurn, asPlan, and the few marks that lessons are drawn with
 */
import type { Box, Screen, ScreenElement } from "./screen.ts";

export interface Lesson {
  /** The whole thing in one sentence, said first. */
  say: string;
  steps: Step[];
  /** Its steps add up to one figure, so that none of them may wipe the one before. */
  isFigure?: true;
}

export interface Step {
  title: string;
  /** Said while the step is drawn; a lesson of one step has said it all. */
  narrate?: string;
  draw: string[];
  /** What a plan names the step's element by. */
  about?: ScreenElement | undefined;
}

/** The drawing comes first, so that ink is on its way while the words are read. */
export function asTurn(lesson: Lesson, screen: Screen): string {
  const { say, steps, isFigure } = lesson;
  const hasScenes = steps.length > 1 && !screen.isBoard && !isFigure;
  const lines = steps.flatMap(({ title, narrate, draw }) => [
    ...(hasScenes ? [`[STEP:${plain(title)}]`] : []),
    ...(narrate ? [`[NARRATE:${plain(narrate)}]`] : []), // said while its ink comes
    ...draw,
  ]);
  const script = lines.length ? ["", "```moxel", ...lines, "```", ""].join("\n") : "";
  return `[LANG:en]${script}${say} [POINT:none]`;
}

export function asPlan(lesson: Lesson): string {
  const steps = lesson.steps.map(({ title, narrate, about }, index) => {
    const element = about ? ` {${about.token}}` : "";
    return `${index + 1}. ${narrate ?? title}${element}`;
  });
  return [`[LANG:en]${lesson.say}`, ...steps].join("\n");
}

export function singleStep(say: string, draw: string[], about?: ScreenElement): Lesson {
  return { say, steps: [{ title: say, draw, about }] };
}

export type Mark = "ring" | "box" | "underline" | "highlight" | "cross" | "tick" | "arrow";

export function mark(element: ScreenElement, kind?: Mark): string {
  return `[TARGET:${element.token}:${plain(element.name)}${kind ? `:mark=${kind}` : ""}]`;
}

/** A few words in his hand under the thing, with an arrow up to it. */
export function writeBelow({ box }: ScreenElement, words: string): string[] {
  if (!box) return [];
  // a control is about as high as two lines of his hand, whatever the picture's size
  const k = Math.min(1.8, Math.max(1, box.h / 36));
  const middle = Math.round(box.x + box.w / 2);
  const below = (distance: number): number => Math.round(box.y + box.h + distance * k);
  return [
    `[SHAPE:arrow:${middle - Math.round(12 * k)},${below(52)};${middle},${below(12)}]`,
    write(Math.max(8, middle - words.length * 6 * k), below(82), words),
  ];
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

/** A little over a thing, so many of its widths from its middle: an arrow stops short of a mark. */
export function above({ x, y, w }: Box, aside = 0): [number, number] {
  return [x + (0.5 + aside) * w, y - 0.3 * w];
}

/** Words as a tag can hold them. */
function plain(words: string): string {
  return words
    .replace(/\s+/g, " ")
    .replace(/[[\]:`]/g, "")
    .trim();
}
