/*
 * Pins down the gesture, tone and energy that a reply gets from its words, often with sentences at
 * the edge of a cue pattern. `ruleExpression` builds a record with an entry for each sentence,
 * `mergeExpression` lays a model's labels over it, and `wireExpression` turns it into what is
 * sent. Registered lines get their record from `fixedExpression` instead.
 */
import { expect, test } from "vitest";
import {
  expressionOfLine,
  fixedExpression,
  mergeExpression,
  registerFixedLine,
  ruleExpression,
  wireExpression,
} from "./index.ts";

const gestures = (record: { sentences: { gesture: string }[] }) =>
  record.sentences.map((it) => it.gesture);
const sure = (value: string) => ({ value, confidence: 0.9 });

// Several rows are near misses: a comma makes "Right" an agreement, but "Right click" is an
// instruction, "Hiçbir" must not be read as "hi", and in the lane "chat" there is nothing on the
// screen to look at.
test.each([
  { text: "Oh, hello there.", gesture: "greet", cue: "hello", strong: true },
  { text: "Namaste!", gesture: "greet", cue: "Namaste", strong: true },
  { text: "Hiçbir şey bulunamadı.", gesture: "beat", cue: "Hiç", strong: false },
  { text: "That was my mistake.", gesture: "apologize", cue: "my", strong: false },
  { text: "See you soon.", gesture: "farewell", cue: "See", strong: true },
  { text: "Perfect!", gesture: "celebrate", cue: "Perfect", strong: true },
  { text: "Tell me if it worked.", gesture: "beat", cue: "Tell", strong: false },
  { text: "Right, got it.", gesture: "agree", cue: "Right", strong: true },
  { text: "Right click the file.", gesture: "beat", cue: "Right", strong: false },
  { text: "İstanbul is probably larger.", gesture: "unsure", cue: "probably", strong: false },
  { text: "Want me to sort it?", gesture: "offer", cue: "Want", strong: true },
  { text: "No, June was higher.", gesture: "disagree", cue: "No", strong: true },
  { text: "It can’t be undone.", gesture: "emphasize", cue: "can’t", strong: false },
  { text: "Share is at the top.", gesture: "look", cue: "at the", strong: false },
  { text: "Share is at the top.", lane: "chat", gesture: "beat", cue: "Share", strong: false },
  { text: "Press Share.", lane: "point", gesture: "look", cue: "Press", strong: true },
  { text: "Save it first and then close it.", gesture: "list", cue: "first", strong: false },
  { text: "It has bars, lines, and dots.", gesture: "list", cue: "It", strong: false },
  { text: "Which month?", gesture: "think", cue: "", strong: false },
  { text: "Don’t worry, it isn’t gone.", gesture: "disagree", cue: "isn’t", strong: false },
  {
    text: "It is blue because air scatters light.",
    gesture: "explain",
    cue: "because",
    strong: false,
  },
])("$text ($lane) is acted as $gesture", ({ text, lane = null, gesture, cue, strong }) => {
  // `at` is an offset into the original text. "İ" would grow to two units in lower case, so `fold`
  // leaves it alone and "probably" stays at 12. An empty cue puts the gesture at the end of the
  // text.
  const at = cue ? text.indexOf(cue) : text.length;
  expect(ruleExpression(text, { lane }).sentences).toMatchObject([{ gesture, strong, at }]);
});

// An apology outranks the praise before it. "a problem" by itself would match the bad-news words,
// which is why `neutralise` blanks out "not a problem".
test.each([
  { text: "", tone: "neutral", energy: "normal" },
  { text: "Well done! Sorry for the wait!", tone: "apologetic", energy: "normal" },
  { text: "The export failed.", tone: "concerned", energy: "normal" },
  { text: "That is not a problem.", tone: "warm", energy: "normal" },
  { text: "You did it!", tone: "excited", energy: "lively" },
  { text: "June was best. Shall I go on?", tone: "curious", energy: "normal" },
  { text: "It ran away.", smallTalk: "joke", tone: "playful", energy: "lively" },
])("“$text” sounds $tone", ({ text, smallTalk = null, tone, energy }) => {
  expect(ruleExpression(text, { smallTalk })).toMatchObject({ tone, energy });
});

