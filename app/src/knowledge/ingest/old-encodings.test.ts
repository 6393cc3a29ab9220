/*
 * Writes a line in an old encoding to a file that doesn't name it, and expects readTextFile to
 * give back the same words.
 */
import { writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { readTextFile } from "./text-file.ts";

const folder = testFolder();

/** Node writes no old encodings, but it reads them. */
function encode(text: string, encoding: string): Buffer {
  const decoder = new TextDecoder(encoding);
  const bytesOf = new Map<string, number[]>();
  // Counts down, so that the lowest code for a letter is stored last and wins, a single byte over
  // a pair.
  for (let code = 0xffff; code >= 0; code--) {
    const bytes = code < 256 ? [code] : [code >> 8, code & 0xff];
    bytesOf.set(decoder.decode(Uint8Array.from(bytes)), bytes);
  }
  // A letter that no code gives adds no bytes, and the comparison in the test then fails.
  return Buffer.from(Array.from(text).flatMap((letter) => bytesOf.get(letter) ?? []));
}

// "naïve résumé" has three bytes from 0x80 on, one too few for decodeOldText to look for a
// language.
test.each([
  { encoding: "windows-1250", words: "Dziś kręcimy nad rzeką, proszę podejść bliżej" },
  { encoding: "windows-1251", words: "Привет! Сегодня мы снимаем у реки" },
  { encoding: "windows-1252", words: "L'été à Nîmes, puis un café avec Hélène" },
  { encoding: "windows-1252", words: "naïve résumé" },
  { encoding: "windows-1253", words: "Καλημέρα, σήμερα είμαστε στη θάλασσα" },
  { encoding: "windows-1255", words: "שלום לכולם, היום אנחנו ליד הים" },
  { encoding: "shift_jis", words: "こんにちは。今日は川のそばで撮影します" },
  { encoding: "gb18030", words: "大家好，今天我们在河边拍摄" },
  { encoding: "big5", words: "大家好，今天我們在河邊拍攝" },
  { encoding: "euc-kr", words: "안녕하세요. 오늘은 강가에서 촬영합니다" },
])("a text file in $encoding is read in its own letters", async ({ encoding, words }) => {
  const bytes = encode(`1;2026-12-28;${words}`, encoding);
  writeFileSync(folder("list.csv"), bytes);
  expect(await readTextFile(folder("list.csv"))).toBe(`1;2026-12-28;${words}`);
  // A long file is cut anywhere, also inside a letter.
  const start = await readTextFile(folder("list.csv"), bytes.length - 1);
  // One byte less costs exactly the last letter, whether it took one byte or two: half a letter
  // must leave nothing behind.
  expect(start).toBe(`1;2026-12-28;${words.slice(0, -1)}`);
});
