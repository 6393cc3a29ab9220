import { expect, test } from "vitest";
import { toSpeech } from "./speech-text.ts";

test.each([
  ["[LANG:es]Hola. [POINT:12,40]", "Hola."],
  ["See this:\n```js\nx = 1\n```\n\n~~~\ny\n~~~\nDone.", "See this: code block omitted. Done."],
  ["It begins.\n```moxel\n[SHAPE:circle", "It begins. code block omitted."],
  ["# Sky\n\nIt is *very* **blue**, says `file_name`.", "Sky. It is very blue, says file_name."],
  ["- one\n- two\n| a | b |\n---\n> three", "one. two. three"],
  ["1. **one**\n2. two!\nDone", "one. two! Done"],
  [
    "Press `<Enter>`, <b>then</b> type `git clone <url> site`.",
    "Press Enter, then type git clone url site.",
  ],
  ["Ada's address is <ada@otter.example>.", "Ada's address is ada@otter.example."],
  ["Its colours are .cube files .", "Its colours are .cube files."],
  ["[LANG:en]\n144. That is a gross.", "144. That is a gross."],
  ["![A fox](x.png) in [a wood](http://x) <b>now</b> !", "A fox in a wood now!"],
  ["$x = \\frac{-b}{2a}$ or $2^x$", "x equals minus b over (2a) or 2 to the power of x"],
  [
    "$\\sum_{i=1}^n x_i$ and $|x|$",
    "the sum from i equals 1 to n of x i and the absolute value of x",
  ],
  ["The $5^{th}$ and the nᵗʰ term", "The 5th and the nth term"],
  ["Choose email(s)/phone and H₂O.", "Choose email(s)/phone and H2O."],
  ["$0.1\\overline{36}$ and Ca²⁺", "0.136 recurring and Ca 2 plus"],
  ["x² + y³ = z¹²", "x squared plus y cubed equals z to the power of 12"],
  [
    "√25 = 5, and 90 ° ≠ ½π",
    "the square root of 25 equals 5, and 90 degrees not equal to one half pi",
  ],
  ["Bake it for 2½ hours.", "Bake it for 2 and one half hours."],
  ["a - b − c", "a - b minus c"],
  ["Since 3 < 4, it holds. So 5 > 2.", "Since 3 < 4, it holds. So 5 > 2."],
  ["10⁻³ m at 20 °C", "10 to the power of minus 3 m at 20 degrees C"],
  ["  ", ""],
  [null, ""],
])("%j is said as %j", (written, said) => {
  expect(toSpeech(written)).toBe(said);
});

test.each([
  ["de", "Bei 20 °C sind es 2½ × 3.", "Bei 20 °C sind es 2½ × 3."],
  ["fr", "Ainsi :\n```js\nx = 1\n```", "Ainsi: code omis."],
  ["th", "ดังนี้\n```js\nx = 1\n```", "ดังนี้"],
])("in %s, %j is said as %j", (language, written, said) => {
  expect(toSpeech(written, { language })).toBe(said);
});

test.each([
  { said: "a sentence that ends late", text: "One two. Three four", max: 12, cut: "One two." },
  { said: "else a word", text: "One. Two three four", max: 15, cut: "One. Two three" },
  { said: "otherwise at the limit", text: "abcdefgh", max: 5, cut: "abcde" },
  { said: "a whole character", text: "abcd👍e", max: 5, cut: "abcd" },
])("a long text ends with $said", ({ text, max, cut }) => {
  expect(toSpeech(text, { maxLen: max })).toBe(cut);
});
