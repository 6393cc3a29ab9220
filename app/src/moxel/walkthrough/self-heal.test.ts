/*
 * Exercises the search for a renamed control, first through the matching functions and then
 * through healStep as a whole. Small builders make buttons, a screen and a step. The healing test
 * weakens its input bit by bit, so that each strategy fails and the next one has to answer: word
 * match, model choice, position, new plan. The last test aborts partway and checks that nothing
 * further is tried.
 */
import { expect, test, vi } from "vitest";
import type { CompanionObservation, StepScene } from "./index.ts";
import { detectMismatch, findFuzzyTarget, findNearest, healStep } from "./self-heal.ts";

/**
 * Boxes are 10 by 10 with the top at 0, so the middle of a button lies at (x + 5, 5).
 */
const at = (x: number) => ({ x, y: 0, w: 10, h: 10 });
const button = (token: string, label: string, x = 0) => ({
  token,
  role: "AXButton",
  label,
  bounds: at(x),
});
const screen = (...targets: CompanionObservation["targets"]): CompanionObservation => ({
  app: "draw",
  url: "",
  cursorPos: { x: 5, y: 5 },
  scale: 1,
  windowBounds: null,
  targets,
});
/**
 * The label appears only in the beats, and no beat has a position, so healStep can't use the
 * nearest strategy on this step unchanged.
 */
const step: StepScene = {
  title: "Save",
  beats: [
    { kind: "target", token: "_plan_1", label: "Store it" },
    { kind: "narrate", text: "Press it." },
    { kind: "point", anchor: "target", label: "Store it" },
  ],
};

test("matches a label regardless of case and punctuation", () => {
  const seen = screen(button("n1", "Save as…"));
  // Both sides normalise to "save as": case is lowered and the ellipsis becomes a space that is
  // trimmed.
  expect(detectMismatch("SAVE AS", seen)).toMatchObject({ matched: true });
  expect(detectMismatch("Save", seen)).toEqual({ matched: false, reason: "label-absent" });
  expect(detectMismatch("", seen)).toEqual({ matched: false, reason: "no-label" });
});

// "save as pdf" shares two words out of three. "saved" contains "save", worth 0.5, and 0.5 / 2 =
// 0.25 is below the threshold of 0.4.
test.each([
  { label: "save as pdf", score: 2 / 3 },
  { label: "saved", score: undefined },
])("“save as” finds $label: $score", ({ label, score }) => {
  expect(findFuzzyTarget("save as", [button("n1", label)])?.score).toBe(score);
});

test("the nearest element counts up to 150 points away", () => {
  // The button's middle is at 155, exactly 150 from 5, so the limit is inclusive.
  expect(findNearest(5, 5, [button("n1", "A", 150)])).toMatchObject({ distance: 150 });
  expect(findNearest(5, 5, [button("n1", "A", 151)])).toBeNull();
});

const choosing = (choice: string) => ({
  decideSafe: vi.fn(async () => ({
    model: "managed",
    usage: null,
    answers: { target: { type: "choice", choice, confidence: 0.9 } },
  })),
});

test("tries each strategy in turn, and retargets the step to the element found", async () => {
  // Neither label shares a word with "Store it", so the fuzzy strategy fails on this screen and
  // the later ones get their turn.
  const keep = screen(button("n1", "Open"), button("n2", "Keep"));
  // "Store" matches one word of two, a score of 0.5, so the fuzzy strategy answers although a
  // model is available.
  const fuzzy = await healStep(step, screen(button("n1", "Store")), { model: choosing("n1") });
  expect(fuzzy).toMatchObject({ strategy: "fuzzy", patchedStep: { targetLabel: "Store" } });

  expect(await healStep(step, keep, { model: choosing("n2") })).toEqual({
    healed: true,
    strategy: "router",
    patchedStep: {
      title: "Save",
      targetLabel: "Keep",
      beats: [
        { kind: "target", token: "_plan_1", label: "Keep" },
        { kind: "narrate", text: "Press it." },
        { kind: "point", anchor: "target", label: "Keep" },
      ],
    },
  });

  // Both buttons are equally far from (8, 8); the first one, "Open", wins the tie.
  const placed = { ...step, beats: [{ kind: "point", x: 8, y: 8, label: "" } as const] };
  const none = { model: choosing("none") };
  expect(await healStep({ ...placed, targetLabel: "Store it" }, keep, none)).toMatchObject({
    strategy: "nearest",
    patchedStep: { targetLabel: "Open" },
  });

  const scene = { title: "Look in File" };
  const replan = async () => ({ action: "restate", scene }) as const;
  expect(await healStep(step, keep, { ...none, replan })).toMatchObject({ patchedStep: scene });
  // A plan that holds has no scene, so there is nothing to retarget to and healing fails.
  const waits = async () => ({ action: "hold" }) as const;
  expect(await healStep(step, keep, { ...none, replan: waits })).toMatchObject({ healed: false });
});

test("stops healing when the session ends", async () => {
  const ending = new AbortController();
  const model = {
    async decideSafe() {
      // The abort happens while the model is deciding, so the first call below passes the check on
      // entry and has to be stopped by the one after the wait.
      ending.abort();
      return null;
    },
  };
  const replan = vi.fn();
  const options = { signal: ending.signal, model, replan };
  const aborted = { healed: false, strategy: "aborted", reason: "aborted" };
  expect(await healStep(step, screen(button("n1", "Keep")), options)).toEqual(aborted);
  // The signal is already aborted here, so this call returns on entry.
  expect(await healStep(step, screen(), options)).toEqual(aborted);
  expect(replan).not.toHaveBeenCalled();
});
