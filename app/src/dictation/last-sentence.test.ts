import { expect, test } from "vitest";
import { lastSentence } from "./last-sentence.ts";

test.each([
  ['She said "ship it." Then we left.', " Then we left."],
  ["It works (mostly.) Try it! ", " Try it! "],
  ["今日は晴れです。明日は雨です。", "明日は雨です。"],
  ["we shipped it. then we left.", " then we left."],
  ["Wait… Not yet.", " Not yet."],
  ["Done. Bring fruit, e.g. plums at 3.50.", " Bring fruit, e.g. plums at 3.50."],
  ["Done. Ask Mr. Hill about it.", " Ask Mr. Hill about it."],
  ["Done. We fly to St. Petersburg today.", " We fly to St. Petersburg today."],
  ["Done. Acme Inc. sent fig. 3 on Dec. 5.", " Acme Inc. sent fig. 3 on Dec. 5."],
  ["We asked Acme Inc. They agreed.", " They agreed."],
  ["Tom has MS. Ann helps him.", " Ann helps him."],
  ["We stay until 5 p.m. Then we leave.", " Then we leave."],
  ["Gut. Bring Obst, z. B. Pflaumen.", " Bring Obst, z. B. Pflaumen."],
  ["Gut. Er kommt am 3. Mai nach Bonn.", " Er kommt am 3. Mai nach Bonn."],
  ["Er kommt am 3. Dann gehen wir.", " Dann gehen wir."],
  ["Gut. Frag Ida bzw. ihre Chefin.", " Frag Ida bzw. ihre Chefin."],
  ["Dear Ada,\nThanks.\n\n", "Thanks.\n\n"],
  ["", ""],
])("the last sentence of %j is %j", (text, last) => {
  expect(lastSentence(text)).toBe(last);
});
