import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { testSettingsDeps } from "#dev/test-kit/settings.ts";
import { whileUnreadable } from "#dev/test-kit/unreadable.ts";
import { createSettingsStore } from "#main/services/settings/store.ts";
import { createAccountMoves } from "../core/account-moves.ts";
import { leaveAccountNamespace, moveToAccount, retryLeaving } from "./switch.ts";
import { createState } from "../state.ts";

const folder = testFolder();
const ADA = "a".repeat(32);
const BOB = "b".repeat(32);

function setUp(asked: "agent-card" | "voice-task" | null = null) {
  const settings = createSettingsStore(testSettingsDeps(folder()));
  const did: unknown[] = [];
  let waiting = asked && { kind: asked, actionIds: [], armedAt: 0, expiresAt: null };
  const root = {
    ...createAccountMoves(),
    state: createState(),
    send: (channel: string, payload?: unknown) => void did.push([channel, payload]),
    settings,
    overlays: { fleet: { tellOverlay: () => true } },
    cards: {
      withdrawQuestions: vi.fn(),
      parts: {
        voiceConsent: {
          pending: () => waiting,
          clear: () => void (waiting = null),
        },
      },
    },
  };
  for (const moment of ["enter", "forget", "asks", "leaving"] as const) {
    root.onAccountMove(moment, () => did.push(`${moment} ${nameOf()}`));
  }
  const nameOf = () => settings.currentAccountNamespace()?.slice(0, 5);
  return { root, did, pending: () => waiting };
}
const changed = (epoch: number) => ["auth:changed", { epoch }];

test("saves into the previous account's folder, then forgets that account", () => {
  const { root, did } = setUp();
  moveToAccount(root, ADA);
  did.length = 0;
  const answer = (root.state.activeRun = new AbortController());
  expect(moveToAccount(root, BOB)).toBe(true);
  expect(did).toEqual(["leaving aaaaa", "asks bbbbb", "forget bbbbb", "enter bbbbb", changed(2)]);
  expect(answer.signal.aborted).toBe(true);
  did.length = 0;
  expect(moveToAccount(root, BOB)).toBe(true);
  expect(did).toEqual([]);
});

test("a sign-out with no folder to leave still declines every question and ends the answer", () => {
  const { root, did, pending } = setUp("agent-card");
  moveToAccount(root, "local");
  const { accountEpoch } = root.state;
  const answer = (root.state.activeRun = new AbortController());
  did.length = 0;
  leaveAccountNamespace(root, { forget() {} });
  expect(did).toEqual(["asks local", changed(accountEpoch)]);
  expect(pending()).toBeNull();
  expect(answer.signal.aborted).toBe(true);
});

test("a sign-out that the disk refused is repeated, and leaves a new user's settings alone", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const { root, did } = setUp();
  retryLeaving(root);
  expect(root.settings.currentAccountNamespace()).toBeNull(); // nobody has signed in yet
  moveToAccount(root, ADA);
  await whileUnreadable(folder("user-data", "accounts", "index.json"), () => {
    leaveAccountNamespace(root, { forget() {} });
    retryLeaving(root);
  });
  expect(root.settings.setSettings({ userName: "Bob" })._writeError).toBe("settings-unreadable");
  did.length = 0;
  retryLeaving(root);
  retryLeaving(root);
  expect(did).toEqual([
    "leaving undefined",
    "asks local",
    "forget local",
    "enter local",
    changed(2),
  ]);
  expect(root.settings.setSettings({ userName: "Bob" })).toMatchObject({ userName: "Bob" });
});

test("declines every question, and runs the remaining steps when one fails", () => {
  vi.spyOn(console, "error").mockReturnValue();
  const { root, did } = setUp("agent-card");
  root.onAccountMove("leaving", () => {
    throw new Error("the disk is full");
  });
  root.onAccountMove("forget", () => Promise.reject(new Error("gone")));
  expect(moveToAccount(root, ADA)).toBe(true);
  expect(root.cards.withdrawQuestions).toHaveBeenCalledOnce();
  expect(did.at(-1)).toEqual(changed(1));
});
