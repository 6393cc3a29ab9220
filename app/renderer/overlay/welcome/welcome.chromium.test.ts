/*
 * Runs the overlay's welcome host on a real page, with mock players in place of the 2D and 3D
 * ones. A test pushes messages as the main process would, then reads the answer, the players'
 * calls and whether the resident is away. The mock 2D player notes each reason for a stop in
 * `stops` and reports its end at once, so one push runs the whole path from interruption to the
 * resident's return.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { elapse } from "#dev/test-kit/page/page-time.ts";
import {
  dockResident,
  offer3d,
  residentNode,
  useResidentPage,
} from "#dev/test-kit/page/resident-page.chromium.ts";
import { pieces } from "../registry.ts";
import { residentAway } from "../resident/index.ts";
import { takeResident } from "../scene/index.ts";
import type { WelcomePlayer, WelcomePlayer3d } from "./players.ts";

const main = useResidentPage();
const play = vi.fn<WelcomePlayer["play"]>();
const play3d = vi.fn<WelcomePlayer3d["play"]>();
let stops: string[] = [];
// Both players are put back before each test, because the "unavailable" case deletes one from the
// shared `pieces`.
beforeEach(() => {
  stops = [];
  play
    .mockReset()
    .mockImplementation(({ onEnd }) => ({ stop: (why) => (stops.push(why), onEnd(why)) }));
  play3d.mockReset();
  pieces.teamWelcome = { FEET_FRAC: 0.5, play };
  pieces.teamWelcome3d = { play: play3d };
});

function ask(): unknown {
  main.push("overlay:team-welcome", { v: 1, voice: true, why: "replay", token: "t" });
  return main.sent("teamWelcomeResult");
}
const isAway = () => residentNode().matches(".moxel-resident-away");
const throwing = () => expect.fail("broken");
async function in3d(): Promise<void> {
  offer3d();
  main.push("overlay:resident-look", { look: "3d" });
  await elapse(0);
}

test("lends the resident's place to the player, and takes it back at the end", () => {
  expect(ask()).toEqual([{ token: "t", started: true }]);
  const [options] = play.mock.calls[0] ?? [];
  expect(options).toMatchObject({ voice: true, resident: { cx: 1204, w: 104 } });
  expect(isAway()).toBe(true);
  options?.onEnd("done");
  expect(isAway()).toBe(false);
});

// `away` is the state after the refusal. It stays true for "playing" and "away", where something
// else already holds the resident's place, and is false for "error", where the place must be given
// back although the player threw. `stops` stays empty, so a second request does not end the
// welcome that is running.
test.each([
  { why: "unavailable", before: () => delete pieces.teamWelcome, away: false },
  { why: "playing", before: ask, away: true },
  { why: "docked", before: dockResident, away: false },
  { why: "asleep", before: () => main.push("overlay:rest", { asleep: true }), away: false },
  { why: "away", before: residentAway, away: true },
  { why: "error", before: () => play.mockImplementation(throwing), away: false },
])("refuses as $why", async ({ why, before, away }) => {
  await before();
  expect(ask()).toEqual([{ token: "t", started: false, why }]);
  expect([isAway(), stops]).toEqual([away, []]);
});

// After a scene the resident stays away, since the scene now has its place. The other endings
// bring it back. The cue that interrupts must still be shown itself.
test.each([
  { by: "a cue", end: () => main.push("overlay:cue", { text: "Hello." }), why: "interrupted" },
  { by: "a clear", end: () => main.push("overlay:clear", undefined), why: "interrupted" },
  {
    by: "a locked screen",
    end: () => main.push("overlay:rest", { asleep: true }),
    why: "interrupted",
  },
  { by: "a scene", end: takeResident, why: "scene" },
])("is ended by $by", ({ by, end, why }) => {
  ask();
  end();
  expect([stops, isAway()]).toEqual([[why], why === "scene"]);
  expect(document.querySelector(".moxel-cue") !== null).toBe(by === "a cue");
});

// The fallback is called before `play` has returned its handle, so the host cannot count on having
// one by then. Stopping the 3D handle would throw, so the later clear must reach the 2D player
// alone.
test("continues in 2D from the time of a hand-over, even in the first frame", async () => {
  await in3d();
  play3d.mockImplementation(({ onFallback }) => {
    onFallback({ at: 1_200, reason: "budget" });
    return { stop: throwing };
  });
  // The request is answered as started before the 3D library has loaded. The hand-over comes after
  // the wait.
  expect(ask()).toEqual([{ token: "t", started: true }]);
  await elapse(0);
  expect(play.mock.calls).toMatchObject([[{ startAt: 1_200 }]]);
  main.push("overlay:clear", undefined);
  expect(stops).toEqual(["interrupted"]);
});

// The clear arrives between the answer and the loaded library, when there is no handle to stop
// yet. The load must notice this afterwards and start neither player.
test("plays nothing when it is stopped while the 3D library loads", async () => {
  await in3d();
  ask();
  main.push("overlay:clear", undefined);
  await elapse(0);
  expect([play.mock.calls, play3d.mock.calls, isAway()]).toEqual([[], [], false]);
});
