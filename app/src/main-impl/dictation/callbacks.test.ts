import { expect, test } from "vitest";
import { type Answer, dictate, dictateInto, tidy } from "#dev/test-kit/dictating.ts";
import type { Settings } from "#main/services/settings/types.ts";

test("corrects the transcript, appends it to the field and learns from it", async () => {
  const it = dictate(["ask pria today", 600, "pria knows it", 600]);
  it.learner.addSnippet("today", "on $& Monday");
  await it.play();
  expect(it.field.value).toBe("Dear Ada, ask Priya on $& Monday. Priya knows it.");
  expect(it.controls.reads).toBe(0); // a field that shows its text needs no further look
  expect(it.spokenLanguage.current()).toBe("en");
  expect(it.learner.learnedTerms).toContain("Priya");
  expect(it.asked[1]?.input).toMatchObject({
    recentTurns: ["ask Priya on $& Monday."],
    language: "en",
    field: { value: "Dear Ada, ask Priya on $& Monday." },
  });
  it.stopDictation();
  expect(it.isOpen()).toBe(false);
});

test("decodes on this computer when the route says so, and offers the typed words as a sample", async () => {
  const it = dictate(["ask pria about the parcel today", 600]);
  it.device.isWanted = true;
  await it.play(() => it.field.value !== "Dear Ada,");
  expect(it.field.value).toBe("Dear Ada, herd on");
  await it.speak();
  expect(it.field.value).toBe("Dear Ada, heard on this computer.");
  expect(it.device.samples).toEqual(["heard on this computer."]);
});

test.each([
  { said: "the gateway", isWanted: false },
  { said: "this computer", isWanted: true },
])("keeps the language heard by $said, until the account is left", async ({ isWanted }) => {
  const words = ["here", "there", "gone", "back"].map((place) => `the parcel is ${place}`);
  const it = dictate(words.flatMap((said) => [said, 600]));
  Object.assign(it.device, { isWanted, words: "the parcel is here" });
  const languages = () => it.asked.map(({ input }) => input["language"]);
  await it.play(() => it.asked.length === 2);
  it.lane.languageSource = "assumed";
  await it.speak(() => it.asked.length === 3);
  expect(languages()).toEqual([isWanted ? "" : "en", "en", "en"]);
  it.forgetDictated();
  await it.play();
  expect(languages().at(-1)).toBe("");
});

test.each<{
  said: string;
  words?: string;
  answer?: Answer;
  settings?: Partial<Settings>;
  typed: string;
  calls: number;
}>([
  {
    said: "rejects a correction that invents text",
    answer: () => "I am sorry but I cannot help you with your question about it",
    typed: "ask Priya Nair today",
    calls: 1,
  },
  {
    said: "level none",
    settings: { dictationCleanupLevel: "none" },
    typed: "ask Priya Nair today",
    calls: 0,
  },
  {
    said: "no correction at all",
    settings: { transcriptCorrection: false },
    typed: "ask Priya Nair today",
    calls: 0,
  },
  {
    said: "text and commands",
    words: "ask pria today bold that",
    answer: () => '{"text": "Ask today.", "commands": [{"action": "newline"}]}',
    typed: "Ask today.\n",
    calls: 1,
  },
  {
    said: "nothing to split, and nothing to clean",
    words: "ask pria in the trial period",
    answer: () => '{"text": "Ask Priya in it.", "commands": []}',
    settings: { dictationCleanupLevel: "none" },
    typed: "ask Priya Nair in the trial period",
    calls: 1,
  },
])("$said", async ({ words = "ask pria today", answer, settings = {}, typed, calls }) => {
  const it = dictate([words, 600], answer, { settings });
  it.learner.addSnippet("pria", "Priya Nair");
  await it.play();
  expect(it.field.value).toBe(`Dear Ada, ${typed}`);
  expect(it.asked).toHaveLength(calls);
});

test.each([
  { why: "invents text", split: { text: "Here is a reminder for her", commands: ["newline"] } },
  {
    why: "has a command that no walkthrough waits for",
    split: { text: "", commands: ["wt-next"] },
  },
  { why: "has no command that exists", split: { text: "", commands: ["explode"] } },
])("words are only tidied if their split into text and commands $why", async ({ split }) => {
  const commands = split.commands.map((action) => ({ action }));
  const it = dictate(["ask pria in the trial period", 600], (input, prompt) =>
    prompt === "dictation.intent" ? JSON.stringify({ ...split, commands }) : tidy(input, prompt),
  );
  await it.play();
  expect(it.field.value).toBe("Dear Ada, ask Priya in the trial period.");
});

