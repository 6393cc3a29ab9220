import { readFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createRoutingRig, standInEditing } from "#dev/test-kit/routing-rig.ts";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { scriptStory } from "#dev/test-kit/video/story-services.ts";
import { laneForRouting } from "./routing-gates.ts";

const folder = testFolder();
const rows = readFileSync(new URL("words-about-edits.tsv", import.meta.url), "utf8")
  .trim()
  .split("\n")
  .map((line) => line.split("\t"));
const said = (where: string) => rows.flatMap(([kind, words = ""]) => (kind === where ? words : []));

type Rig = ReturnType<typeof scriptLane>;

/** Says the words over that app, and returns whether they change an edit by `call`, ask for a new one, or neither. */
async function hear({ lane, clock, namesOf }: Rig, words: string, front: object, call: string) {
  const editing = laneForRouting(
    lane,
    () => {},
    () => [],
  );
  const route = await createRoutingRig({ clock, neighbours: { editing }, front }).hear(words);
  if (namesOf(call).length > 0) return "change";
  return route.at(-1)?.startsWith("end video-team") ? "new" : "none";
}

/** An edit was delivered this morning. `scene`: what was in front when it was asked for. */
async function deliver({ lane, answers, stateOf, clock }: Rig, scene: object | null) {
  const entered = await lane.enter({ entry: "voice", text: "edit this with captions", scene });
  if (!entered.ok) throw new Error(entered.why);
  await lane.cardAction("video-start");
  answers["status"] = { ok: true, job: { files: [] } };
  lane.onJobEvent({ type: "job-done", jobId: "job-1" });
  await vi.waitFor(() => expect(stateOf(entered.runId)).toMatch(/^delivered/), { interval: 1 });
  await clock.advance(3 * 3_600_000);
}

/** The user's own project is in front. */
async function editFor(words: string) {
  const rig = scriptLane(folder);
  await deliver(rig, null);
  return hear(rig, words, { app: "com.apple.FinalCut", docTitle: "Wedding" }, "revise");
}

const premiere = (film: string) => ({
  app: "Adobe Premiere Pro.exe",
  windowTitle: `Adobe Premiere Pro 2025 - ${film}.prproj`,
});

/** The edit is kept in the Edit Studio. It was asked for while Premiere Pro showed "Harbour". */
async function keptFor(words: string, film: string) {
  const rig = scriptLane(folder);
  const flags = { ...rig.deps.flags(), studio: true, pc: true };
  Object.assign(rig.deps, { openEditor: async () => true, flags: () => flags });
  await deliver(rig, premiere("Harbour"));
  return hear(rig, words, premiere(film), "revise");
}

const hash = `sha256:${"a".repeat(64)}`;
const price = { hash, credits: 12, clips: 3, raw_s: 90, skipped: {} };
const storyboard = {
  hash,
  rows: [{ tiles: [{ shot: "s1" }] }],
  clock: { kind: "loops", length_s: 60 },
  candidates: [{ id: "p1" }],
  plan: "p1",
  thumbs: {},
};

/** The user is in another app, and a film's storyboard has waited since this morning. */
async function filmFor(words: string, app: string) {
  const { services, endRead } = scriptStory(folder);
  const rig = scriptLane(folder, { story: services });
  const { lane, answers, stateOf, namesOf, clock } = rig;
  const entered = await lane.enter({ entry: "voice", text: "make a film from these clips" });
  if (!entered.ok) throw new Error(entered.why);
  const until = (check: () => void) => vi.waitFor(check, { interval: 1 });
  endRead();
  await until(() => expect(namesOf("start")).toHaveLength(1));
  const gate = async (name: "price" | "storyboard", job: object) => {
    answers["status"] = { ok: true, job };
    lane.onJobEvent({ type: "job-gate", jobId: "job-1", gate: name });
    await until(() => expect(stateOf(entered.runId)).toBe(`awaiting-${name}`));
  };
  await gate("price", { price, stages: [] });
  await lane.cardAction("video-story-approve");
  await gate("storyboard", { storyboard, budget: 12 });
  await clock.advance(3 * 3_600_000);
  return hear(rig, words, { app }, "storyOps");
}

/** The Edit Studio is in front. */
async function isForStudio(words: string): Promise<boolean> {
  const neighbours = { editing: standInEditing() };
  const { video } = createRoutingRig({ clock: createTestClock(), neighbours });
  return video.isVideoTask(words, { studioFront: true });
}

test.each([
  { where: "final cut", does: editFor, expected: "none" },
  { where: "change", does: editFor, expected: "change" },
  { where: "other project", does: editFor, expected: "new" },
  {
    where: "same film",
    does: (words: string) => keptFor(words, "Harbour"),
    expected: "change",
  },
  {
    where: "other film",
    does: (words: string) => keptFor(words, "Wedding"),
    expected: "new",
  },
  { where: "mail", does: (words: string) => filmFor(words, "com.apple.mail"), expected: "none" },
  {
    where: "another video",
    does: (words: string) => filmFor(words, "com.apple.mail"),
    expected: "new",
  },
  {
    where: "finder",
    does: (words: string) => filmFor(words, "com.apple.finder"),
    expected: "none",
  },
  { where: "studio", does: isForStudio, expected: true },
])("$where: what each sentence does to an edit is $expected", async ({ where, does, expected }) => {
  const wrong: string[] = [];
  for (const words of said(where)) if ((await does(words)) !== expected) wrong.push(words);
  expect(wrong).toEqual([]);
});
