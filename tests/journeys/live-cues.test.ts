import { writeFileSync } from "node:fs";
import { setTimeout } from "node:timers/promises";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { sitDown } from "#dev/driver/at-desk.ts";
import { type Responder, usageOf } from "#dev/gateway/responders/responder.ts";
import type { RunningApp } from "#dev/driver/launch.ts";
import { toWav } from "#main/audio/pcm.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import { type Said, soundsOf } from "./call-sounds.ts";
import { beginJourney, picture, scriptedResponder } from "./journey.ts";

const QUESTION = "How do we export the budget report?";
const ANSWER = "We export the budget report from the file menu.";
const CALL: Said[] = [
  { channel: "them", text: ANSWER },
  { channel: "you", text: "I will call the three big customers." },
  { channel: "them", text: "We agreed to ship the new release on Friday." },
  { channel: "you", text: "I will write the release notes by Thursday." },
];
/** What the others say after a long pause, once the app has seen the call's window. */
const RESUMED = [
  { name: "Ana Lima", text: "Let’s meet again on Monday morning." },
  { name: "Jonas Weber", text: QUESTION },
];

let looks = 0;
/** What the call app shows in its caption strip. A line that changes counts as new, so the app remembers it until it is heard. */
const captions = () => {
  looks++;
  return RESUMED.map(({ name, text }) => ({ name, text: text + ".".repeat(looks) }));
};

/** The tiles of the call, as fractions of its window. */
const ROSTER = {
  view: "grid",
  tiles: ["Ana Lima", "Jonas Weber", "Ada (You)"].map((name, at) => ({
    name,
    x: 0.02 + 0.25 * at,
    y: 0.2,
    w: 0.24,
    h: 0.35,
  })),
};

/** What the last typed question told the model of the call. */
let toldOfCall: unknown = null;

/** Reads what the call's window shows, for which no model is at hand. */
const responder: Responder = async function* (question) {
  if (question.prompt === "answer.ask") toldOfCall = question.input.get("transcript");
  const seen = new Map<string | null, () => unknown>([
    ["notetaker.captions", captions],
    ["notetaker.roster", () => ROSTER],
  ]).get(question.prompt);
  if (!seen || !question.image) return yield* scriptedResponder(question);
  yield JSON.stringify(seen());
  return { type: "done", stop: "end", usage: usageOf("", "") };
};
const { gateway, launchSignedIn } = await beginJourney({ paceMs: 0, responder });

describe.runIf(gateway.speech.canSpeak && gateway.speech.canHear)("a call with live cues", () => {
  let app: RunningApp;
  const inPage = (code: string) => app.evaluate("index.html", code);
  const untilSeen = (page: string, code: string) => app.waitFor(page, code);

  beforeAll(async () => {
    for (const { text } of [...CALL, ...RESUMED]) gateway.speech.expect(text);
    const sounds = await soundsOf(CALL);
    const env = { OTTERVALE_NATIVE_AUDIO: "1", OTTERVALE_STT: "hosted-batch" };
    app = await launchSignedIn({ platform: "darwin", scene: "meeting", env });
    await untilSeen("index.html", "ov.onboardingFinish().then(({ ok }) => ok)");
    await inPage("ov.settingsSet({ nativeMicCapture: true, meetingCues: true })");
    writeFileSync(app.systemSound, toWav(sounds.them));
    writeFileSync(app.microphone, toWav(sounds.you));
  });
  afterAll(() => app.quit());

  /** No cue comes while the reminder to tell everyone is up. A press counts once the card could be read. */
  async function answerReminder(): Promise<void> {
    const button = '[data-action="nt-consent-known"]';
    await untilSeen("overlay.html", `document.querySelector('${button}')`);
    const isThere = () => app.evaluate("overlay.html", `!!document.querySelector('${button}')`);
    while (await isThere()) {
      await app.clickOn("overlay.html", button);
      await setTimeout(1000);
    }
  }

  test("a pause brings a line, a question brings an answer, and both use what was said", async () => {
    await inPage("window.turns = []; ov.on('speech:turn', (turn) => turns.push(turn)), 0");
    await inPage("ov.listenToggle(true)");
    await (await sitDown(app.desktop, { app })).clickOn("Join now");
    // The line goes by itself, so the wait for it begins first.
    const [line] = await Promise.all([
      untilSeen("overlay.html", "document.querySelector('.moxel-cue')?.textContent"),
      answerReminder(),
    ]);
    expect(line).toMatch(/^Come back to this, “.+”$/);
    await app.look(picture("live-cues-line"));

    await expect.poll(app.output).toMatch(/\[stage\] \+\d captions/);
    // One at a time: a busy computer joins two sentences of one side.
    for (const { name, text } of RESUMED) {
      const { them } = await soundsOf([{ channel: "them", text }]);
      writeFileAtomicSync(app.systemSound, toWav(them));
      const turn = `turns.find((turn) => turn.text === ${JSON.stringify(text)})`;
      expect(await untilSeen("index.html", `${turn} && [${turn}.screenName]`)).toEqual([name]);
    }
    const shown = `document.querySelector(".talk-turn:last-child .talk-answer.is-over")?.textContent`;
    expect(await untilSeen("index.html", shown)).toBe(ANSWER);
    await inPage("document.querySelector('#tab-notes').click()");
    await inPage("document.querySelector('#nt-tab-transcript').click()");
    await app.photograph("index.html", picture("live-cues-names"));
    // A tile was found on the screen. Where the call's window is may be read later than its people.
    await expect.poll(app.output).toMatch(/\[stage\] .*\dnames/);
    await inPage("document.querySelector('#tab-ask').click()");
    await app.photograph("index.html", picture("live-cues-brief"));
    await expect.poll(app.output).toContain("[brain] digest refreshed");

    await inPage("ov.answerAsk({ feature: 'ask', text: 'What did we agree?' }), 0");
    await expect.poll(() => toldOfCall).toMatch(/We agreed to ship[^]*\nMe: I will write/);

    await inPage("ov.listenToggle(false)");
    await untilSeen("overlay.html", "!document.querySelector('.moxel-cue')");
  });
});
