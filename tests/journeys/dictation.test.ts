import { rmSync } from "node:fs";
import { availableParallelism, loadavg } from "node:os";
import { beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { type AtDesk, sitDown } from "#dev/driver/at-desk.ts";
import type { RunningApp } from "#dev/driver/launch.ts";
import { pressInLaunched } from "./at-card.ts";
import { beginJourney, intoMicrophone, picture, SOMEBODY, untilKeysWork } from "./journey.ts";

// The user holds a chord and speaks, and the words appear in the frontmost app.

const { gateway, launchSignedIn, newFolder } = await beginJourney({ paceMs: 0 });
const folder = newFolder();
let app: RunningApp;
let hands: AtDesk;

/** Each start brings its own desktop. */
async function start(): Promise<void> {
  app = await launchSignedIn({ platform: "darwin", scene: "evening", data: folder });
  hands = await sitDown(app.desktop, { app, microphone: app.microphone });
  await untilKeysWork(app, hands);
}
beforeAll(start);

const noteStands = async () => (await app.desktop.call("readField"))?.value;
const TYPED = `new Promise((done) => ov.on("dictation:injected", done))`;

test("speech during a hold is cleaned up and typed at the cursor", async ({ skip }) => {
  skip(!gateway.speech.canSpeak || !gateway.speech.canHear, "no speech on this computer");
  const heard = "um tell the the caretaker I am late";
  gateway.speech.expect(heard);
  intoMicrophone(app, heard);
  await app.evaluate(
    "index.html",
    `ov.dictationAddSnippet({ trigger: "caretaker", expansion: "caretaker, Mr Holm," })`,
  );
  await vi.waitUntil(noteStands); // a new user's setup comes first
  const before = await noteStands();
  await hands.hold("dictation", async () => {
    await app.evaluate("index.html", TYPED);
  });
  await app.look(picture("dictation"));
  await expect.poll(noteStands).toBe(`${before} Tell the caretaker, Mr Holm, I am late.`);
});

test("a breath ends no sentence, and “new line” begins a line", async ({ skip }) => {
  skip(!gateway.speech.canSpeak, "no speech on this computer");
  const said = ["Bring it to the.", "Smith family.", "New line.", "See you at noon."];
  const hear = vi.spyOn(gateway.speech, "hear").mockImplementation(async () => said.shift() ?? "");
  onTestFinished(() => hear.mockRestore());
  const before = await noteStands();
  intoMicrophone(app, "bring it to the family", { times: said.length });
  await hands.hold("dictation", () => expect.poll(() => said).toEqual([]));
  await expect.poll(noteStands).toBe(`${before} Bring it to the Smith family.\nSee you at noon.`);
  await app.look(picture("dictation-breath"));
});

test("words that end a running walkthrough are not typed into the note", async ({ skip }) => {
  skip(!gateway.speech.canSpeak || !gateway.speech.canHear, "no speech on this computer");
  const before = await noteStands();
  await app.evaluate(
    "index.html",
    `ov.moxelSessionStart({ goal: "Press New Draft, then Shot list" })`,
  );
  gateway.speech.arrange("Stop walkthrough.");
  intoMicrophone(app, "stop walkthrough");
  const isOver = `ov.moxelSessionList().then(({ sessions: [{ status }] }) => status === "done")`;
  await hands.hold("dictation", async () => {
    await app.waitFor("index.html", isOver);
  });
  expect(await noteStands()).toBe(before);
});

test("a hold without a microphone ends at once and says why", async () => {
  rmSync(app.microphone);
  await app.evaluate(
    "index.html",
    `ov.on("dictation:state", ({ phase }) => (window.lastPhase = phase)), 0`,
  );
  await hands.hold("dictation", async () => {
    await app.waitFor("overlay.html", "/reach a microphone/.test(document.body.innerText)");
    expect(await app.evaluate("index.html", "lastPhase")).toBe("idle");
    await app.look(picture("dictation-no-microphone"));
  });
});

test("a quit waits for the words that were dictated just before it", async ({ skip }) => {
  skip(!gateway.speech.canSpeak || !gateway.speech.canHear, "no speech on this computer");
  const [load = 0] = loadavg();
  skip(load > 2 * availableParallelism(), "so busy that typing takes longer than a quit waits");
  gateway.speech.arrange("See you on Friday."); // on a busy computer, recognition outlasts the quit
  gateway.faults.arrange({ route: "/v1/transcribe", delayMs: 300 });
  intoMicrophone(app, "see you on Friday");
  await hands.hold("dictation", 5000);
  const quitting = app.quit();
  await vi.waitUntil(async () => String(await noteStands()).includes("Friday"));
  await quitting;
  await start();
});

test("words that a quit could not wait for are typed after the next start", async ({ skip }) => {
  skip(!gateway.speech.canSpeak, "no speech on this computer");
  const said = "The keys are under the mat.";
  const recognition = vi.spyOn(gateway.speech, "hear").mockReturnValue(new Promise(() => {}));
  intoMicrophone(app, said);
  await app.evaluate(
    "index.html",
    `ov.on("dictation:state", ({ phase }) => (window.isHeard ||= phase === "recording")), 0`,
  );
  await hands.hold("dictation", async () => {
    await app.waitFor("index.html", "window.isHeard");
  });
  await app.quit();
  recognition.mockResolvedValue(said);
  await start();
  await app.waitFor("overlay.html", "document.body.innerText.includes('I still have the words')");
  await app.look(picture("dictation-after-quit"));
  const before = await noteStands();
  await pressInLaunched(app, "refusal-type-kept");
  await expect.poll(noteStands).toBe(`${before} ${said}`);
});

test("words that could not be typed survive a sign-out, and are offered to nobody else", async ({
  skip,
}) => {
  skip(!gateway.speech.canSpeak, "no speech on this computer");
  const said = "The cake is in the oven.";
  const offer = "document.body.innerText.includes('I still have the words')";
  const signIn = async (address: string) => {
    await app.evaluate("index.html", `ov.authEmailStart("${address}")`);
    const code = gateway.accounts.mails.at(-1)?.code ?? "";
    await app.evaluate("index.html", `ov.authEmailVerify("${address}", "${code}")`);
  };
  gateway.faults.arrange({ route: "/v1/transcribe", cut: true, times: 100 });
  intoMicrophone(app, said);
  await hands.hold("dictation", async () => {
    await app.waitFor("overlay.html", "document.body.innerText.includes('I kept your words')");
  });
  await app.look(picture("dictation-kept"));
  await app.evaluate("index.html", "ov.authSignOut()");
  await app.waitFor("overlay.html", "!document.body.innerText.includes('I kept your words')");
  gateway.faults.clear();
  vi.spyOn(gateway.speech, "hear").mockResolvedValue(said);

  await signIn("grace@ottervale.example");
  await app.skipTime(60_000);
  await app.look(picture("dictation-other-account"));
  await app.evaluate("overlay.html", "new Promise((done) => setTimeout(done, 500))"); // it would have come by now
  expect(await app.evaluate("overlay.html", offer)).toBe(false);
  await app.evaluate("index.html", "ov.authSignOut()");

  await signIn(SOMEBODY);
  await app.waitFor("overlay.html", offer);
  await app.look(picture("dictation-after-sign-out"));
  const before = await noteStands();
  await pressInLaunched(app, "refusal-type-kept");
  await expect.poll(noteStands).toBe(`${before} ${said}`);
});

test("snippets survive a restart", async () => {
  // The first test has added one, and the app has been started anew since.
  expect(await app.waitFor("index.html", "ov.dictationSnippets()")).toEqual({
    ok: true,
    snippets: { caretaker: "caretaker, Mr Holm," },
  });
});
