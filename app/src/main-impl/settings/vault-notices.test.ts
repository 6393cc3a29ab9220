/*
 * Runs tellVaultKept against real notes on disk, with a test card desk and mocked restart and
 * send. `started` sets one folder aside and builds the few Core members that are used. A test
 * calls `tell` before `press`, since a button exists only once its card has been asked. Results
 * are read from the returned line, the note on disk and the mocks.
 */
import { mkdirSync, rmSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createTestDesk } from "#dev/test-kit/card-desk.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { listKept, writeNote } from "#main/services/vault-recovery/kept-vault.ts";
import { tellVaultKept } from "./vault-notices.ts";

const folder = testFolder();
const NAME = "kept-20260101-090000";

function started({ notchMode = true, signedIn = false, offer = false, told = false } = {}) {
  mkdirSync(folder(NAME), { recursive: true });
  // Without `told`, spreading `false` adds no key, so `untold` finds this folder and its notice
  // comes before any offer.
  writeNote(folder(NAME), { v: 1, why: "locked", ...(told && { told }) });
  const screen = createTestDesk();
  const restarts = vi.fn<() => void>();
  const send = vi.fn<(channel: string, payload: unknown) => void>();
  // The tests get this same object back, so they can see whether `answered` cleared `offer` or put
  // it back.
  const keptVault = { kept: false, back: false, offer: offer ? NAME : null };
  const root = {
    dataFolder: folder(),
    clock: screen.clock,
    state: { notchMode },
    restart: restarts,
    window: { present() {} },
    account: { auth: { status: () => ({ signedIn }) } },
    keptVault,
    send,
    cards: screen.desk,
  } as unknown as Parameters<typeof tellVaultKept>[0];
  return {
    tell: () => tellVaultKept(root),
    press: screen.press,
    note: () => listKept(folder())[0]?.note,
    keptVault,
    restarts,
    send,
  };
}

// Signed in, the line is returned before any card is tried. With notchMode off, showsCard returns
// false and the line takes the card's place.
test.each([
  { at: "the notch", o: {}, line: null, isOffered: true },
  { at: "the notch, signed in", o: { signedIn: true }, line: "app.vault-kept-signed-in" },
  { at: "the window", o: { notchMode: false }, line: "app.vault-kept" },
])("at $at, reports set-aside data once", ({ o, line, isOffered = false }) => {
  const app = started(o);
  expect(app.tell()).toBe(line);
  expect(app.press("vault-sign-in")).toBe(isOffered);
  expect(app.tell()).toBeNull();
});

test("restores recovered data on a yes, and postpones it on a no", () => {
  const asked = started({ told: true, offer: true });
  expect(asked.tell()).toBeNull();
  expect(asked.press("vault-not-now")).toBe(true);
  expect(asked.note()).toMatchObject({ notNowAt: expect.any(String) });

  const again = started({ told: true, offer: true });
  again.tell();
  again.press("vault-bring-back");
  expect(again.note()).toMatchObject({ back: true });
  expect(again.restarts).toHaveBeenCalledOnce();
});

test("a choice that cannot be saved is reported, and the offer stays for Settings", () => {
  const app = started({ told: true, offer: true });
  app.tell();
  // A folder in place of the note file makes the write fail, so chooseBack reports false and
  // `answered` restores the offer.
  rmSync(folder(NAME, "kept.json"));
  mkdirSync(folder(NAME, "kept.json"));
  app.press("vault-bring-back");
  expect(app.restarts).not.toHaveBeenCalled();
  expect(app.keptVault.offer).toBe(NAME);
  expect(app.send.mock.calls).toEqual([
    ["notice", { message: expect.stringMatching(/^Couldn’t bring/), kind: "warning" }],
  ]);
});
