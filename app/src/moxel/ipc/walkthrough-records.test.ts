/*
 * Exercises the record channels against real files in a test folder and a real session registry.
 * One test follows a walk from export through listing to loading, the others cover the replay log,
 * frame checks and pacing. The steps within the first test depend on their order, since each
 * relies on the files or sessions left by those before it.
 */
import { existsSync, readdirSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { CompanionSession, createSessionRegistry } from "../walkthrough/index.ts";
import { PacingProfile } from "../walkthrough/pacing.ts";
import { ReplayLog } from "../walkthrough/replay.ts";
import { registerWalkthroughRecordsIpc } from "./walkthrough-records.ts";

const folder = testFolder();

/**
 * Builds new channels and an empty registry; a test adds its own sessions to the registry returned
 * here.
 */
function records() {
  const channels = createTestChannels();
  const registry = createSessionRegistry();
  registerWalkthroughRecordsIpc({
    ...registry,
    channels: channels.registry,
    fromTrustedFrame: channels.fromTrustedFrame,
    userDataPath: folder(),
    getPacingProfile: () => new PacingProfile(),
    listLearnedSkills: () => [{ slug: "share", path: "SKILL.md" }],
  });
  return { channels, registry };
}

/**
 * The second step has an empty title on purpose, to show that the exports keep such a step instead
 * of dropping it.
 */
function shared(): CompanionSession {
  const session = new CompanionSession({ goal: "Share the chart" });
  session.stepsCompleted = [
    { title: "Press Share", at: 1000 },
    { title: "", at: 2000 },
  ];
  return session;
}

test("a walk is exported as Markdown without a file, else as a file that can be listed and read", async () => {
  const { channels, registry } = records();
  expect(await channels.ask("moxel:session:export-recording")).toEqual({
    ok: false,
    reason: "no-session",
  });
  const session = shared();
  registry.add(session);
  const asked = { sessionId: session.id, format: "markdown" };
  const answer = await channels.ask("moxel:session:export-recording", asked);
  // The four asterisks after "2." are the bold marks around the empty title.
  expect(answer).toMatchObject({
    ok: true,
    markdown: expect.stringMatching(
      /^---\nname: Share the chart\n[\s\S]*\n# Share the chart\n\n\*\*Goal:\*\* Share the chart\n\n## Steps\n\n1\. \*\*Press Share\*\*\n2\. \*{4}\n$/,
    ),
  });
  // Must come before the next export, which creates the folder.
  expect(existsSync(folder("recordings"))).toBe(false);

  // With no arguments the handler falls back to the listed session and, as no format is given,
  // saves a file.
  await channels.ask("moxel:session:export-recording");
  const [file = ""] = readdirSync(folder("recordings"));
  // One file has another version and one is not valid JSON. The list must leave out both and still
  // return the good recording.
  writeFileSync(folder("recordings", "other.json"), '{"version":2}');
  writeFileSync(folder("recordings", "broken.json"), "{");
  expect(await channels.ask("moxel:recordings:list")).toMatchObject({
    ok: true,
    recordings: [{ title: "Share the chart", stepCount: 2, file }],
  });
  const load = (name: unknown) => channels.ask("moxel:recordings:load", { file: name });
  // The leading folders are stripped, so this path loads the same file from the recordings folder.
  expect(await load(`../../${file}`)).toMatchObject({
    ok: true,
    recording: { steps: [{ index: 0, title: "Press Share", timestamp: 1000 }, { index: 1 }] },
  });
  // Readable JSON that is no accepted recording has its own reason, while a missing file makes the
  // load throw and gives load-failed.
  expect(await load("other.json")).toEqual({ ok: false, reason: "invalid-recording" });
  expect(await load("gone.json")).toMatchObject({
    reason: expect.stringMatching(/^load-failed: /),
  });
  // Neither ".." nor a number yields a file name, so both are refused before the disk is touched.
  expect(await load("..")).toEqual({ ok: false, reason: "no-file" });
  expect(await load(7)).toEqual({ ok: false, reason: "no-file" });
});

test("returns the latest walkthrough's log, and refuses an untrusted frame", async () => {
  const { channels, registry } = records();
  const session = shared();
  registry.add(session);
  const read = () => channels.ask("moxel:session:replay-log", {});
  // A session exists but has no log yet, which is a different refusal from no-session.
  expect(await read()).toEqual({ ok: false, reason: "no-replay-log" });
  const log = new ReplayLog();
  log.init(session.id, session.goal);
  const scene = {
    title: "Share",
    beats: [{ kind: "target", token: "n1", label: "Share" } as const],
  };
  // Records 201 steps, 0 to 200, one more than the log keeps.
  for (let i = 0; i <= 200; i += 1) log.record({ stepIndex: i, scene });
  session.replayLog = log;
  const answer = await read();
  expect(answer).toMatchObject({ ok: true, log: { goal: "Share the chart" } });
  expect(log.length).toBe(200);
  // The log stores a reduced scene: the title and the target's label, without the beats.
  expect(log.stepAt(3)?.scene).toEqual({ title: "Share", targetLabel: "Share" });
  // A log must survive being serialized and read back without change.
  expect(ReplayLog.fromJSON(log.serialize())?.serialize()).toEqual(log.serialize());

  // The overlay is not an accepted sender here, so every channel must refuse it, whatever the
  // request holds.
  const stranger = channels.as("overlay");
  for (const channel of [
    "moxel:session:replay-log",
    "moxel:session:export-recording",
    "moxel:recordings:list",
    "moxel:recordings:load",
    "moxel:pacing-profile",
    "moxel:pacing-context",
    "moxel:learned-skills",
  ] as const)
    expect(await stranger.ask(channel)).toEqual({ ok: false, reason: "untrusted-frame" });
});

// The number is read as an empty goal, so no context is found, while the pace does not depend on
// the goal.
test("returns a pace and no history for a goal that is not a string", async () => {
  const { channels } = records();
  expect(await channels.ask("moxel:pacing-context", { goal: 7 })).toEqual({
    ok: true,
    paceMs: 4000,
    context: null,
  });
});
