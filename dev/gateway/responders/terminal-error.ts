/**
 * NAME     terminal-error: explains the error that a terminal shows
 * PURPOSE  Accessibility has no element for a terminal's words, so they are marked where they are seen.
 * SCOPE    explainError, for the scripted responder
 * NOTES    It knows messages that quote a word from the line below them, as compilers do.
 */
import { readPicture } from "#dev/shell/pixels.ts";
import type { DisplayData, Rect } from "#dev/desktop/scene.ts";
import { within, type Word } from "#dev/desktop/drawing/layout-result.ts";
import { type Lesson, shape, write } from "./lesson.ts";

export interface WordSight {
  words: () => Promise<readonly Word[]>;
  displays: () => Promise<readonly DisplayData[]>;
}

const ASKS_ABOUT_ERROR = /\b(errors?|fail(s|ed|ing)?|went wrong)\b/i;

/** Returns null if the question is about something else, or no error can be seen. */
export async function explainError(
  asked: string,
  image: string | null,
  sight: WordSight,
): Promise<Lesson | null> {
  if (!ASKS_ABOUT_ERROR.test(asked) || !image) return null;
  const lines = linesOf(await sight.words());
  const at = lines.findIndex(({ text }) => /\berror\b.*'/.test(text));
  const [, message = "", wrong = ""] =
    /error .*?: (.*?'(.+?)'.*)/.exec(lines[at]?.text ?? "") ?? [];
  const line = lines.slice(at + 1).find(({ text }) => text.includes(wrong));
  const word = line?.words.find(({ text }) => text.includes(wrong));
  const display = word && (await sight.displays()).find((one) => within(one.at, word.at));
  if (!line || !word || !display) return null;

  const picture = readPicture(Buffer.from(image.slice(image.indexOf(",") + 1), "base64"));
  const scale = (picture?.width ?? display.at.width) / display.at.width;
  const x = (points: number) => (points - display.at.x) * scale;
  const y = (points: number) => (points - display.at.y) * scale;
  const { left, right, bottom } = partOf(word, wrong);
  const [, meant = ""] = /Did you mean '(.+?)'/.exec(message) ?? [];
  const end = Math.max(...line.words.map((one) => one.at.x + one.at.width));
  const draw = [
    shape("line", [
      [x(left), y(bottom + 3)],
      [x(right), y(bottom + 3)],
    ]),
    ...(meant ? [write(x(end + 28), y(bottom), meant)] : []),
  ];
  const advice = meant ? ` Write ${meant} instead.` : "";
  const say = `It stops at ${wrong}, which it doesn’t know.${advice}`;
  return { say, steps: [{ title: `It doesn’t know ${wrong}`, draw }] };
}

/** The bounds of a part of a word, in a typeface whose characters are equally wide. */
function partOf({ text, at }: Word, part: string) {
  const width = at.width / text.length;
  const left = at.x + text.indexOf(part) * width;
  return { left, right: left + part.length * width, bottom: at.y + at.height };
}

interface Line {
  text: string;
  words: Word[];
}

/** The words of each window, front to back, as lines from top to bottom. */
function linesOf(words: readonly Word[]): Line[] {
  const lines: Word[][] = [];
  for (const word of words) {
    const last = lines.at(-1)?.[0];
    if (last && last.window === word.window && isBeside(last.at, word.at)) lines.at(-1)?.push(word);
    else lines.push([word]);
  }
  return lines.map((line) => ({ text: line.map(({ text }) => text).join(" "), words: line }));
}

const isBeside = (a: Rect, b: Rect): boolean => a.y < b.y + b.height && b.y < a.y + a.height;
