import { writeFileSync } from "node:fs";
import { afterAll, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { synthesize, VOICE_RATE } from "#dev/gateway/voice.ts";
import type { RunningApp } from "#dev/driver/launch.ts";
import { toWav } from "#main/audio/pcm.ts";
import { resamplePcm16 } from "#main/audio/resample.ts";
import { pressInLaunched } from "./at-card.ts";
import { CALL, soundsOf } from "./call-sounds.ts";
import { beginJourney, intoMicrophone, picture, SOMEBODY } from "./journey.ts";

// The Mac captures both sides of a call natively, so this recording does not depend on Chromium's audio.
const RATE = 16_000;

const { gateway, launchSignedIn, newFolder } = await beginJourney({ paceMs: 0 });
const hasSpeech = gateway.speech.canSpeak && gateway.speech.canHear;

const SILENCE = toWav(Buffer.alloc(RATE));

/** The voice begins after a second. */
async function spoken(text: string): Promise<Buffer> {
  const voice = resamplePcm16(await synthesize(text), VOICE_RATE, RATE);
  return Buffer.concat([Buffer.alloc(2 * RATE), voice]);
}

/** Records what the main window is told. */
const RECORD = `
  Object.assign(window, { turns: [], states: [], recaps: [], transcripts: [], heardMs: 0 });
  window.said = () =>
    turns.toSorted((a, b) => a.startedAt - b.startedAt).map(({ channel, text }) => ({ channel, text }));
  ov.on("speech:turn", (turn) => turns.push(turn));
  ov.on("listen:state", (state) => states.push(state));
  ov.on("notes:auto-recap", (recap) => recaps.push(recap));
  ov.on("moxel:talk:audio-chunk", ({ seq }) => (window.heardMs = (seq + 1) * 30));
  ov.on("moxel:talk:transcript", ({ transcript }) => transcripts.push(transcript)), 0`;
const FORGET = `Object.assign(window, { turns: [], states: [], recaps: [], heardMs: 0 }), 0`;

describe.runIf(hasSpeech)("a call on the Mac", () => {
  const data = newFolder();
  const env = { OTTERVALE_NATIVE_AUDIO: "1", OTTERVALE_STT: "hosted-batch" };
  let app: RunningApp;
  let sounds: Awaited<ReturnType<typeof soundsOf>>;
  const inPage = (code: string) => app.evaluate("index.html", code);
  const untilPage = (code: string) => app.waitFor("index.html", code);

  beforeAll(async () => {
    for (const text of [...CALL.map((it) => it.text), "Take notes."]) gateway.speech.expect(text);
    sounds = await soundsOf(CALL);
    app = await launchSignedIn({ platform: "darwin", data, env });
    await untilPage("ov.onboardingFinish().then(({ ok }) => ok)");
    await inPage(RECORD);
    await inPage("ov.settingsSet({ nativeMicCapture: true })");
    writeFileSync(app.systemSound, toWav(sounds.them));
  });
  beforeEach(() => inPage(FORGET));
  afterAll(() => app.quit());

  /** The newest is not always the first in the list: a test moves an earlier run's clock forward. */
  const savedTranscripts = () =>
    inPage(`ov.sessionList()
      .then((all) => Promise.all(all.map(({ id }) => ov.sessionLoad(id))))
      .then((all) => all.map((it) => it?.transcript.map(({ text }) => text)))`);

  test("its words reach the page without the echo, and its summary comes although sleep broke off the request", async () => {
    writeFileSync(app.microphone, toWav(sounds.you));
    gateway.faults.arrange({ route: "/v1/chat", cut: true, times: 1000 });
    expect(await inPage("ov.listenToggle(true)")).toBe(true);
    await untilPage(`turns.length >= ${CALL.length}`);
    expect(await inPage("said()")).toEqual(CALL);
    expect(await inPage("ov.listenToggle(false)")).toBe(false);
    await expect.poll(() => app.output()).toContain("no summary was written");
    gateway.faults.clear();
    await app.desktop.call("power", "resume"); // the computer wakes
    await app.skipTime(30_000);
    const [recap] = Object(await untilPage("recaps.length > 0 && recaps"));
    expect(recap.notes).toContain("- I will write the release notes by Thursday.");
    expect(await inPage("states")).toEqual([
      { active: true, tier: "hosted", fresh: true, id: recap.id },
      { active: false },
    ]);
    const saved = `ov.sessionLoad("${recap.id}").then(({ aiNotes }) => aiNotes)`;
    expect(await inPage(saved)).toBe(recap.notes);
    expect(await inPage(`ov.meetingAsk({ question: "Who writes the release notes?" })`)).toEqual({
      ok: true,
      answer: "Me: I will write the release notes by Thursday.",
    });
  });

  test("a start without credits keeps the last call, on the page and for questions", async () => {
    const { id } = gateway.accounts.accountOf(SOMEBODY);
    gateway.ledger.setLimit(id, 0);
    await inPage("ov.listenToggle(true)");
    await untilPage("states.length === 2");
    gateway.ledger.setLimit(id, 100_000);
    expect(await inPage("states.at(-1)")).toEqual({ active: false, wipe: true, isRefused: true });
    expect(await inPage("ov.ntTranscriptGet().then((turns) => turns.length)")).toBe(CALL.length);
    const shown = `document.getElementById("notes-ai").textContent`;
    expect(await inPage(shown)).toContain("I will write the release notes by Thursday.");
  });

  test("a spoken order starts it", async () => {
    const said = CALL.slice(0, 2);
    const { them, you } = await soundsOf(said);
    writeFileSync(app.systemSound, toWav(them));
    intoMicrophone(app, "Take notes.");
    await inPage(`moxel.devTap("talk:hold")`);
    await untilPage("heardMs > 4000");
    // The notes may begin at once, and play the microphone's file from its beginning.
    writeFileSync(app.microphone, toWav(you));
    await inPage(`moxel.devTap("talk:release:4000")`);
    await untilPage(`transcripts.includes("Take notes.")`);
    await untilPage(`turns.length >= ${said.length}`);
    expect(await inPage("said()")).toEqual(said);
    await inPage("ov.listenToggle(false)");
  });

  test("the shortcut starts it, and the microphone comes back from the talk keys", async () => {
    const words = "I will call the three big customers.";
    for (const file of [app.microphone, app.systemSound]) writeFileSync(file, SILENCE);
    await inPage(`moxel.devTap("notetaker")`);
    await untilPage(`states.at(-1)?.active`);
    const { visible } = (await app.windows()).find(({ page }) => page.includes("index.html")) ?? {};
    expect(visible).toBe(true);
    await inPage(`moxel.devTap("talk:hold")`);
    await untilPage("heardMs > 300");
    // The microphone's file plays from its beginning at every start.
    writeFileSync(app.microphone, toWav(await spoken(words)));
    await inPage(`moxel.devTap("talk:release:90")`);
    await untilPage(`turns.some(({ text }) => text === "${words}")`);
  });

  test("what was said survives a crash in the middle of a call", async () => {
    const saved = `ov.sessionList().then(([newest]) => ov.sessionLoad(newest?.id ?? ""))
      .then((it) => it?.transcript.map(({ text }) => text))`;
    const before = await untilPage(`${saved}.then((it) => it?.length === 1 && it)`);
    process.kill(app.pid ?? 0, "SIGKILL");
    await app.ended;
    app = await launchSignedIn({ platform: "darwin", data, env });
    expect(await inPage(saved)).toEqual(before);
  });

  test("a quit in the middle of a sentence waits for its words", async () => {
    const words = "Nobody has written this down yet.";
    gateway.speech.arrange(words);
    await inPage(`window.loud = 0, ov.on("audio:them-level", (level) => (loud += level > 0.1)), 0`);
    writeFileSync(app.microphone, SILENCE);
    // Long enough for a busy computer, which tells fewer levels a second.
    const sentence = await spoken("and nobody has written it down ".repeat(9));
    writeFileSync(app.systemSound, toWav(sentence));
    await inPage("ov.listenToggle(true)");
    await untilPage("loud > 10"); // much less than that is taken for a noise
    // A busy computer keeps the page from saving at once.
    const stall = "for (const end = Date.now() + 2000; Date.now() < end; );";
    await inPage(`ov.on("speech:turn", () => { ${stall} }), 0`);
    await app.quit();
    app = await launchSignedIn({ platform: "darwin", data, env });
    expect(await savedTranscripts()).toContainEqual([words]);
  });

  test("the last words of a call are in its notes, though its account is signed out elsewhere right after them", async () => {
    const words = "I will call the three big customers.";
    writeFileSync(app.systemSound, SILENCE);
    writeFileSync(app.microphone, toWav(await spoken(words)));
    await inPage(RECORD);
    await inPage("ov.listenToggle(true)");
    await untilPage("turns.length > 0");
    gateway.faults.arrange({ route: "/v1/usage", refuse: "token_expired" });
    gateway.faults.arrange({ route: "/v1/auth/refresh", refuse: "session_revoked" });
    await inPage("ov.authUsage()");
    await untilPage("ov.authStatus().then(({ signedIn }) => !signedIn)");

    await inPage(`ov.authEmailStart("${SOMEBODY}")`);
    const { code } = gateway.accounts.mails.at(-1) ?? expect.fail("no mail");
    await inPage(`ov.authEmailVerify("${SOMEBODY}", "${code}")`);
    expect(await savedTranscripts()).toContainEqual([words]);
  });

  test("a call whose account is signed out elsewhere tells that its last words may be missing", async () => {
    writeFileSync(app.microphone, toWav(sounds.you));
    gateway.faults.arrange({ route: "/v1/transcribe", refuse: "token_expired" });
    gateway.faults.arrange({ route: "/v1/auth/refresh", refuse: "session_revoked" });
    await inPage("ov.listenToggle(true)");
    await untilPage("ov.authStatus().then(({ signedIn }) => !signedIn)");
    const isTold = `document.body.innerText.includes("They may miss the last words of your call.")`;
    await app.waitFor("overlay.html", isTold);
    await app.look(picture("notetaker-signed-out"));
    // The card that says that the session has ended waits until this one has been read.
    await app.skipTime(12_000);
    await pressInLaunched(app, "refusal-sign-in");
  });
});
