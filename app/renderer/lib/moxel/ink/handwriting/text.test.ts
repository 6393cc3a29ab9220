/*
 * Checks how typed text becomes items, by spelling the parsed items back into a compact string
 * that a table row can show.
 */
import { expect, test } from "vitest";
import { glyphs, HANDS } from "../hand-alphabet/index.ts";
import { type Item, missingIn, parse } from "./text.ts";

test.each([
  { text: "x^2 + x^-12 = x^{n+1}", read: "x↑2 + x↑-↑1↑2 = x↑n↑+↑1" },
  { text: "a_n x_1 file_name ^2 x^", read: "a↓n x↓1 file_name ^2 x^" },
  { text: "H₂O m³", read: "H↓2O m↑3" },
  { text: "1½ 12⁄25 12⁄x ⁄2", read: "1(1/2) (12/25) 12/x /2" },
  { text: "√2x √(b² − 4ac) √ 3", read: "√[2x] √[(b↑2 − 4ac)] √[] 3" },
  { text: "é e\u0301 =\u0338 \u0301", read: "e' e' ≠ \u0301" },
  { text: "“It’s”… —", read: "“It’s”... –" },
  { text: " \n one \r\n\r\n two \n ", read: "|one ||||two" },
])("reads $text", ({ text, read }) => {
  expect(parse(text).map(spelled).join("")).toBe(read);
});

test("lists each unsupported character once", () => {
  // 日 stands both on the line and under the root but is listed once; of the two marks on z only
  // the dot below is foreign.
  expect(missingIn(parse("日 √(日本) ok ż\u0323"), glyphs(HANDS.casual))).toEqual([
    "日",
    "本",
    "\u0323",
  ]);
});

/**
 * An arrow shows a raised or lowered sign and each ' one mark; lv + 1 turns -1, 0 and 1 into an
 * index.
 */
function spelled(item: Item): string {
  switch (item.t) {
    case "g":
      return `${["↓", "", "↑"][item.lv + 1]}${item.ch}${"'".repeat(item.marks.length)}`;
    case "sp":
      return " ";
    case "br":
      return "|";
    case "frac":
      return `(${item.num.join("")}/${item.den.join("")})`;
    case "root":
      return `√[${item.body.map(spelled).join("")}]`;
  }
}
