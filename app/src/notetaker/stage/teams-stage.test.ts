/*
 * Drives TeamsStage with drawn pictures and a hand-moved clock, so frames, roster replies and
 * voice turns meet without a screen or a model. A roster ties names to grid cells, lit frames put
 * cells on the timeline, and a time window is then resolved to a cell and its present name. The
 * last test checks SpeakerLog alone.
 */
import { expect, test } from "vitest";
import { teamsPicture } from "#dev/test-kit/teams-picture.ts";
import type { Frame } from "./picture-stats.ts";
import { SpeakerLog } from "./speaker-log.ts";
import { BLIND_FRAMES, TeamsStage } from "./teams-stage.ts";

const TICK_MS = 2000;
/** The call window covers the two right-hand cells of the screen's middle row. */
const PLACEMENT = {
  screen: { x: -900, y: 100, width: 900, height: 600 },
  window: { x: -600, y: 300, width: 600, height: 200 },
};
const tile = (name: string, x: number, w = 0.5) => ({ name, x, y: 0, w, h: 1 });
/**
 * Ben's centre is 0.75 across the window: -600 + 450 is 750 of 900 from the screen's left edge, so
 * column 2 of row 1, cell 5. Ana lands in cell 4.
 */
const ROSTER = `Sure:\n\`\`\`json\n${JSON.stringify({ view: "grid", tiles: [tile("Ana (You)", 0), tile("Ben", 0.5), { name: "No place" }] })}\n\`\`\``;

function createCall() {
  let [time, seed] = [0, 0];
  const stage = new TeamsStage({ now: () => time });
  const tick = (frame: Frame | null) => ((time += TICK_MS), stage.ingest(frame));
  /** Shows the picture for four ticks. Returns who spoke during the last two of them. */
  function look(lit: number | null, brightness = 60) {
    // Each picture gets a new seed, since a repeated signature counts as frozen. A ring must hold
    // for two frames, so the log opens at the second tick, where the queried window starts.
    for (let count = 0; count < 4; count++) tick(teamsPicture(seed++, lit, brightness));
    return stage.nameFor(time - 2 * TICK_MS, time);
  }
  const show = (...args: Parameters<typeof look>) => look(...args)?.name ?? null;
  // Cells score 0 until they have three past saturations, so unlit frames come first.
  show(null);
  return { stage, tick, look, show };
}

test("names the lit tile through the window's place on the screen, until the layout changes", () => {
  const { stage, show } = createCall();
  stage.applyRoster(ROSTER, PLACEMENT);
  expect([show(5), show(4), show(null), show(3)]).toEqual(["Ben", "Ana", null, null]);
  show(null, 160);
  expect([show(5, 160), stage.active, stage.rosterStale]).toEqual([null, 5, true]);
});

test.each([
  { name: "the window's place is unknown", roster: ROSTER, placement: null },
  {
    name: "the window is on another screen",
    roster: ROSTER,
    placement: { ...PLACEMENT, window: { ...PLACEMENT.window, x: 50 } },
  },
  {
    name: "two tiles share the cell",
    roster: { tiles: [tile("Ana (you)", 0.5, 0.2), tile("Ben", 0.8, 0.2)] },
    placement: PLACEMENT,
  },
])("knows the people but names no turn when $name", ({ roster, placement }) => {
  const { stage, show } = createCall();
  stage.applyRoster(roster, placement);
  expect([show(5), stage.selfName(), stage.people.length]).toEqual([null, "Ana", 2]);
});

test.each([
  { frame: null, talking: false, mode: "denied" },
  { frame: teamsPicture(99, null, 60), talking: false, mode: "blind" },
  { frame: teamsPicture(99, null, 60), talking: true, mode: "tracking" },
])(
  "a picture that never changes, with talking $talking, leaves it $mode",
  ({ frame, talking, mode }) => {
    const { stage, tick } = createCall();
    if (talking) stage.noteActivity();
    // Six ticks: the first sets the signature, and the next five count as frozen. Recent talk
    // keeps that count at 0.
    for (let count = 0; count <= BLIND_FRAMES; count++) tick(frame);
    expect(stage.mode).toBe(mode);
  },
);

test("an unusable reply still counts against the rate limit", () => {
  const { stage } = createCall();
  expect([stage.wantsRoster(false), stage.wantsRoster()]).toEqual([false, true]);
  expect(stage.applyRoster("} no {", PLACEMENT)).toEqual({ tiles: [], view: "unknown" });
  expect(stage.wantsRoster()).toBe(false);
});

test.each([false, true])("room mode needs a far side that was never heard (heard: %s)", (heard) => {
  const { stage, look } = createCall();
  stage.applyRoster(ROSTER, PLACEMENT);
  if (heard) stage.noteJoin("them", null);
  // Only Ben's cell 5 counts, and its third hit turns room mode on; Ana's own tile and the unlit
  // look add nothing.
  for (const cell of [5, 4, 5, null, 5]) {
    const hit = look(cell);
    stage.noteJoin("you", hit?.cell ?? null, hit?.conf);
  }
  expect(stage.roomMode).toBe(!heard);
});

test("a voice window that two speakers share has no name", () => {
  const log = new SpeakerLog<string>();
  log.mark("Ana", 0);
  log.mark("Ben", 10_000);
  // The second window widens to 6700–13500, giving Ana 3300 ms and Ben 3500 ms, short of the
  // required double.
  expect([log.resolve(2000, 8000, 20_000)?.cell, log.resolve(7000, 12_000, 20_000)]).toEqual([
    "Ana",
    null,
  ]);
});
