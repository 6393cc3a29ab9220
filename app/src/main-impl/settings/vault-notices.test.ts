import { mkdirSync, rmSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { listKept, writeNote } from "#main/services/vault-recovery/kept-vault.ts";
import type { CardWish } from "#main/notch/notch-helper/card-rules.ts";
import type { CardAnswer } from "#main/overlay/card-surface/events.ts";
import { tellVaultKept } from "./vault-notices.ts";

const folder = testFolder();
const NAME = "kept-20260101-090000";

function started({ notchMode = true, signedIn = false, offer = false, told = false } = {}) {
  mkdirSync(folder(NAME), { recursive: true });
  writeNote(folder(NAME), { v: 1, why: "locked", ...(told && { told }) });
  const shown: CardWish[] = [];
  let press = (_answer: CardAnswer) => {};
  const restarts = vi.fn<() => void>();
  const send = vi.fn<(channel: string, payload: unknown) => void>();
  const keptVault = { kept: false, back: false, offer: offer ? NAME : null };
  const root = {
    dataFolder: folder(),
    clock: createTestClock(),
    state: { notchMode },
    restart: restarts,
    account: { auth: { status: () => ({ signedIn }) } },
    keptVault,
    send,
    cards: {
      card: (wish: CardWish) => shown.push(wish) > 0,
      onCardAnswer: (_ids: readonly string[], hear: typeof press) => void (press = hear),
    },
  } as unknown as Parameters<typeof tellVaultKept>[0];
  return {
    tell: () => tellVaultKept(root),
    buttons: () => shown.map(({ actions = [] }) => actions.map(({ id }) => id)),
    press: (id: string) => press({ id, source: "tap", toggles: {} }),
    note: () => listKept(folder())[0]?.note,
    keptVault,
    restarts,
    send,
  };
}

test.each([
  { at: "the notch", o: {}, line: null, buttons: [["vault-sign-in"]] },
  { at: "the notch, signed in", o: { signedIn: true }, line: "app.vault-kept-signed-in" },
  { at: "the window", o: { notchMode: false }, line: "app.vault-kept" },
])("at $at, reports set-aside data once", ({ o, line, buttons = [] }) => {
  const app = started(o);
  expect(app.tell()).toBe(line);
  expect(app.buttons()).toEqual(buttons);
  expect(app.tell()).toBeNull();
});

test("restores recovered data on a yes, and postpones it on a no", () => {
  const asked = started({ told: true, offer: true });
  expect(asked.tell()).toBeNull();
  expect(asked.buttons()).toEqual([["vault-bring-back", "vault-not-now"]]);
  asked.press("vault-not-now");
  expect(asked.note()).toMatchObject({ notNowAt: expect.any(String) });
  asked.press("vault-bring-back"); // too late
  expect(asked.restarts).not.toHaveBeenCalled();

  const again = started({ told: true, offer: true });
  again.tell();
  again.press("vault-bring-back");
  expect(again.note()).toMatchObject({ back: true });
  expect(again.restarts).toHaveBeenCalledOnce();
});

test("a choice that cannot be saved is reported, and the offer stays for Settings", () => {
  const app = started({ told: true, offer: true });
  app.tell();
  rmSync(folder(NAME, "kept.json"));
  mkdirSync(folder(NAME, "kept.json"));
  app.press("vault-bring-back");
  expect(app.restarts).not.toHaveBeenCalled();
  expect(app.keptVault.offer).toBe(NAME);
  expect(app.send.mock.calls).toEqual([
    ["notice", { message: expect.stringMatching(/^Couldn’t bring/), kind: "warning" }],
  ]);
});
