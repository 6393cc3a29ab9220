import { mkdirSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestSecureStore, testSettingsDeps } from "#dev/test-kit/settings.ts";
import { createTickCoordinator } from "#main/app/tick-coordinator.ts";
import { LOCAL } from "#main/services/settings/namespaces.ts";
import { createSettingsStore } from "#main/services/settings/store.ts";
import { createAccountMoves } from "../core/account-moves.ts";
import { createSavedSpeech, LOST_AT_QUIT, saveForSpeaker } from "./saved-speech.ts";
import { PROBLEMS } from "./problems.ts";

const folder = testFolder();
const ADA = "a".repeat(32);
const BOB = "b".repeat(32);

/** Ada is signed in. `said` is what the dictation has not typed yet. */
function setUp({ canSeal = true } = {}) {
  const settings = createSettingsStore(testSettingsDeps(folder()));
  let signedIn = ADA;
  settings.useAccountNamespace(ADA);
  const moves = createAccountMoves();
  const clock = createTestClock();
  const tick = createTickCoordinator(1000, { clock });
  tick.start();
  const said: string[] = [];
  const offered: string[] = [];
  const told: string[] = [];
  const quits: (() => unknown)[] = [];
  const store = { ...createTestSecureStore("ada"), isEncryptionAvailable: () => canSeal };
  saveForSpeaker({
    ...moves,
    clock,
    tick,
    settings,
    saved: createSavedSpeech(store, () => settings.currentAccountDir() ?? folder()),
    dictation: {
      takeUntyped: () => said.splice(0).map((words) => Buffer.from(words)),
      forgetDictated: () => void (said.length = 0),
      offerUntyped: (pcm) => void offered.push(...pcm.map(String)),
    },
    isSignedIn: true,
    canOffer: () => signedIn !== LOCAL && settings.currentAccountNamespace() === signedIn,
    tell: (message) => void told.push(message),
    send(_channel: string, payload?: unknown) {
      told.push(Object(payload).message);
    },
    onStartup: (_moment, task) => void task(),
    onQuit: (_step, task) => void quits.push(task),
  });
  return {
    said,
    offered,
    told,
    folder: settings.currentAccountDir() ?? folder(),
    quit: () => quits.forEach((task) => task()),
    files: () => readdirSync(folder(), { recursive: true, encoding: "utf8" }),
    /** With `isRefused`, the disk keeps the previous account's folder open. */
    async moveTo(account: string, { isRefused = false } = {}) {
      signedIn = account;
      if (settings.currentAccountNamespace() !== account) {
        moves.runAccountMoves("leaving");
        if (isRefused) return;
        settings.useAccountNamespace(account);
        moves.runAccountMoves("enter");
      }
      await clock.advance(2000);
    },
  };
}

test("words left at a sign-out are offered to the same account, once, and to no other", async () => {
  const it = setUp();
  it.said.push("ask Priya", "she knows it");
  await it.moveTo(LOCAL);
  await it.moveTo(BOB);
  it.said.push("water the plants");
  await it.moveTo(LOCAL);
  expect(it.offered).toEqual([]);
  await it.moveTo(ADA);
  await it.moveTo(LOCAL);
  await it.moveTo(ADA);
  expect(it.offered).toEqual(["ask Priya", "she knows it"]);
});

test("the next speaker's words stay out of an account's folder that could not be closed", async () => {
  const it = setUp();
  it.said.push("ask Priya");
  await it.moveTo(LOCAL, { isRefused: true });
  it.said.push("water the plants");
  await it.moveTo(BOB, { isRefused: true });
  expect(it.said).toEqual(["water the plants"]); // still in memory, for Bob
  it.quit();
  await it.moveTo(BOB);
  await it.moveTo(ADA);
  expect(it.offered).toEqual(["ask Priya"]);
});

test("an account that returns to its folder, which was never closed, is offered its words every time", async () => {
  const it = setUp();
  for (const words of ["ask Priya", "she knows it"]) {
    it.said.push(words);
    await it.moveTo(LOCAL, { isRefused: true });
    await it.moveTo(ADA);
  }
  expect(it.offered).toEqual(["ask Priya", "she knows it"]);
});

test("words that can't be sealed at a sign-out are not written, and the user is told", async () => {
  const it = setUp({ canSeal: false });
  await it.moveTo(LOCAL);
  await it.moveTo(ADA);
  expect(it.told).toEqual([]); // nothing was said
  it.said.push("ask Priya");
  await it.moveTo(LOCAL, { isRefused: true });
  expect(it.told).toEqual([]); // the previous account's cards are still to be taken down
  await it.moveTo(LOCAL);
  expect(it.told).toEqual([PROBLEMS.notKept]);
  expect(it.files().filter((file) => file.includes("untyped"))).toEqual([]);
});

test.each([
  { name: "could not be sealed", canSeal: false },
  { name: "could not be written", canSeal: true },
])(
  "the next start tells once of words that a quit lost because they $name",
  async ({ canSeal }) => {
    const quitting = setUp({ canSeal });
    await quitting.moveTo(ADA);
    if (canSeal) mkdirSync(join(quitting.folder, "dictation-untyped")); // no file can take its place
    quitting.said.push("ask Priya");
    quitting.quit();
    quitting.quit(); // a log-off saves before the quit does
    const told = [];
    for (let start = 1; start <= 2; start += 1) {
      const next = setUp();
      await next.moveTo(ADA);
      told.push(next.told);
      next.quit(); // with nothing to save
    }
    expect([quitting.told, ...told]).toEqual([[], [LOST_AT_QUIT], []]);
  },
);

test("words that can't be added leave those that were saved before", () => {
  const path = folder();
  const store = createTestSecureStore("ada");
  const saved = createSavedSpeech(store, () => path);
  saved.save([Buffer.from("ask Priya")]);
  const full = createSavedSpeech(
    {
      ...store,
      encryptString() {
        throw new Error("no space left");
      },
    },
    () => path,
  );
  expect(full.save([Buffer.from("she knows it")])).toBe(false);
  expect(saved.take().map(String)).toEqual(["ask Priya"]);
});
