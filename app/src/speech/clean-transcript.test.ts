import { expect, test } from "vitest";
import { cleanTranscript } from "./clean-transcript.ts";

test.each([
  { heard: "[Music]\nso we start\n(laughs)", kept: "so we start" },
  { heard: "(Speaking on the phone, loudly)", kept: "" },
  { heard: "we [inaudible] ship", kept: "we ship" },
  { heard: "(coughs) (door closes) we ship it today", kept: "we ship it today" },
  { heard: "we should (on the phone) ship it", kept: "we should (on the phone) ship it" },
  { heard: "(As I said) we ship", kept: "(As I said) we ship" },
  { heard: "(about 5) we ship", kept: "(about 5) we ship" },
  { heard: "(on the other phone) we ship", kept: "(on the other phone) we ship" },
  { heard: "Thanks for watching!", kept: "" },
  { heard: "Thank you, that was the plan", kept: "Thank you, that was the plan" },
  { heard: "Yes.", kept: "Yes." },
  { heard: "yes yes yes", kept: "yes yes yes" },
  { heard: "well we should go we should go", kept: "" },
  { heard: "Stop it now! Stop it now!", kept: "Stop it now! Stop it now!" },
  { heard: "we go there we go", kept: "we go there we go" },
  { heard: "Thank you. Thank you. Thank you. Thank you. Thank you.", kept: "" },
  { heard: "I want to, I want to share this chart", kept: "I want to, I want to share this chart" },
  { heard: `We ship today. ${"See you soon. ".repeat(9)}`, kept: "We ship today. See you soon." },
  { heard: "hahaha", kept: "" },
  { heard: "Hahaha, no, the budget is final", kept: "Hahaha, no, the budget is final" },
  { heard: "banana hahah", kept: "banana hahah" },
  { heard: "The 2020-2021 season.", kept: "The 2020-2021 season." },
  { heard: "…", kept: "" },
  { heard: "हम कल मिलते हैं", kept: "हम कल मिलते हैं" },
  { heard: "हम कल मिलते हम कल मिलते", kept: "" },
  { heard: "हम कल मिलते हैं, thank you", kept: "हम कल मिलते हैं, thank you" },
  { heard: "भिन्न-भिन्न राय", kept: "भिन्न-भिन्न राय" },
  { heard: "São", kept: "São" },
  { heard: "はいはいはい、分かりました。", kept: "はいはいはい、分かりました。" },
  { heard: "好的好的好的我知道了", kept: "好的好的好的我知道了" },
  { heard: "哈哈哈哈哈哈哈", kept: "" },
  {
    heard: "ありがとうございましたありがとうございましたありがとうございましたありがとう",
    kept: "",
  },
  { heard: null, kept: "" },
])("'$heard' leaves '$kept'", ({ heard, kept }) => {
  expect(cleanTranscript(heard)).toBe(kept);
});

test.each([
  { heard: "Thank you." },
  { heard: "Hahaha!" },
  { heard: "Hmm." },
  { heard: "Where is it? Where is it?" },
  { heard: "Thank you. Thank you. Thank you. Thank you.", kept: "Thank you." },
  {
    heard: "ありがとうございましたありがとうございましたありがとうございました",
    kept: "ありがとうございました",
  },
  { heard: "…", kept: "" },
])("if somebody was speaking, '$heard' stays", ({ heard, kept = heard }) => {
  expect(cleanTranscript(heard, () => true)).toBe(kept);
});
