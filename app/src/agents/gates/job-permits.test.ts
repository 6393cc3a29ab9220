/*
 * Checks which single permit, if any, lets a job step go ahead without asking. Each row is turned
 * into a confirm verdict and put to jobDecision twice: first with every permit except the expected
 * one, then with all of them. The first pass must leave the question standing and the second must
 * lower it, so a row fails if its step is tied to the wrong permit or to more than one. A last
 * test holds that a refusal stays a refusal whatever is ticked.
 */
import { expect, test } from "vitest";
import { confirm, covered, deny } from "./cu-action-tier/types.ts";
import type { ConfirmWhy, Permit, TierDetail } from "./cu-action-tier/types.ts";
import { jobDecision, PERMITS } from "./job-permits.ts";

interface Case {
  why: ConfirmWhy;
  detail?: TierDetail;
  /**
   * Null means that the step still asks with all permits ticked, whether permitFor calls it
   * "routine" or "never".
   */
  tick: Permit | null;
}

// The terminal rows reuse reasons that "type" or "submit" covers elsewhere; runsCommand is tested
// first and turns them into "never". For "focus-unknown" the reason alone isn't enough: the "\n"
// in the text makes it a command.
test.each<Case>([
  { why: "effect", detail: { effect: "out" }, tick: "send" },
  { why: "effect", detail: { effect: "out", word: "submit" }, tick: "submit" },
  { why: "effect", detail: { effect: "out", word: "call" }, tick: null },
  { why: "effect", detail: { effect: "out", word: "merge pull request" }, tick: null },
  { why: "effect", detail: { effect: "del" }, tick: "delete" },
  { why: "effect", detail: { effect: "del-forever" }, tick: null },
  { why: "effect", detail: { effect: "agree" }, tick: null },
  { why: "consequential-label", detail: { word: "Publish" }, tick: "send" },
  { why: "consequential-label", detail: { word: "empty trash" }, tick: "delete" },
  { why: "consequential-label", detail: { word: "install" }, tick: null },
  { why: "consequential-notes", detail: { word: "submit" }, tick: "submit" },
  { why: "dialog", detail: { label: "Delete" }, tick: "delete" },
  { why: "dialog", detail: { label: "OK" }, tick: null },
  { why: "paste", tick: "type" },
  { why: "focus-unknown", tick: "type" },
  { why: "type-newline", tick: "type" },
  ...(["type-newline", "submit-key", "paste"] as const).map((why) => ({
    why,
    detail: { bundle: "com.apple.Terminal" },
    tick: null,
  })),
  { why: "focus-unknown", detail: { bundle: "cmd.exe", text: "del pictures\n" }, tick: null },
  { why: "delete-key", tick: "delete" },
  { why: "submit-key", tick: "submit" },
  { why: "undo-beyond-run", tick: null },
  { why: "frame-unverified", tick: null },
  { why: "power-item", tick: null },
])("$why $detail is covered only by the permit $tick", ({ why, detail = {}, tick }) => {
  const asked = confirm(why, detail);
  const others = PERMITS.filter((permit) => permit !== tick);
  // "everything" is no permit, so an unknown name in the list must grant nothing. toBe demands the
  // same verdict object back, not a rebuilt copy.
  expect(jobDecision(asked, [...others, "everything"])).toBe(asked);
  // A covered verdict keeps the old reason in "was" and names the permit used. With a null tick
  // the spread adds nothing, and this value goes unused.
  const run = covered("job-permit", { ...detail, was: why, ...(tick && { permit: tick }) });
  expect(jobDecision(asked, PERMITS)).toEqual(tick ? run : asked);
});

test("no permit overrides a refusal", () => {
  // jobDecision returns any tier but "confirm" before it looks at the permits.
  const refused = deny("money");
  expect(jobDecision(refused, PERMITS)).toBe(refused);
});
