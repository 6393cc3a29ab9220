import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { testSettingsDeps } from "#dev/test-kit/settings.ts";
import { createSettingsStore } from "#main/services/settings/store.ts";
import { createAccountMoves } from "../core/account-moves.ts";
import { _leaveAccountNamespace, _moveToAccount } from "./switch.ts";
import { createState } from "../state.ts";

const folder = testFolder();
const ADA = "a".repeat(32);
const BOB = "b".repeat(32);

function setUp(asked: "agent-card" | "voice-task" | null = null) {
  const settings = createSettingsStore(testSettingsDeps(folder()));
  const did: unknown[] = [];
  let waiting = asked ? { kind: asked, actionIds: [] } : null;
  const root = {
    ...createAccountMoves(),
    state: createState(),
    send: (channel: string, payload?: unknown) => void did.push([channel, payload]),
    settings,
    overlays: { fleet: { tellOverlay: () => true } },
    cards: {
      cardClear: vi.fn(),
      withdrawQuestion: vi.fn(),
      parts: {
        voiceConsent: {
          pending: () => waiting,
          clear: () => void (waiting = null),
          waitsForPaint: () => false,
          armOnPaint: () => {},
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

test("what is not saved goes into the last account's folder, and then nothing of it is left", () => {
  const { root, did } = setUp();
  _moveToAccount(root, ADA);
  did.length = 0;
  const answer = (root.state.activeRun = new AbortController());
  expect(_moveToAccount(root, BOB)).toBe(true);
  expect(did).toEqual(["leaving aaaaa", "asks bbbbb", "forget bbbbb", "enter bbbbb", changed(2)]);
  expect(answer.signal.aborted).toBe(true);
  did.length = 0;
  expect(_moveToAccount(root, BOB)).toBe(true);
  expect(did).toEqual([]);
});

test("a sign-out with no folder to leave still answers every question no", () => {
  const { root, did, pending } = setUp("agent-card");
  _moveToAccount(root, "local");
  const { accountEpoch } = root.state;
  did.length = 0;
  _leaveAccountNamespace(root, { forget() {} });
  expect(did).toEqual(["asks local", changed(accountEpoch)]);
  expect(pending()).toBeNull();
});

test("the window's own plan is cancelled, and a domain that fails keeps no other from letting go", () => {
  vi.spyOn(console, "error").mockReturnValue();
  const { root, did } = setUp("agent-card");
  root.onAccountMove("leaving", () => {
    throw new Error("the disk is full");
  });
  root.onAccountMove("forget", () => Promise.reject(new Error("gone")));
  expect(_moveToAccount(root, ADA)).toBe(true);
  expect(did).toContainEqual(["agent:card-action", { id: "agent-cancel" }]);
  expect(did.at(-1)).toEqual(changed(1));
});
