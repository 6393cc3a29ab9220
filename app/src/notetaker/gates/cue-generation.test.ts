/*
 * Pins which reason wins when several would keep a cue quiet, and how an error is sorted into
 * rate, failed or silent.
 */
import { expect, test } from "vitest";
import { cueFailureNotice, type CueFacts, shouldSkipCueGeneration } from "./cue-generation.ts";

/**
 * One cue is left below the cap. The spend already equals its cap, yet nothing blocks, because
 * spend counts only when metered is true.
 */
const READY: CueFacts = {
  hasCuesEngine: true,
  cueRunInFlight: false,
  mainBusy: false,
  cueCount: 399,
  cueMaxPerSession: 400,
  metered: false,
  cueSpendUsd: 5,
  cueSessionSpendCapUsd: 5,
  idle: false,
};

test.each([
  { change: {}, skip: "" },
  { change: { metered: true }, skip: "spend-cap" },
  { change: { cueCount: 400, cueRunInFlight: true }, skip: "cue-in-flight" },
  { change: { cueCount: 400, mainBusy: false }, skip: "session-cap" },
  { change: { idle: true }, skip: "idle" },
])("with $change it answers “$skip”", ({ change, skip }) => {
  expect(shouldSkipCueGeneration({ ...READY, ...change })).toBe(skip);
});

// A pending session or an abort gives null even if the message says 429. Port 14290 is no rate
// limit, because 429 must stand alone as a number.
test.each([
  { error: Object.assign(new Error("429"), { code: "session_pending" }), notice: null },
  { error: new DOMException("", "AbortError"), notice: null },
  { error: "Request ABORTED", notice: null },
  { error: new Error("TOO MANY REQUESTS"), notice: "rate" },
  { error: Object.assign(new Error("Wait"), { status: 429 }), notice: "rate" },
  { error: "fetch failed on port 14290", notice: "failed" },
])("tells of $error: $notice", ({ error, notice }) => {
  expect(cueFailureNotice(error)).toBe(notice);
});
