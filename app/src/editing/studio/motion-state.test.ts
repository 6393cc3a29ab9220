/*
 * Checks the zoom arithmetic with worked sizes, then the state of each control for a given set of
 * facts. The cases give only the facts that matter to them, so they also rely on the defaults,
 * such as Final Cut as the editor.
 */
import { expect, test } from "vitest";
import { type MotionFacts, motionState, zoomRoomOf, zoomRooms } from "./motion-state.ts";

// The cap is 1.2 * recording width / frame width, held between 1 and 3 and rounded down. 1680 in
// 1920 gives exactly 1.05, the least that counts as room. 1280 in 1920 gives 0.8, which is raised
// to 1. 3840 in 1080 gives 4.26, which is cut to 3.
test.each([
  { from: [1920, 1080], aspect: "source", cap: 1.2, out: [1920, 1080] },
  { from: [1920, 1080], aspect: "9:16", cap: 2.13, out: [1080, 1920] },
  { from: [1920, 1080], aspect: "4:5", cap: 2.13, out: [1080, 1350] },
  { from: [1280, 720], aspect: "16:9", cap: 1, out: [1920, 1080] },
  { from: [1280, 720], aspect: "9:16", cap: 1.42, out: [1080, 1920] },
  { from: [1680, 1050], aspect: "16:9", cap: 1.05, out: [1920, 1080] },
  { from: [1700, 956], aspect: "16:9", cap: 1.06, out: [1920, 1080] },
  { from: [3840, 2160], aspect: "16:9", cap: 1.2, out: [3840, 2160] },
  { from: [3840, 2160], aspect: "9:16", cap: 3, out: [1080, 1920] },
  { from: [3000, 1500], aspect: "16:9", cap: 1.35, out: [2666, 1500] },
  { from: [1080, 1920], aspect: "16:9", cap: 1, out: [1920, 1080] },
])("$from at $aspect can zoom to $cap", ({ from: [width = 0, height = 0], aspect, cap, out }) => {
  const room = zoomRoomOf({ width, height }, aspect);
  expect(room).toEqual({ cap, room: cap >= 1.05, out: { width: out[0], height: out[1] } });
});

// A width of 0 counts as unknown, the same as no source at all.
test("without the recording's size, nothing is held for lack of room", () => {
  expect(zoomRooms({ width: 0, height: 1080 })).toBeNull();
  expect(motionState({ source: null }).zoom).toMatchObject({
    room: null,
    punch: { state: "working" },
  });
});

/**
 * The least that opens the touch-up is proven masks together with Noise Reduction. `held` only
 * adds to what the control goes without.
 */
const proven = {
  ran: true,
  masks: "proven",
  proven: ["Noise Reduction"],
  held: [{ what: "Glow" }],
};
const small = { width: 1280, height: 720 };
const cases: { name: string; facts: MotionFacts; state: object }[] = [
  {
    name: "a soft zoom names both sizes",
    facts: { source: small, aspect: "16:9" },
    state: { zoom: { punch: { why: expect.stringMatching(/1280×720 .* 1920×1080 frame/) } } },
  },
  {
    name: "an unproven zoom title is named",
    facts: { zoomTitle: { name: " Big Zoom " } },
    state: { zoom: { zoomTitle: { why: expect.stringMatching(/^Big Zoom is held/) } } },
  },
  {
    name: "Resolve sets the colour itself, and takes no fades",
    facts: { editor: "resolve" },
    state: {
      transitions: { fade: { state: "held" } },
      colour: { warm: { state: "working" }, finalCutOwn: { why: "a Final Cut feature" } },
      skin: { proof: null },
    },
  },
  {
    name: "a known LUT effect opens the looks in Final Cut",
    facts: { customLut: true, nativeRuling: "no" },
    state: {
      colour: {
        lut: { state: "working" },
        looks: expect.arrayContaining([{ id: "steel", label: "Steel", state: "working" }]),
        finalCutOwn: { state: "held" },
      },
    },
  },
  {
    name: "a passed skin check opens the touch-up, without what it held",
    facts: { proof: proven },
    state: { skin: { strength: { state: "working", without: ["Glow"] } } },
  },
  {
    name: "a skin check without noise reduction isn't enough",
    facts: { proof: { ...proven, proven: [] } },
    state: { skin: { strength: { why: expect.stringContaining("check project") } } },
  },
];
test.each(cases)("$name", ({ facts, state }) => {
  // Only the fields that a case lists are compared, so a new control doesn't break the others.
  expect(motionState(facts)).toMatchObject(state);
});
