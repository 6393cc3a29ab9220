/*
 * Runs a Studio session and its entry over a scripted editing lane, and checks what becomes of a
 * plan when it is changed in the window or by words. Most tests ask for an edit with lane.enter,
 * let changeLook open the plan and price it anew, and start it from the card. The others open the
 * plan directly and speak to the session. Lane, session and spoken lines all hold state, so each
 * test gets a new rig.
 */
import { writeFileSync } from "node:fs";
import { beforeEach, expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { plannedJob, scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { createLaneIntake } from "../../intake/index.ts";
import { createBrandKitStore } from "../brand-kit/index.ts";
import { createStudioEntry } from "../entry.ts";
import { createStudioStore } from "../store.ts";
import { createStudioSession, type SessionDeps } from "./index.ts";

const folder = testFolder();
let rig: ReturnType<typeof createRig>;
beforeEach(() => {
  rig = createRig();
});

/** The Studio over a real editing lane. */
function createRig() {
  const scripted = scriptLane(folder);
  const { lane, deps, clock } = scripted;
  const flags = { ...deps.flags(), studio: true, pc: true };
  // Changes deps in place, because a copy would leave the object that scriptLane returned as it
  // was. Tests replace members of that same object later.
  Object.assign(deps, { openEditor: async () => true, flags: () => flags });
  const spoken: string[] = [];
  const accountFiles = { accountDir: () => folder("account"), now: () => clock.now() };
  // The cast lets this leave out members of SessionDeps, such as pickers, bed and logoImage. A
  // step that reads one of those would find undefined here.
  const session = createStudioSession({
    clock,
    platform: { id: "windows" },
    lane,
    context: { build: async () => ({ editor: "finalcut" }) },
    stills: { forSeed: async () => ({ ok: true, stills: [] }) },
    kit: createBrandKitStore(accountFiles),
    store: createStudioStore(accountFiles),
    issued: { has: () => true },
    media: { clear() {} },
    exporter: { dismiss() {} },
    say: (line: string) => void spoken.push(line),
    changed() {},
  } as unknown as SessionDeps);
  // Never counts as open and does nothing when told to open, so only the session tells whether an
  // edit was opened.
  const window = { open() {}, isOpen: () => false, reload: () => true, changed() {} };
  const entry = createStudioEntry({
    lane,
    session,
    window: window as unknown as Parameters<typeof createStudioEntry>[0]["window"],
    enabled: () => true,
  });
  /** Taps Change on the card, chooses another look in the window, and has the plan shown. */
  async function changeLook(): Promise<void> {
    await entry.cardAction("video-change");
    // When the card action opened no edit, nothing is chosen or priced, and the test judges by
    // what the lane does next.
    if (!session.isOpen()) return;
    await session.set("captions.look", "neon");
    expect(await session.price()).toMatchObject({ priced: true });
  }
  return { ...scripted, session, spoken, changeLook };
}

test("a change to a plan of two recordings drops neither", async () => {
  const { lane, deps, changeLook } = rig;
  const files = ["Monday", "Tuesday"].map((name) => folder(`${name}.mov`));
  for (const file of files) writeFileSync(file, "x");
  // Taken out before deps.intake is replaced, since the new function would otherwise call itself
  // without end.
  const { intake } = deps;
  deps.pickRecordings = async () => files;
  // Lays the asked file over the usual answer, so Monday and Tuesday each keep their own. With no
  // file asked for, the usual answer stands.
  deps.intake = async (asked) => ({
    ...(await intake(asked)),
    ...(asked.file && { file: asked.file }),
  });
  let planned = 0;
  // Numbers the jobs job-1, job-2 and so on, so that no two plans share an id.
  deps.jobs.planVideo = async () => {
    planned += 1;
    return plannedJob(`job-${planned}`);
  };
  await lane.enter({ entry: "voice", text: "Cut the pauses out of these recordings" });
  await changeLook();
  await lane.cardAction("video-start");
  expect(lane.list().filter(({ state }) => state === "running")).toHaveLength(2);
});

test("Moxel goes on speaking the language that the edit was asked for in", async () => {
  const { lane, said, changeLook } = rig;
  await lane.enter({ entry: "voice", text: "edit this and cut the pauses", language: "hi" });
  await changeLook();
  await lane.cardAction("video-start");
  lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 20 });
  // Delivery may go on after onJobEvent returns, so the state is polled first and the last line
  // said is read only then.
  await vi.waitFor(() => expect(lane.list()[0]?.["state"]).toMatch(/^delivered/));
  // Hindi is written in Devanagari, so one letter of that script shows that the language outlived
  // the new plan.
  expect(said.at(-1)).toMatch(/\p{Script=Devanagari}/u);
});

test("the user is asked once which sound is the voice", async () => {
  const { lane, deps, changeLook } = rig;
  writeFileSync(folder("Talk.wav"), "x");
  // Borrows the source and file of the rig's usual answer for the intake built below, which can
  // then put its question about the sound through choose.
  const found = await deps.intake({ text: "" });
  if (!found.ok) throw new Error(found.why);
  const choose = vi.fn(async () => ({ id: "a" }));
  deps.intake = createLaneIntake({
    probe: async () => ({ duration_s: 300 }),
    facts: async () => found.source,
    canExport: async () => true,
    inventory: async () => null,
    choose,
    pickFile: async () => ({ file: found.file }),
    outRoot: () => null,
    movies: folder(),
  });
  await lane.enter({ entry: "voice", text: "edit this and cut the pauses" });
  expect(choose).toHaveBeenCalledOnce();
  await changeLook();
  // The count covers the whole test, so a second question while the change was priced would make
  // it 2.
  expect(choose).toHaveBeenCalledOnce();
});

test("words change the open plan over what was chosen there, and price it anew", async () => {
  const { lane, session, spoken, namesOf, asked } = rig;
  await session.open(await asked());
  await session.set("shape.aspect", "1:1");
  // Both are asked before either is awaited, so they overlap. The last plan's request must still
  // hold both, in the order they were asked.
  const both = [
    session.ask("no captions", { via: "voice" }),
    session.ask("make the intro shorter", { via: "voice" }),
  ];
  await Promise.all(both);
  expect(session.state()).toMatchObject({
    spec: { shape: { aspect: "1:1" }, captions: { look: "none" } },
    price: { state: "priced" },
  });
  expect(namesOf("plan").at(-1)).toMatchObject({
    aspect: "1:1",
    request: "edit this with bold captions. no captions. make the intro shorter",
  });
  expect(spoken).toEqual([expect.stringContaining("on screen")]);
  // Pricing anew must not leave the earlier plan's card waiting beside the new one.
  expect(lane.list().filter(({ state }) => state === "awaiting-approval")).toHaveLength(1);
});

test("once the plan was started, words don't plan another edit", async () => {
  const { lane, session, spoken, namesOf, asked } = rig;
  await session.open(await asked());
  await lane.cardAction("video-start");
  await session.ask("no captions", { via: "voice" });
  // The one plan is from before the start. A second would mean that the words were planned as
  // another edit.
  expect([namesOf("plan").length, spoken]).toEqual([1, [expect.stringContaining("being made")]]);
});
