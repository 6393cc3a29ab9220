import { writeFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import type { RunningApp } from "#dev/driver/launch.ts";
import { synthesize, VOICE_RATE } from "#dev/gateway/voice.ts";
import { toWav } from "#main/audio/pcm.ts";
import { resamplePcm16 } from "#main/audio/resample.ts";
import { PAUSE_S } from "./call-sounds.ts";
import { accessFaults, beginJourney, picture, SOMEBODY } from "./journey.ts";

// Somebody takes notes of a call, and leaves the Notes page at the worst moments.
const PAGE = "index.html";
const OTHER = "grace@ottervale.example";
const RATE = 16_000;
const PAUSE = Buffer.alloc(2 * Math.round(PAUSE_S * RATE));
const CALL = [
  { side: "them", text: "We agreed to ship the new release on Friday." },
  { side: "you", text: "I will write the release notes by Thursday." },
  { side: "them", text: "Who tells the customers about the change?" },
  { side: "you", text: "I will call the three big customers." },
  { side: "them", text: "Let’s meet again on Monday morning." },
  { side: "you", text: "Thank you and see you on Monday." },
];
const WORDS = CALL.map(({ text }) => text);

const { gateway, launchSignedIn } = await beginJourney({ paceMs: 0 });
const hasSpeech = gateway.speech.canSpeak && gateway.speech.canHear;

let app: RunningApp;
const ask = (code: string) => app.evaluate(PAGE, code);
const until = (code: string) => app.waitFor(PAGE, code);
const click = (selector: string) => app.clickOn(PAGE, selector);
const shows = (selector: string, text: string) =>
  until(`document.querySelector("${selector}")?.textContent.includes(${JSON.stringify(text)})`);
const isOpen = async () =>
  (await app.windows()).some(({ page, visible }) => page.includes(PAGE) && visible);

async function openNotes(): Promise<void> {
  await until("ov.onboardingFinish().then(({ ok }) => ok)");
  await app.chooseFromMenuBar("Ottervale", "Settings…");
  await expect.poll(isOpen).toBe(true);
  await click("#tab-notes");
}

/** Plays the call from its beginning as soon as notes are taken. */
async function prepareCall(): Promise<void> {
  const voices = await Promise.all(
    WORDS.map(async (text) => resamplePcm16(await synthesize(text), VOICE_RATE, RATE)),
  );
  const hearing = (side: string) =>
    CALL.flatMap((line, at) => {
      const voice = voices[at] ?? PAUSE;
      return [line.side === side ? voice : Buffer.alloc(voice.length), PAUSE];
    });
  writeFileSync(app.microphone, toWav(Buffer.concat([PAUSE, ...hearing("you")])));
  writeFileSync(app.systemSound, toWav(Buffer.concat([PAUSE, ...hearing("them")])));
}

interface Stored {
  notes: string;
  aiNotes: string;
  transcript: { text: string }[];
}
/** Oldest first. */
const allStored = async () =>
  (await ask(`ov.sessionList().then((list) =>
    Promise.all(list.toReversed().map(({ id }) => ov.sessionLoad(id))))`)) as Stored[];
/** Those with words. Thoughts that are saved before a slow start have a record of their own. */
const stored = async () => (await allStored()).filter(({ transcript }) => transcript.length > 0);
const wordsOf = ({ transcript }: Stored) => transcript.map(({ text }) => text);

describe.runIf(hasSpeech)("a call", () => {
  test("is saved from its first word to its summary, though the window closes in the middle", async () => {
    for (const text of WORDS) gateway.speech.expect(text);
    const env = { OTTERVALE_NATIVE_AUDIO: "1", OTTERVALE_STT: "hosted-batch" };
    app = await launchSignedIn({ platform: "darwin", env });
    await ask("ov.settingsSet({ nativeMicCapture: true })");
    await prepareCall();
    await openNotes();
    await click("#nt-start");
    await shows("#nt-start", "Stop");
    await click("#notes-body");
    await app.type("Ask who tests it.");
    await click("#nt-tab-transcript");
    await shows("#nt-transcript", "release notes by Thursday");
    await app.look(picture("meeting-transcript"));
    await click("#nt-tab-thoughts");
    await click("#notes-body");
    await app.type(" Friday!");
    await click("#settings-close");
    await expect.poll(isOpen).toBe(false);

    await until(`ov.ntTranscriptGet().then((turns) => turns.length === ${CALL.length})`);
    await ask(`document.querySelector("#nt-start").click()`);
    await until(`!document.querySelector("#notes-dot").hidden`);
    await openNotes();
    await app.look(picture("meeting-unread"));
    await click("#nt-tab-summary");
    await shows("#notes-ai", "I will write the release notes by Thursday.");
    expect(await accessFaults(app, PAGE)).toEqual([]);
    await app.look(picture("meeting-summary"));
    await click("#nt-tab-sessions");
    await click(".nt-open");
    await shows(".nt-kept", "Friday!");
    await app.look(picture("meeting-saved"));

    const [saved, ...more] = await stored();
    expect([saved?.notes.length, saved && wordsOf(saved), more]).toEqual([25, WORDS, []]);
    expect(saved?.aiNotes).toContain("release notes");
  });

  test("keeps its last words when the next recording begins at once", async () => {
    await prepareCall();
    await click("#nt-start");
    await shows("#nt-start", "Stop");
    await until(`ov.ntTranscriptGet().then((turns) => turns.length >= ${CALL.length - 1})`);
    await click("#nt-start");
    await shows("#nt-start", "Start notes");
    await click("#nt-tab-thoughts");
    await click("#notes-body");
    await app.type("Typed in between");
    await click("#nt-start");
    await shows("#nt-start", "Stop");
    await expect.poll(async () => (await stored())[1]?.aiNotes).toContain("release notes");
    await click("#nt-start");
    // Nobody can know which of the two it was meant for. The third may end before its first word.
    const typed = async () => (await allStored()).slice(-2).map(({ notes }) => notes);
    await expect.poll(typed).toEqual(["Typed in between", "Typed in between"]);
    const [, second] = await stored();
    expect(second && [second.notes, ...wordsOf(second).slice(0, 5)]).toEqual([
      "Typed in between",
      ...WORDS.slice(0, 5),
    ]);
  });

  test("stays with the account in which it was recorded", async () => {
    const before = (await stored()).length;
    await click("#nt-tab-thoughts");
    await click("#notes-body");
    await app.type("Only mine");
    await click("#tab-profile");
    await click("#managed-sign-out");
    await until("ov.authStatus().then(({ signedIn }) => !signedIn)");
    await signIn(OTHER);
    await click("#tab-notes");
    expect(await ask(`document.querySelector("#notes-body").value`)).toBe("");
    expect(await stored()).toEqual([]);
    await ask("ov.authSignOut()");
    await signIn(SOMEBODY);
    await until(`document.querySelector("#notes-body").value.includes("Only mine")`);
    expect((await stored()).length).toBeGreaterThanOrEqual(before);
  });

  test("is deleted at once, and comes back whole with Undo", async () => {
    const before = await stored();
    await click("#nt-tab-sessions");
    await click(".nt-session:last-child .nt-delete");
    await shows("#notice", "Discussion deleted.");
    expect(await stored()).toEqual(before.slice(1));
    expect(await accessFaults(app, PAGE)).toEqual([]);
    await app.look(picture("meeting-deleted"));
    await click("#notice .ot-btn");
    await expect.poll(stored).toEqual(before);
    await app.look(picture("meeting-undeleted"));
  });

  test("can be brought back and asked about", async () => {
    await click("#nt-tab-sessions");
    await click(".nt-session:last-child .nt-open");
    await click(".nt-detail-bar .ot-btn:last-child");
    await click("#nt-tab-transcript");
    await shows("#nt-transcript", "release notes by Thursday");
    await click("#nt-tab-summary");
    await click("#meeting-qa-input");
    await app.type("Who writes the release notes?\n");
    await shows("#meeting-qa-answer", "Thursday");
    await app.look(picture("meeting-restored"));
    await click("#notes-copy");
    await until(`document.querySelector("#notes-copy").dataset.copy === "copied"`);
  });
});

async function signIn(address: string): Promise<void> {
  await ask(`ov.authEmailStart("${address}")`);
  const code = gateway.accounts.mails.at(-1)?.code ?? "";
  await ask(`ov.authEmailVerify("${address}", "${code}")`);
  await until(`ov.authStatus().then(({ email }) => email === "${address}")`);
}