// In lower case, the last two lines contain "no" and "not", which the English rules take for
// negations, so the language has to keep those rules away.
test.each([
  { language: "en", text: "No, June was higher.", gesture: "disagree" },
  { language: "pt", text: "No menu, escolha Salvar.", gesture: "beat" },
  { language: "de", text: "In der Not hilft ein Neustart.", gesture: "beat" },
])("$text is read in its own language", ({ language, text, gesture }) => {
  expect(expressionOfLine(text, 1, language)?.sentences).toMatchObject([{ gesture }]);
});

test("nothing cheerful is taken over an apology, from the rules or the router model", () => {
  const record = ruleExpression("Sorry about that. Now it worked.");
  expect(gestures(record)).toEqual(["apologize", "beat"]);
  const labels = {
    tone: sure("happy"),
    energy: sure("lively"),
    g0: sure("beat"),
    g1: sure("celebrate"),
  };
  // Checked by identity: with no label taken, the same record comes back, not a copy.
  expect(mergeExpression(record, labels)).toBe(record);
});

test("a sombre tone drops a weak celebration, and is refused beside a strong one", () => {
  const labels = { tone: { type: "choice", choice: "concerned", confidence: 0.9 } };
  const weak = ruleExpression("Now it worked.");
  expect(mergeExpression(weak, labels)).toMatchObject({
    source: "ixo",
    tone: "concerned",
    sentences: [{ gesture: "beat" }],
  });
  // The merge must not change its input: the weak record still has its celebration.
  expect(gestures(weak)).toEqual(["celebrate"]);
  expect(mergeExpression(ruleExpression("Well done."), labels).tone).toBe("happy");
});

test("labels change only what is unspoken, confident enough, and in its place", () => {
  const record = ruleExpression("One. Two. Three. Four. Five. Six. Seven.");
  // NaN compares false with every number, so a check such as `confidence < limit` would let it
  // pass.
  const doubtful = { value: "think", confidence: Number.NaN };
  const answers = [
    sure("think"),
    sure("greet"),
    doubtful,
    sure("dance"),
    sure("list"),
    sure("offer"),
  ];
  const merged = mergeExpression(record, { tone: sure("curious"), gestures: answers }, null, {
    spoken: 1,
  });
  // The first sentence is already spoken, "greet" is out of place in the second, the third label
  // has no usable confidence, and "dance" is refused as a gesture. The sixth answer lands on the
  // last sentence, so "Six." keeps its beat.
  expect(gestures(merged)).toEqual(["beat", "beat", "beat", "beat", "list", "beat", "offer"]);
  expect(merged.tone).toBe("warm");
});

test("a fixed line keeps its preset, and its words never go on the wire", () => {
  expect(fixedExpression("Sorry. One moment.")).toBeNull();
  // The leading space must not matter at lookup. The tone "grumpy" is not kept and comes out as
  // "warm", and the gesture goes to the first sentence alone.
  registerFixedLine(" Sorry. One moment.", { tone: "grumpy", gesture: "think" });
  const record = fixedExpression("Sorry. One moment.");
  // `toEqual` would fail on an added field that held the words. `c0` and `c1` bound a sentence:
  // "One moment." runs from 7 to 7 + 11 = 18.
  expect(
    wireExpression(record && mergeExpression(record, { g1: sure("list") }), { gen: 7 }),
  ).toEqual({
    v: 1,
    source: "fixed",
    tone: "warm",
    energy: "normal",
    veto: false,
    n: 2,
    gen: 7,
    sentences: [
      { c0: 0, c1: 6, gesture: "think", strong: true, at: 0, question: false },
      { c0: 7, c1: 18, gesture: "beat", strong: false, at: 7, question: false },
    ],
  });
});
