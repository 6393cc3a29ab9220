import { describe, expect, test } from "vitest";
import { verbForm } from "./lexicon.ts";
import { keepsGoing, naTag, negatedAt } from "./negation.ts";
import { romanOf, saidKey } from "./roman.ts";
import { saidSentences, saidTokens } from "./tokens.ts";

const heads = (text: string) => saidTokens(text).map(({ w }) => w);

describe("romanOf", () => {
  test.each([
    ["करना", "karna"],
    ["सकते", "sakte"],
    ["कृपया", "kripya"],
    ["नहीं", "nahin"],
    ["ज़रा", "jara"],
    ["ऑफ", "of"],
    ["क", "ka"],
    ["४२", "42"],
    ["\u093e", ""],
  ])("%s is spoken '%s'", (word, roman) => {
    expect(romanOf(word)).toBe(roman);
  });
});

test("spellings of one word share its key", () => {
  expect(["theek", "thik", "ठीक"].map(saidKey)).toEqual(["thik", "thik", "thik"]);
  expect(["aaaj", "seeep", "dhoondh", "don’t", "phir", "chhod", "off"].map(saidKey)).toEqual([
    "aj",
    "sip",
    "dhundh",
    "dont",
    "fir",
    "chod",
    "of",
  ]);
  expect(saidKey("छोड़")).toBe(saidKey("chhod"));
});

test.each([
  { said: "ruko", heard: "रुको", w: "ruk", c: "stop" },
  { said: "band", heard: "बंद", w: "band", c: "stop" },
  { said: "khatam", heard: "ख़त्म", w: "khatam", c: "stop" },
  { said: "nai", heard: "नहीं", w: "nahi", c: "no" },
  { said: "chalne", heard: "चलने", w: "chalne", c: "go" },
  { said: "likhte", heard: "लिखते", w: "likh", c: "write" },
  { said: "ab", heard: "अब", w: "ab", c: "time" },
  { said: "jao", heard: "जाओ", w: "jao", c: "be" },
  { said: "isko", heard: "इसको", w: "isko", c: "this" },
  { said: "aap", heard: "आप", w: "aap", c: "person" },
  { said: "notes", heard: "नोट्स", w: "notes", c: "rec" },
  { said: "note", heard: "नोट", w: "note", c: "rec" },
  { said: "meeting", heard: "मीटिंग", w: "meeting", c: "talk" },
  { said: "video", heard: "वीडियो", w: "video", c: "thing" },
])("'$said' and $heard are one word of kind $c", ({ said, heard, w, c }) => {
  expect(saidTokens(said)).toMatchObject([{ w, c }]);
  expect(saidTokens(heard)).toMatchObject([{ w, c, hi: true, deva: true }]);
});

test("only words that English does not have make a sentence Hindi", () => {
  const hindi = (text: string) => saidTokens(text).some(({ hi }) => hi);
  const english = ["a bad photo of the band, is he done", "use the app, not this log", "stop that"];
  expect(english.filter(hindi)).toEqual([]);
  expect(["kholo", "bhejna", "yaar", "खोल", "mat karo"].filter((text) => !hindi(text))).toEqual([]);
  expect(saidTokens("a bad plan of the app")).toMatchObject([
    { w: "a" },
    { w: "baad", said: "bad", hi: false },
    { w: "plan", c: null },
    { w: "of", c: "post" },
    { w: "the" },
    { w: "app", c: "thing" },
  ]);
});

test("splits a turn into sentences, clauses and words", () => {
  expect(heads("Do not stop the note taking")).toEqual(["dont", "stop", "the", "notetaking"]);
  const cut = saidSentences("रुको।बंद करो, अभी – yaar… well-known—thing\n , !");
  expect(cut.map((clauses) => clauses.map((clause) => clause.map(({ said }) => said)))).toEqual([
    [["ruko"]],
    [["band", "karo"], ["abhi"], ["yaar"]],
    [["well", "known"], ["thing"]],
  ]);
  expect([saidTokens(null), saidTokens(" ' "), saidSentences(undefined)]).toEqual([[], [], []]);
});

test.each([
  { text: "band karo na", please: true },
  { text: "khol do na please", please: true },
  { text: "band karo na yaar", please: true },
  { text: "record karna na kabhi", please: false },
  { text: "file na", please: false },
  { text: "na", please: false },
])("the na in '$text' means please: $please", ({ text, please }) => {
  expect(naTag(saidTokens(text), heads(text).indexOf("na"))).toBe(please);
});

test.each([
  { text: "mat isko roko", verb: "rok", not: true },
  { text: "band mat karo", verb: "band", not: true },
  { text: "dont kholo", verb: "kholo", not: true },
  { text: "kholna nahi", verb: "kholna", not: true },
  { text: "nahi band karo", verb: "band", not: false },
  { text: "nahi kholna hai", verb: "kholna", not: false },
  { text: "mat ye to abhi roko", verb: "rok", not: false },
  { text: "mat video kholo", verb: "kholo", not: false },
  { text: "ruko na", verb: "ruk", not: false },
])("'$verb' is negated in '$text': $not", ({ text, verb, not }) => {
  expect(negatedAt(saidTokens(text), heads(text).indexOf(verb))).toBe(not);
});

test("options allow infinitives, and more kinds between negation and verb", () => {
  expect(negatedAt(saidTokens("nahi kholna hai"), 1, { infinitive: true })).toBe(true);
  expect(negatedAt(saidTokens("nahi kholo"), 1, { infinitive: true })).toBe(false);
  expect(negatedAt(saidTokens("mat video kholo"), 2, { over: ["thing"] })).toBe(true);
});

test("tells a command to continue from a command to stop", () => {
  const on = `band mat karo, mat roko, band nahi karna, rukna mat, recording band mat karna, chalne do, chalu rakho,
    jaari rakho, likhte raho, record karte raho, लिखते जाओ`;
  expect(on.split(",").filter((text) => !keepsGoing(text))).toEqual([]);
  const off = `band karo, chalne mat do, chalu mat rakho, mat likhte raho, bas ho gaya, रुको, chalo khatam karte hain,
    ab chalte hain,`;
  expect(off.split(",").filter(keepsGoing)).toEqual([]);
});

test("recognises a verb by its stem and ending, in either script", () => {
  const verbs = ["khologe", "chalaiye", "chalayiye", "खोलिए", "bhejna", "ruk"];
  expect(verbs.filter((word) => !verbForm(word))).toEqual([]);
  expect(["kholas", "table", ""].filter(verbForm)).toEqual([]);
});
