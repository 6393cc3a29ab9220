/*
 * Checks how cards, sessions, reads of the screen and the editor lock act together when the wiring
 * is driven from outside. Most tests build a rig with a fake screen, put up a card or ask the lane
 * for a check, and then play the main window's part by calling started, prepare or ended with the
 * card's id. What was sent and which sessions were stopped is recorded, and the answers are
 * compared with it. Two tests differ: one calls the screen reader directly, and one makes a real
 * movie with ffmpeg.
 */
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { createHastyClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { partOf } from "#dev/test-kit/video/editing-lane.ts";
import { mediaFramework } from "#dev/test-kit/video/media-framework.ts";
import { createTestWiring } from "#dev/test-kit/video/operator-wiring.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import { openSequence } from "../operator-flows/premiere-reach.ts";
import { observedFrom, type OperatorWiringDeps } from "./index.ts";

const folder = testFolder();
const APP = "com.apple.FinalCut";
const NAME = "C0004 (Ottervale r1)";

/**
 * What is given replaces the rig's own dependencies. The plan names the project that the rig's
 * screen shows, so a test has to change the title to make them differ.
 */
function setUp(given?: Partial<OperatorWiringDeps>) {
  const rig = createTestWiring(NAME, given);
  const plan = {
    recipe: "fcp.export-xml",
    task: "Export the XML",
    steps: [{ verb: "press", keys: "cmd+e", why: "Export" }],
    args: { dir: folder(), project: NAME } as UnknownRecord,
  };
  return { ...rig, plan };
}

// The title with an X in front contains the whole name, so a plain search for the text would
// wrongly let the steps begin.
test.each([
  { title: NAME, answer: { ok: true } },
  { title: `X${NAME}`, answer: { ok: false, reason: "project-not-open" } },
  { title: "Wedding", answer: { ok: false, reason: "project-not-open" } },
])("steps for a project do not begin in another: $title", async ({ title, answer }) => {
  const { wiring, clock, sent, screen, plan } = setUp();
  void wiring.offerPlan(plan);
  screen.windowTitle = title; // while the card waited for its yes
  const ready = vi.fn();
  // The card's id is read without a wait: with the lock free, the plan gets as far as sending its
  // card before it first yields.
  void wiring.prepare({ offerId: sent[0]?.offerId }).then(ready);
  // Goes past the 5000 ms that prepare waits, in steps as long as its poll, so each step lets one
  // more look at the project happen.
  for (let waited = 0; waited < 6000; waited += 250) await clock.advance(250);
  expect(ready).toHaveBeenCalledWith(answer);
});

test.each([
  { name: "only in the browser", above: "Wedding", isOpen: false },
  { name: "above the timeline", above: NAME, isOpen: true },
  { name: "in a read that has only lists", above: null, isOpen: true },
])("a project that Final Cut names $name is open: $isOpen", ({ above, isOpen }) => {
  // n2 and n3 have no list role themselves but count as listed through their parents, n1 and then
  // n2. That works because a parent comes before its children. Without n5, no static text is left
  // outside the list, so all targets count again and n3 names the project by its value, its label
  // being empty.
  const targets = [
    { token: "n1", role: "AXOutline", label: "Libraries" },
    { token: "n2", role: "AXGroup", label: NAME, parent: "n1" },
    { token: "n3", role: "AXStaticText", label: "", value: NAME, parent: "n2" },
    { token: "n4", role: "AXGroup", label: "Timeline", parent: null },
    ...(above ? [{ token: "n5", role: "AXStaticText", label: above, parent: "n4" }] : []),
  ];
  const scene = { app: APP, windowTitle: "Final Cut Pro", targets };
  const seen = observedFrom(scene, { project: NAME, listsProjects: true, bundles: [APP] });
  expect(seen.project).toBe(isOpen ? NAME : null);
});

test("a stop of the read takes the card down and ends its steps", async () => {
  const { wiring, clock, sent, vetoed, plan } = setUp();
  const reading = new AbortController();
  const run = wiring.offerPlan(plan, reading.signal);
  const [{ offerId } = { offerId: "" }] = sent;
  expect(wiring.started({ offerId, sessionId: "s1", via: "card" })).toEqual({ ok: true });
  reading.abort();
  // Both effects are expected before the clock moves, so a stop must act at once and not at the
  // next poll.
  expect(vetoed).toEqual(["s1"]);
  expect(sent.at(-1)).toEqual({ channel: "editing:operator-stop", offerId });
  await clock.advance(500);
  expect(await run).toMatchObject({ status: "stopped" });
  // The signal is already aborted, so the answer comes before the lock is asked and no card goes
  // up.
  expect(await wiring.offerPlan(plan, reading.signal)).toEqual({ status: "stopped" });
});

test("a card that a reloaded page has lost is shown again until it is answered", async () => {
  const { wiring, clock, sent, plan } = setUp();
  void wiring.offerPlan(plan);
  const [first] = sent;
  wiring.pageLoaded();
  expect(sent).toEqual([first, first]);
  expect(wiring.ended({ offerId: first?.offerId, outcome: "declined" })).toEqual({ ok: true });
  // The answer has cleared the waiting card, so this reload sends nothing and the count stays at
  // two.
  wiring.pageLoaded();
  expect(sent).toHaveLength(2);
  await clock.advance(500);
});

test("an edit that waits for its project doesn't keep another from its steps", async () => {
  let show = () => {};
  const screen = new Promise<null>((resolve) => (show = () => resolve(null)));
  // The screen stays unread until show is called, which keeps the first check in the lock while
  // the others queue up behind it.
  const { wiring } = setUp({ observe: () => screen });
  const need = { runId: "r1", recipe: "fcp.export-file", args: {}, bundleId: undefined };
  const checks = [wiring.lane.check(need), wiring.lane.check(need)];
  // A check holds the lock as a look, and a look doesn't count as busy.
  expect(wiring.lane.isBusy()).toBe(false);
  const [offer, withdrawn] = ["r2-x1", "r3-x1"].map((offerId) =>
    wiring.lane.offer({ ...need, jobId: "j", offerId, post: "movieRendered", expect: {} }, {}),
  );
  // The offer is still waiting for the lock, but its stop was stored before that wait, so the
  // withdrawal finds it. When the looks are over, r2-x1 takes the lock and r3-x1 is refused it.
  // Its aborted signal makes that "stopped" and not "busy".
  wiring.lane.withdraw("r3-x1");
  show();
  const refused = { ok: false, why: "bad-folder" };
  expect(await Promise.all(checks)).toEqual([refused, refused]);
  expect(await offer).toMatchObject({ status: "blocked", why: "bad-folder" });
  expect(await withdrawn).toMatchObject({ status: "stopped" });
});

test("the movie of an export that ended before a restart is found, and can be checked", async () => {
  const clock = createHastyClock();
  const { wiring } = setUp({ clock, media: { platform: mediaFramework } });
  const dir = folder();
  const file = join(dir, `${NAME}.mov`);
  // Two seconds at 25 frames a second, to match the frame duration of 1/25 and the duration of 2/1
  // that are expected below.
  const sources = "-f lavfi -i testsrc=s=64x36:r=25:d=2 -f lavfi -i sine=d=2";
  ffmpeg(`${sources} -c:v libx264 -c:a aac`, file);
  // A timeout of 0 lets the lane search the folder for a movie that this process hasn't seen
  // exported.
  const watch = (name: string, since = 0) => {
    const wanted = { frameDuration: "1/25", duration: "2/1" };
    return wiring.lane.renderWatch({ dir, name, since, expect: wanted, timeoutMs: 0 });
  };
  expect(await watch("Another edit")).toEqual({ status: "unverified" });
  expect(await watch(NAME)).toMatchObject({ status: "verified", file });
  // Depends on the watch before it, which has stored the movie that it found.
  expect(await wiring.lane.renderQc({ file })).toMatchObject({ checks: { length: 4 } });
  // A later export of the same name is not taken for made.
  expect(await watch(NAME, Number.MAX_SAFE_INTEGER)).toEqual({ status: "unverified" });
});

test("an editor behind the app in which Moxel works isn't taken for closed", async () => {
  // Read anew at each look at the screen, so changing it later affects the second check.
  let inputBusy = true;
  const { wiring } = setUp({
    observe: ({ project }) =>
      observedFrom({ app: "com.apple.mail" }, { project, bundles: [], inputBusy }),
    catalog: () => partOf({ editor: "resolve", installed: true }),
    caps: () => ["key"],
  });
  const args = { file: folder("Trip", `${NAME}.fcpxml`), timeline: NAME };
  const need = { runId: "r1", recipe: "resolve.import-timeline", args, bundleId: undefined };
  expect(await wiring.lane.check(need)).toEqual({ ok: false, why: "input-busy" });
  inputBusy = false;
  expect(await wiring.lane.check(need)).toMatchObject({ why: "command-unverified" }); // its menus show only in front
});

// Both cases get the same refusal from the menus. It is replaced when Final Cut is not in front,
// and kept when it is, since then the menus could have been seen.
test.each([
  { app: "com.apple.Safari", why: "final-cut-not-running" },
  { app: APP, why: "command-unverified" },
])(
  "menus that can't be read mean that Final Cut is behind another app, or say so: $app",
  async ({ app, why }) => {
    const { wiring } = setUp({
      observe: ({ project }) => observedFrom({ app }, { project, bundles: [APP] }),
      catalog: () =>
        partOf({ commands: [{ id: "ShareDefaultDestination", verified: { how: "static" } }] }),
    });
    const args = { project: NAME, name: NAME, out_dir: folder() };
    const need = { runId: "r1", recipe: "fcp.export-file", args, bundleId: undefined };
    expect(await wiring.lane.check(need)).toEqual({ ok: false, why });
  },
);

test("a sequence with two spaces in its name is known as open in Premiere Pro", async () => {
  // The two spaces must not matter: runs of spaces are made single on both sides before the names
  // are compared.
  const sequence = "Talk  with Ada (Ottervale r1)";
  const app = "com.adobe.PremierePro.26";
  const scene = {
    app,
    windowTitle: "Premiere Pro",
    targets: [{ label: `Program: ${sequence}` }],
    menus: [{ path: "File > Export > Media…", shortcut: "⌘M", enabled: true }],
  };
  // Since the open sequence is given, it alone decides. The window title names no sequence and
  // isn't asked.
  const { wiring } = setUp({
    observe: ({ project }) =>
      observedFrom(scene, { project, open: openSequence(scene), bundles: [app], keepScene: true }),
    catalog: () => partOf({ editor: "premiere", installed: true, lang: "en", bundle: app }),
    caps: () => ["key"],
  });
  // For this recipe the wanted name comes from the sequence, while project is the path of the XML
  // file.
  const args = { jobDir: folder(), project: folder(`${sequence}.xml`), sequence };
  const need = { runId: "r1", recipe: "premiere.export-media", args, bundleId: undefined };
  expect(await wiring.lane.check(need)).toEqual({ ok: true });
});
