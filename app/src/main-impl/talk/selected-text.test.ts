import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import type { Work } from "#main/moxel/question/question.ts";
import { readSelectedText } from "./selected-text.ts";

const selection = {
  available: true,
  granted: true,
  text: "The harbour closes at nine.",
  truncated: false,
  secure: false,
  source: "ax",
  role: "AXWebArea",
};
const scene = { app: "com.apple.Safari", appName: "Safari", pid: 7 };

async function textSentWith(words: string): Promise<string> {
  const work = {
    app: scene.app,
    scene: Promise.resolve(scene),
    selection: Promise.resolve(selection),
  } as unknown as Work;
  const question = createQuestions(createTestClock()).open({ by: "typing", words, work });
  return (await readSelectedText(question))?.context ?? "";
}

test.each([
  "Summarise the selected text",
  "Fasse den markierten Text zusammen",
  "Was heißt das?",
  "Übersetz das ins Englische",
  "Résume le texte sélectionné",
  "Qu’est-ce que ça veut dire ?",
  "Resume el texto seleccionado",
  "¿Qué significa esto?",
  "Traduz isto para inglês",
  "Traduci questo in inglese",
  "これを要約して",
  "这句话是什么意思？",
  "總結這段文字",
  "इसका मतलब क्या है?",
  "Is there a mistake in this?",
  "tl;dr",
])("%s goes along with the text that is selected", async (words) => {
  expect(await textSentWith(words)).toContain("closes at nine");
});

test.each([
  "What’s the forecast for this week?",
  "Wie wird das Wetter morgen?",
  "wann öffnet das museum",
  "Comment ça va ?",
  "¿Qué hay esta noche en la tele?",
  "Qual o preço das passagens?",
  "Che si fa questo fine settimana?",
  "इस हफ़्ते मौसम कैसा है?",
  "この近くにいいレストランはある？",
  "这周有什么安排？",
])("%s is asked without it", async (words) => {
  expect(await textSentWith(words)).toBe("");
});
