/*
 * Tests the greeting's pure decisions directly, and its full run through a rig with a fake clock,
 * memory and voice. The rig keeps the saved record between runs, so one test can play several
 * starts of the app in a row. Waiting returns at once, which lets the retry cases count attempts
 * without real delays.
 */
import { expect, test } from "vitest";
import { SPOKEN_LINES } from "#main/moxel/talk/spoken-lines/index.ts";
import {
  decideGreeting,
  focusFromAssertions,
  GREETING,
  type GreetingDeps,
  type GreetingFacts,
  partOfDay,
  runGreeting,
  type Surroundings,
} from "./greeting.ts";

const READY = { signedIn: true, voiceReady: true };
/**
 * Nine in the morning, local time, because the part of the day is read from local hours.
 */
const NOW = new Date(2026, 0, 5, 9).getTime();

/** Each look takes the next facts, and the last ones repeat. */
function rig(looks: Surroundings[] = [READY]) {
  // Shared by every run of one rig: tests move now forward and read what was saved, waved and
  // said.
  const seen = { now: NOW, record: null as unknown, waves: [] as string[], said: [] as string[] };
  const deps: GreetingDeps = {
    now: () => seen.now,
    enabled: () => true,
    accountKey: () => "ada",
    load: () => seen.record,
    save: (record) => void (seen.record = record),
    // Takes looks from the front until one is left, which then answers every later look.
    facts: async () => (looks.length > 1 ? looks.shift() : looks[0]) ?? {},
    wave: (kind) => void seen.waves.push(kind),
    // push returns the new length, so this records the line and resolves true.
    speak: async (line) => seen.said.push(line) > 0,
    wait: async () => true,
    note() {},
    log() {},
    pc: true,
    // Picks the first line that is not the last one spoken.
    random: () => 0,
  };
  return { seen, run: (changed?: Partial<GreetingDeps>) => runGreeting({ ...deps, ...changed }) };
}

// Tests the hours on both sides of each change.
test("the parts of the day change at 5, 12, 17 and 22 o'clock", () => {
  const parts = [4, 5, 11, 12, 16, 17, 21, 22].map((hour) => partOfDay(new Date(2026, 0, 5, hour)));
  expect(parts.join(" ")).toBe("night morning morning afternoon afternoon evening evening night");
});

// Signed-out wins over muted because it is tested earlier. "constructor" exists on every plain
// object, so it shows that only a table's own languages count. The relaunch window ends at exactly
// ten minutes, and a last hello in the future, as after the clock is set back, does not silence
// the voice.
test.each<[Partial<GreetingFacts>, string | null]>([
  [{ signedIn: false, muted: true }, "signed-out"],
  [{ micInUse: true }, "mic-in-use"],
  [{ lang: "constructor" }, "language"],
  [{ lastAt: NOW - GREETING.relaunchMs + 1 }, "relaunch"],
  [{ lastAt: NOW - GREETING.relaunchMs }, null],
  [{ lastAt: NOW + 1 }, null],
])("with %j Moxel waves, and the skip is %s", (facts, skip) => {
  const plan = decideGreeting({ ...READY, now: NOW, ...facts });
  expect([plan.wave, plan.skip, plan.line === null]).toEqual([true, skip, skip !== null]);
});

test("the first hello is due until it is heard, and start lines never repeat", async () => {
  const { seen, run } = rig();
  // Nothing is saved when the line did not play, so the next run is a first hello again.
  await run({ speak: async () => false });
  for (let start = 0; start < 3; start++) {
    await run();
    // Moves just past the relaunch window, yet stays within the morning.
    seen.now += GREETING.relaunchMs;
  }
  const { greetFirstPc, greetStartPc } = SPOKEN_LINES;
  expect(seen.waves).toEqual(["first", "first", "start", "start"]);
  expect(seen.said).toEqual([
    greetFirstPc["en"],
    ...(greetStartPc["en"]?.morning.slice(0, 2) ?? []),
  ]);
});

const OFFLINE = { ...READY, online: false };
// Signed out allows one retry, so 2 attempts. Having been offline once raises the limit to 1 +
// 60,000 / 6,000 = 11, which is why the second case can go on to its fourth look. A missing
// account folder is not a readiness problem and is not retried.
test.each<[string, Surroundings[], Partial<GreetingDeps>, number, boolean]>([
  ["stays signed out", [{}], {}, 2, false],
  ["goes online late", [{}, OFFLINE, {}, READY], {}, 4, true],
  ["stays offline", [OFFLINE], {}, 11, false],
  ["has no account folder", [READY], { accountKey: () => null }, 1, false],
  ["quits while waiting", [OFFLINE, READY], { wait: async () => false }, 1, false],
])("an app that %s waves once", async (_name, looks, changed, attempts, spoken) => {
  const { seen, run } = rig(looks);
  expect(await run(changed)).toMatchObject({ attempts, spoken });
  // Retries never wave again, and a record is saved only after a spoken line.
  expect([seen.waves.length, seen.record !== null]).toEqual([1, spoken]);
});

test("switched off, it does not even wave", async () => {
  const { seen, run } = rig();
  await run({ enabled: () => false });
  expect([seen.waves, seen.said]).toEqual([[], []]);
});

// One entry with a record is enough. Empty lists, null entries and text that does not parse all
// mean that no Focus is on.
test.each([
  ['{"data":[{},{"storeAssertionRecords":[{}]}]}', true],
  ['{"data":[{"storeAssertionRecords":[]},null]}', false],
  ["{", false],
])("the assertions %s mean Focus=%s", (text, isOn) => {
  expect(focusFromAssertions(text)).toBe(isOn);
});
