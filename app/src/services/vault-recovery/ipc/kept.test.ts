/*
 * Drives the Settings row's three channels through a test page and checks both the answers and the
 * dependency calls behind them. One helper registers the handlers with dependencies that succeed
 * and no launch offer, so each test overrides only what its case needs.
 */
import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { keptWord } from "../kept-words.ts";
import { type KeptIpcDeps, registerKeptIpc } from "./kept.ts";

/**
 * `over` is spread last and wins, but the returned mocks are the defaults; a test that replaces
 * one must assert on its own.
 */
function setUp(over: Partial<KeptIpcDeps> = {}) {
  const page = createTestChannels();
  const deps = {
    back: vi.fn<(name: string) => boolean>(() => true),
    restart: vi.fn<() => void>(),
    offerTaken: vi.fn<() => void>(),
    notNow: vi.fn<(name: string) => boolean>(() => true),
  };
  registerKeptIpc({
    channels: page.registry,
    fromTrustedFrame: page.fromTrustedFrame,
    platform: "mac",
    words: keptWord,
    locale: "en-GB",
    // The date is formatted in the machine's time zone: 09:00 UTC is 5 January from UTC-9 to
    // UTC+14, but 4 January further west.
    row: () => ({ name: "kept-1", at: "2026-01-05T09:00:00Z" }),
    confirm: async () => true,
    ...deps,
    ...over,
  });
  return { page, ...deps };
}

test("shows the kept set with its date and restores it on confirmation, even if the restart fails", async () => {
  const { page, back } = setUp({
    restart: () => {
      throw new Error("no");
    },
  });
  expect(await page.ask("vault:kept-row")).toMatchObject({
    kind: "kept",
    line: "Set aside on 5 January 2026",
  });
  expect(await page.ask("vault:kept-bring")).toEqual({ ok: true });
  expect(back).toHaveBeenCalledWith("kept-1");
  // Only a launch offer can be put off, and none is set here.
  expect(await page.ask("vault:kept-not-now")).toEqual({ ok: false, reason: "none" });
});

test("shows the launch's offer in the row unless a card shows it, and its button counts as confirmation", async () => {
  const confirm = vi.fn<KeptIpcDeps["confirm"]>();
  // This bare mock resolves to undefined, which would count as a refusal if it were asked.
  const { page, back, offerTaken, notNow } = setUp({ offer: () => "kept-2", confirm });
  expect(await page.ask("vault:kept-row")).toMatchObject({ kind: "offer" });
  expect(await page.ask("vault:kept-bring")).toEqual({ ok: true });
  expect(await page.ask("vault:kept-not-now")).toEqual({ ok: true });
  expect([back.mock.lastCall, notNow.mock.lastCall]).toEqual([["kept-2"], ["kept-2"]]);
  // Once for bringing back, once for putting off.
  expect(offerTaken).toHaveBeenCalledTimes(2);
  expect(confirm).not.toHaveBeenCalled();
  const onCard = setUp({ offer: () => "kept-2", cardSurface: () => true });
  expect(await onCard.page.ask("vault:kept-row")).toMatchObject({ kind: "kept" });
});

// "soon" makes the date formatter throw, which leaves an empty date and therefore no row.
test.each([
  { said: "no", over: { confirm: async () => false }, reason: "cancelled" },
  { said: "nothing kept", over: { row: () => null }, reason: "none" },
  { said: "no date", over: { row: () => ({ name: "k", at: "soon" }) }, reason: "none" },
  { said: "no text", over: { words: () => null }, reason: "none" },
  { said: "a note that cannot be written", over: { back: () => false }, reason: "failed" },
])("$said: $reason, and no restart", async ({ over, reason }) => {
  const { page, restart } = setUp(over);
  expect(await page.ask("vault:kept-bring")).toEqual({ ok: false, reason });
  expect(restart).not.toHaveBeenCalled();
});

test("another frame gets no data and changes nothing", async () => {
  const { page, back } = setUp();
  const other = page.as("overlay");
  // Null is the fallback registered for this channel.
  expect(await other.ask("vault:kept-row")).toBeNull();
  expect(await other.ask("vault:kept-bring")).toEqual({ ok: false, reason: "refused" });
  expect(back).not.toHaveBeenCalled();
});
