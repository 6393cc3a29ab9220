/*
 * Checks the cue balloon from its text to its place. The pure helpers are called directly, while
 * the rest is driven by pushed messages and by dragging Moxel, then read from the DOM. The balloon
 * and the talking face share state with speech, cards and Moxel's absence, so several tests mix
 * these.
 */
import { expect, test } from "vitest";
import { elapse } from "#dev/test-kit/page/page-time.ts";
import {
  dragResident,
  residentNode,
  useResidentPage,
} from "#dev/test-kit/page/resident-page.chromium.ts";
import { cueHoldMs, cueLine } from "./cues.ts";
import { residentAway } from "./resident/index.ts";

const main = useResidentPage();
const cue = (text: string) => main.push("overlay:cue", { text });
const balloon = () => document.querySelector<HTMLElement>(".moxel-cue");
const isTalking = () => residentNode().matches(".moxel-talking");

// In the third row the dash before the first pipe and the comma after it give way to one joining
// comma. The empty piece and the lone semicolon add nothing.
test.each([
  ["So about the budget | what is the timeline?", "So about the budget, what is the timeline?"],
  ["Good point.|Can we ship Friday?", "Good point. Can we ship Friday?"],
  ["One —  | , Two||Three|;", "One, Two, Three"],
  [" | | ", ""],
])("joins %j", (text, line) => {
  expect(cueLine(text)).toBe(line);
});

// Nine words come to 2,500 + 9 × 380 = 5,920 ms and are raised to the minimum. Thirty-one come to
// 14,280 and are cut to the maximum.
test.each([
  [9, 6_000],
  [10, 6_300],
  [31, 14_000],
])("holds %i words for %i ms", (words, ms) => {
  expect(cueHoldMs("word ".repeat(words))).toBe(ms);
});

test("holds a Chinese line for longer the longer it is, although it has no spaces", () => {
  // The 21 characters count as 11 words: 2,500 + 11 × 380 = 6,680.
  expect(cueHoldMs("那我们下周三之前把预算和时间表一起发给你们")).toBe(6_680);
});

test("talks, holds and fades on the latest cue's own timers", async () => {
  cue("First.");
  await elapse(5_000);
  cue("x".repeat(161));
  // A cue without words returns before the old balloon is cleared, so the long line stays, cut to
  // 159 characters and an ellipsis.
  cue(" | ");
  expect([balloon()?.textContent, isTalking()]).toEqual([`${"x".repeat(159)}…`, true]);
  // The first cue's timers would have fired within this wait if the second had not cleared them.
  await elapse(5_999);
  expect([balloon()?.matches(".is-out"), isTalking()]).toEqual([false, false]);
  await elapse(1);
  expect(balloon()?.matches(".is-out")).toBe(true);
  await elapse(260);
  expect(balloon()).toBeNull();
});

test("leaves the face talking while a reply is spoken", async () => {
  main.push("overlay:speech-start", { gen: 1 });
  cue("Ask about the budget.");
  // Clearing a cue stops the face only when no speech is active.
  main.push("overlay:cue", { cleared: true });
  expect([balloon(), isTalking()]).toEqual([null, true]);
  main.push("overlay:speech-end", { gen: 1 });
});

test("follows Moxel to the other side, keeps off the notch and never wears Moxel's colour", () => {
  cue("Ask what the timeline for the new budget is, and who has to agree to it.");
  expect(balloon()?.className).toMatch(/is-yellow.*is-left/);
  dragResident(-600, -700);
  expect(residentNode().offsetTop).toBe(64);
  expect(balloon()?.offsetTop).toBeGreaterThanOrEqual(64);
  // Nothing is awaited here, so the balloon follows through the moved event and not through its
  // 300 ms interval.
  dragResident(-500, 300);
  main.push("overlay:resident-skin", { skin: "yellow" });
  expect(balloon()?.matches(".is-right.is-coral:not(.is-yellow)")).toBe(true);
});

test("gives way to a card and a scene, but not to a running job", () => {
  const item = { nonce: "n", actions: [] };
  cue("One.");
  main.push("overlay:say", {
    ...item,
    slot: "work",
    key: "k",
    kind: "progress",
    lead: "Booking",
    sub: "",
    progress: 0,
  });
  expect(balloon()).not.toBeNull();
  main.push("overlay:say", { ...item, slot: "card", kind: "info", icon: "", text: "Saved." });
  expect(balloon()).toBeNull();
  cue("Two.");
  residentAway();
  // While Moxel is away a cue returns before it summons him or draws anything.
  cue("Three.");
  expect(balloon()).toBeNull();
});
