import { expect, test } from "vitest";
import { converse } from "#dev/test-kit/call-talk.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { AxSpeakerWatch } from "#main/notetaker/ax-speaker/index.ts";
import { createTurnDelivery } from "#main/notetaker/capture/turn-delivery.ts";
import { Discussion } from "#main/notetaker/recording/discussion.ts";
import { normalizeScene } from "#main/screen/ax/reader/index.ts";
import { countWords } from "#main/shared/count-words.ts";
import { createEarsStarter } from "./recorder.ts";

const FRAME_MS = 30;
const SHOWN_AFTER_MS = 250;
const UPLOAD_MS = 1500;

const LINES = `Ana Lima: Priya, can you send the texts to the agency?
Priya Nair: I'll do it today.
Ben Roth: They need the pictures, too, or they can't begin with the brochure.
Priya Nair: Right.
Tom Ekberg: How many pages will it have?
Ben Roth: Twelve, if nothing changes. The printer has kept a place for us in the second week of March.
You: I can write the page about the workshops.
Ana Lima: That would help.
Tom Ekberg: When do you need the prices?
Ana Lima: By Wednesday.
Tom Ekberg: Then I have to ask the office in Graz first, because nobody here knows what the new rooms cost.
Priya Nair: Ask for Eva, she answers at once.
Tom Ekberg: Thanks.
You: Should we mention the garden? People ask me about it every single week.
Ben Roth: Yes, with a photo.
Ana Lima: Mine are from last summer.
Ben Roth: Those are fine.
Priya Nair: What about the map? The old one still shows the car park that they closed.
Tom Ekberg: I'll draw a new one.
Ana Lima: Lovely. Then we only miss a title, and I'd like to hear three ideas from each of you on Friday.`
  .split("\n")
  .map((line) => {
    const [speaker = "", text = ""] = line.split(": ");
    return { speaker, text };
  });

test.each([{ hasLoudspeakers: false }, { hasLoudspeakers: true }])(
  "people who answer each other at once keep their words, loudspeakers: $hasLoudspeakers",
  async ({ hasLoudspeakers }) => {
    const talk = converse(LINES, { hasLoudspeakers, misheard: 0.05 });
    const turns = await notesOf(talk);
    const colleagues = new Set<unknown>(talk.words.map(({ speaker }) => speaker));
    colleagues.delete("You");
    const said = { right: 0, wrong: 0, all: 0 };
    for (const { speaker, text } of LINES)
      for (const sentence of text.split(/(?<=[.?!]) /)) {
        const notedAs = turns.findLast((turn) => turn.text.includes(sentence))?.speaker;
        if (speaker === "You") expect(notedAs).toBe("You");
        if (speaker === "You") continue;
        const words = countWords(sentence);
        said.all += words;
        if (notedAs === speaker) said.right += words;
        else if (colleagues.has(notedAs)) said.wrong += words;
      }
    expect(said.right / said.all).toBeGreaterThan(0.85);
    expect(said.wrong / said.all).toBeLessThan(0.02);
    const wordsOf = (texts: readonly { text: string }[]) =>
      texts.reduce((sum, { text }) => sum + countWords(text), 0);
    const own = wordsOf(LINES.filter(({ speaker }) => speaker === "You"));
    const notedAgain = wordsOf(turns.filter(({ channel }) => channel === "you")) - own;
    expect(notedAgain / said.all).toBeLessThan(0.03);
  },
);

async function notesOf(talk: ReturnType<typeof converse>) {
  const clock = createTestClock();
  const began = clock.now();
  const speakerNames = new AxSpeakerWatch({
    clock,
    async read() {
      const speaker = talk.speakerAt(clock.now() - began - SHOWN_AFTER_MS);
      const label = `${speaker ?? "No one"} is speaking`;
      const targets = [{ role: "AXStaticText", path: "", label }];
      return normalizeScene({ granted: true, targets }).targets;
    },
  });
  const discussion = new Discussion(began, "call");
  const ears = createEarsStarter({
    core: {
      clock,
      settings: { getSettings: () => ({}) },
      send: () => {},
      quitting: () => false,
    } as never,
    stt: { sttRoute: () => ({ engine: "hosted-batch" }), batchTerms: () => [] } as never,
    onDevice: undefined,
    async transcribe(pcm, request) {
      const heard = talk.hear(pcm, request, began);
      await new Promise<void>((done) => clock.after(UPLOAD_MS, done));
      return heard;
    },
    deliver: createTurnDelivery({
      clock,
      send: () => {},
      neighbours: { speakerNames },
      isCurrent: () => true,
      added: () => {},
      correct: () => {},
    }),
    noteSpeech: () => {},
  })(discussion, () => {});
  speakerNames.start();
  for (const { you, them } of talk.frames()) {
    ears.push("you", you);
    ears.push("them", them);
    await clock.advance(FRAME_MS);
  }
  const ended = ears.finish();
  await clock.advance(10_000);
  await ended;
  speakerNames.halt();
  return discussion.transcript.turns;
}
