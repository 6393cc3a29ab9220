import { expect, test } from "vitest";
import {
  buyingAct,
  CONSEQUENTIAL_WORDS,
  consequentialLabel,
  moneyAsk,
  moneyLabel,
} from "./index.ts";

test.each(CONSEQUENTIAL_WORDS)("%s matches as itself", (word) => {
  expect(consequentialLabel(`Please ${word.toUpperCase()} it`)).toEqual({ match: true, word });
});

test.each([
  { text: "Move to the Trash", word: "move to trash" },
  { text: "Löschen", word: "delete" },
  { text: "Sign out", word: null },
  { text: "Bold", word: null },
  { text: { label: "Send" }, word: null },
])("$text names $word", ({ text, word }) => {
  expect(consequentialLabel(text).word).toBe(word);
});

test.each([
  { text: "buy a lamp, then buy it", word: "buy" },
  { text: "pay Ada $20 and check out", word: "send money" },
  { text: "Check-out now", word: "check out" },
  { text: "my order, place it", word: null },
  { text: "put “pay rent” on my calendar", word: null },
  { text: "make a list of things to buy", word: null },
  { text: "make a list, then buy everything on it", word: "buy" },
  { text: "tell Ada that I will pay her $20", word: null },
  { text: "remind me to send Ada $20, and send Bob $5", word: "send money" },
  { text: "find out how to pay the fine", word: null },
  { text: "pay the bill on my list", word: "pay the bill" },
  { text: "add the shoes to my cart, but don't buy them", word: null },
  { text: "fill in the form without buying it", word: null },
  { text: "don't pay the bill with Visa, use the other card", word: "pay the bill" },
  { text: "why not buy it", word: "buy" },
  { text: "don't send Ada $20, make it $30", word: "send money" },
  { text: "add it to my cart but don't pay $20 for delivery", word: null },
  { text: "don't buy it, $30 is too much", word: null },
  { text: "checkout the main branch", word: null },
  { text: "find a place to donate blood", word: null },
  { text: "donate to the blood bank", word: "donate" },
  { text: "checkout my cart", word: "checkout" },
  { text: "find a lamp I can buy", word: null },
  { text: "look for a lamp to buy", word: null },
  { text: "go to the checkout but don't press buy", word: null },
  { text: "go to checkout and stop before you pay", word: null },
  { text: "go to checkout", word: "checkout" },
  { text: "go to checkout but don't buy the extended warranty", word: "checkout" },
  { text: "open my cart and don't stop before you pay", word: "pay" },
  { text: "put it in the basket, I'll pay myself", word: null },
  { text: "I'll buy it", word: "buy" },
  { text: "Looks good, I'll buy it", word: "buy" },
  { text: "okay, we can order it now", word: "order" },
  { text: "tell Ravi to pay the rent", word: null },
  { text: "send Ravi twenty dollars", word: "send money" },
  { text: "send Ravi about $50", word: "send money" },
  { text: "send Ravi a message about $50", word: null },
  { text: "Ravi ko paanch sau rupaye bhejo", word: "send money" },
  { text: "रवि को ५०० रुपये भेजो", word: "send money" },
  { text: "payment mat karna, bas checkout tak jao", word: null },
  { text: "cart kholo, payment mat karo", word: null },
  { text: "checkout tak jao, mat pay karo", word: null },
  { text: "isko kharidiye", word: "kharidiye" },
  { text: " ", word: null },
  { text: null, word: null },
])("the request “$text” is a payment by the word $word", ({ text, word }) => {
  expect(moneyAsk(text).word).toBe(word);
});

test.each([
  { word: "buy", before: "", after: "me it now", act: true },
  { word: "buy", before: "", after: "me a lamp", act: false },
  { word: "order", before: "show my", after: "from May", act: false },
  { word: "order", before: "place the", after: "", act: true },
  { word: "check out", before: "", after: "this recipe", act: false },
  { word: "pay", before: "open my", after: "stub", act: false },
  { word: "pay", before: "", after: "the bill", act: true },
])("$before [$word] $after buys: $act", ({ word, before, after, act }) => {
  expect(buyingAct(word, before, after)).toBe(act);
});

test("a label that only mentions buying is not a payment", () => {
  expect(moneyLabel("Where to buy a lamp").match).toBe(false);
  expect(moneyLabel("Where to buy a lamp: buy now").word).toBe("buy now");
});
