import { afterEach, expect, test, vi } from "vitest";
import { elapse, setReducedMotion } from "#dev/test-kit/page/page-time.ts";
import {
  dockResident,
  dragResident,
  offer3d,
  residentNode,
  useResidentPage,
} from "#dev/test-kit/page/resident-page.chromium.ts";
import { expressionOfLine } from "#main/moxel/talk/expression/index.ts";
import { endMsg, startMsg } from "../../lib/moxel/audio/voice-envelope/messages.ts";
import { Moxel3DMind } from "../../lib/moxel3d/mind/index.ts";
import { personalityFor } from "../../lib/moxel3d/personalities.ts";
import { residentAway, residentShow } from "./index.ts";
import { resident } from "./state.ts";
import { residentGreetWave } from "./wave.ts";

const main = useResidentPage();
afterEach(() => setReducedMotion(false));

const setLife = (on: boolean) => main.push("overlay:resident-life", { on });
const sleep = () => main.push("overlay:rest", { asleep: true });
const ABSENCES: { how: string; leave: () => void | Promise<void> }[] = [
  { how: "away", leave: residentAway },
  { how: "docked", leave: dockResident },
  { how: "asleep", leave: sleep },
];

test.each([true, false])(
  "at rest with life %s, no frame is requested and nothing is polled",
  async (on) => {
    setLife(on);
    residentGreetWave();
    await elapse(20_000);
    const frames = vi.spyOn(window, "requestAnimationFrame");
    const measured = vi.spyOn(Element.prototype, "getBoundingClientRect");
    await elapse(20_000); // the day's next moment is at least 50 s away
    const calls = [frames.mock.calls.length, measured.mock.calls.length];
    vi.restoreAllMocks();
    expect(calls).toEqual([0, 0]);
  },
);

test.each(ABSENCES)(
  "while $how, Moxel does not wave and no timer or frame is pending",
  async ({ leave }) => {
    setLife(true);
    await leave();
    expect(residentGreetWave()).toBe(false);
    await elapse(5_000);
    expect(vi.getTimerCount()).toBe(0);
  },
);

test("the day begins with waking up, but not after setup, where Moxel was awake", async () => {
  const activity = async () => (await elapse(1_000), resident.world?.current()?.id);
  expect(await activity()).toBe("waking");
  main.push("overlay:resident", { here: false });
  main.push("overlay:resident", { here: true, awake: true });
  expect(await activity()).toBeUndefined();
});

test.each([true, false])("the day goes on after a scene, with life %s", async (on) => {
  setLife(on);
  await elapse(20_000);
  residentAway();
  await elapse(1_000);
  residentShow();
  await elapse(20_000);
  expect(vi.getTimerCount()).toBeGreaterThan(0);
});

test("life that is switched off during a scene leaves the day paused until the scene ends", async () => {
  setLife(true);
  residentAway();
  setLife(false);
  await elapse(5_000);
  expect(vi.getTimerCount()).toBe(0);
  residentShow();
  expect(vi.getTimerCount()).toBeGreaterThan(0);
});

test("life that is switched off during a scene leaves the 3D body awake for the day", async () => {
  const { bodies } = offer3d();
  main.push("overlay:resident-look", { look: "3d" });
  await elapse(0);
  const personality = personalityFor("turquoise");
  const mind = Moxel3DMind.create({ clips: [], personality, now: Date.now });
  Object.assign(bodies[0]?.body ?? {}, { life: mind.life });
  setLife(true);
  residentAway();
  setLife(false);
  residentShow();
  mind.world.start({ rest: true });
  expect(mind.wakeAt()).toBeLessThan(Date.now() + 10_000); // the next blink
});

test("without life, the hello is one wave at a time", async () => {
  await elapse(20_000);
  expect([residentGreetWave(), residentGreetWave()]).toEqual([true, false]);
  await elapse(1_000);
  expect(residentNode().matches(".mw-wave")).toBe(true);
  await elapse(2_000);
  expect([residentNode().matches(".mw-wave"), residentGreetWave()]).toEqual([false, true]);
  await elapse(3_000);
});

test.each([
  { press: "a click", dx: 0, waves: true },
  { press: "a drag", dx: -50, waves: false },
])("$press makes Moxel wave: $waves", async ({ dx, waves }) => {
  setLife(true);
  await elapse(20_000);
  dragResident(dx, 0);
  await elapse(1_200);
  expect(resident.life?.state().gestures.includes("wave")).toBe(waves);
});

test("Moxel looks sorry and nods at a spoken apology, until the line is cut off", async () => {
  setLife(true);
  await elapse(20_000);
  const life = () => {
    const { feeling, gestures } = resident.life?.state() ?? expect.fail("no life");
    return [feeling, ...gestures];
  };
  const labels = expressionOfLine("Sorry, I can’t find it.", 1) ?? expect.fail("no labels");
  main.push("overlay:expression", labels);
  main.push("overlay:envelope", startMsg({ gen: 1, lane: "native", at: Date.now() }));
  await elapse(100);
  expect(life()).toEqual(["sorry", "nod"]);
  main.push("overlay:envelope", endMsg({ gen: 1, reason: "stopped" }));
  expect(life()).toEqual([null]);
});

test("reduced motion ends the day and life, and both return with motion", async () => {
  setLife(true);
  await elapse(100); // the day starts after the first frame
  expect(residentNode().matches(".ml-life")).toBe(true);
  await setReducedMotion(true);
  await expect.poll(() => residentNode().matches(".ml-life")).toBe(false);
  await elapse(5_000);
  expect([residentGreetWave(), vi.getTimerCount()]).toEqual([false, 0]);
  await setReducedMotion(false);
  await expect.poll(() => residentNode().matches(".ml-life")).toBe(true);
});

test("Moxel wakes with the screen, also if motion was reduced while it was locked", async () => {
  await elapse(100);
  sleep();
  await setReducedMotion(true); // as a remote session does
  await expect.poll(() => resident.world).toBeNull();
  main.push("overlay:rest", { asleep: false });
  await setReducedMotion(false);
  await expect.poll(() => resident.world).not.toBeNull();
  expect(residentNode().matches(".mw-asleep")).toBe(false);
});
