import { beforeEach, expect, test } from "vitest";
import { createOffers, MIN_DWELL_MS, OFFER_TTL_MS, type Offers } from "./offers.ts";

const planHash = "a".repeat(64);
const plan = { runId: "edit-1", planHash, credits: 12 };
const run = { state: "awaiting-approval", planHash, credits: 12 };
const asking = { frameOk: true, windowId: 7, visible: true, focused: true, run };
let time: number;
let offers: Offers;
let token: string;
beforeEach(() => {
  time = 1000;
  offers = createOffers({ now: () => time });
  token = offers.issue({ ...plan, windowId: 7 });
  offers.painted(token, asking);
  time += MIN_DWELL_MS;
});

test("a price that was read can be agreed to once", () => {
  expect(offers.consume(token, asking)).toEqual({ ok: true, ...plan });
  expect(offers.consume(token, asking)).toEqual({ ok: false, why: "unknown-token" });
});

test.each([
  { why: "wrong-frame", given: { frameOk: false } },
  { why: "wrong-window", given: { windowId: 8 } },
  { why: "hidden", given: { visible: false } },
  { why: "unfocused", given: { focused: false } },
  { why: "too-soon", after: -1 },
  { why: "not-waiting", given: { run: { ...run, state: "running" } } },
  { why: "plan-changed", given: { run: { ...run, credits: 13 } } },
])("a refusal as $why leaves the offer", ({ why, given, after = 0 }) => {
  time += after;
  expect(offers.consume(token, { ...asking, ...given })).toEqual({ ok: false, why });
  time -= after;
  expect(offers.consume(token, asking).ok).toBe(true);
});

test("an offer ends with its time, with a change of choice and with the next price", () => {
  offers.stale("edit-1");
  expect(offers.consume(token, asking)).toEqual({ ok: false, why: "stale" });
  time = 1000 + OFFER_TTL_MS + 1;
  expect(offers.consume(token, asking)).toEqual({ ok: false, why: "expired" });
  const next = offers.issue({ ...plan, windowId: 7 });
  expect(offers.consume(next, asking)).toEqual({ ok: false, why: "not-painted" });
  offers.issue({ ...plan, runId: "edit-2", windowId: 7 });
  expect([offers.pending(), offers.painted(next, asking)]).toEqual([
    1,
    { ok: false, why: "unknown-token" },
  ]);
});