test("a letter that ends in “Thank you.” keeps its last words", async () => {
  const it = dictate(["ask pria today", 600, "thank you", 600]);
  await it.play();
  expect(it.field.value).toBe("Dear Ada, ask Priya today. thank you.");
});

test("a short English sentence after German ones is not tidied as German", async () => {
  const speaker = { language: "de" };
  const it = dictateInto("|", speaker);
  for (let said = 0; said < 3; said++)
    await it.hold("ich komme heute etwas später weil der Zug in Köln noch steht");
  speaker.language = "en";
  await it.hold("see you all tomorrow");
  expect(it.asked.map(({ input }) => input["language"])).toEqual(["de", "de", "de", "en"]);
});

const SAID = "so um please ask kubernetes about the invoice by friday";

test("“How much to clean up” changes how dictated words are tidied", async () => {
  const [light, high] = (["light", "high"] as const).map((dictationCleanupLevel) =>
    dictateInto("|", { settings: { dictationCleanupLevel } }),
  );
  await light?.hold(SAID);
  await high?.hold(SAID);
  expect(high?.asked).not.toEqual(light?.asked);
});

test("“Use words on screen” passes the names in the window on to the correction", async () => {
  const name = "Priya Kuber-Nettes, Accounts";
  const it = dictateInto("|", { onScreen: [name] });
  await it.hold(SAID);
  expect(JSON.stringify(it.asked)).toContain(name);
});

test("the correction is told which markup the app in front renders", async () => {
  const it = dictateInto("|", { app: "com.tinyspeck.slackmacgap" });
  await it.hold(SAID);
  expect(JSON.stringify(it.asked)).toContain("The app renders *bold*");
});

test("with “Spoken commands” off, a command is typed", async () => {
  const it = dictateInto("|", { settings: { dictationIntentCommands: false } });
  await it.hold("we met on Monday", 900, "delete that");
  expect(it.text()).toBe("We met on Monday. Delete that.");
});

test.each([
  ["I don't think we'll make it on Friday.", "I do not think we will make it on Friday."],
  ["We're late, so don't wait for us.", "We are late, so do not wait for us."],
  ["He didn't say why he wasn't there.", "He did not say why he was not there."],
  [
    "I'm gonna be late, so I dunno if we're gonna meet.",
    "I am going to be late, so I do not know if we are going to meet.",
  ],
  ["I'm afraid that won't work for us.", "I am afraid that will not work for us."],
])("the style “Formal” may write out what was said short: %s", async (said, text) => {
  const it = dictateInto("|", { settings: { dictationStyle: "formal" }, model: () => ({ text }) });
  await it.hold(said);
  expect(it.text()).toBe(text);
});

test.each([
  ["my address", "my address", "12 High Street."],
  ["my address", "send it to my address, please", "Send it to 12 High Street, please."],
  ["sig", "I like the new design", "I like the new design."],
  ["br", "bring the umbrella", "Bring the umbrella."],
])("with a snippet for “%s”, “%s” is typed as “%s”", async (trigger, said, text) => {
  const it = dictateInto("|");
  it.learner.addSnippet(trigger, "12 High Street");
  await it.hold(said);
  expect(it.text()).toBe(text);
});

test.each([
  { text: "ada@example.com", typed: "Write to me. ada@example.com." },
  { text: "Any time is fine.", typed: "Write to me. Any time is fine." },
  { text: "Yours,\nAda", typed: "Write to me. Yours,\nAda" },
])("a snippet said alone is a sentence of its own: $text", async ({ text, typed }) => {
  const it = dictateInto("|");
  it.learner.addSnippet("my line", text);
  await it.hold("write to me", 700, "my line");
  expect(it.text()).toBe(typed);
});

test("snippets are typed even if nothing is tidied", async () => {
  const it = dictateInto("|", {
    settings: { transcriptCorrection: false, dictationIntentCommands: false },
  });
  it.learner.addSnippet("my address", "12 High Street");
  await it.hold("send it to my address, please");
  expect(it.text()).toBe("Send it to 12 High Street, please.");
});
