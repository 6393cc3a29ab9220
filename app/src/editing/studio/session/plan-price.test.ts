import { writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { plannedJob, scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { createTestStudio } from "#dev/test-kit/video/studio-session.ts";
import { deferred } from "#main/shared/async.ts";
import { createLaneIntake } from "../../intake/index.ts";
import { createBrandKitStore } from "../brand-kit/index.ts";
import { createStudioEntry } from "../entry.ts";
import { createStudioStore } from "../store.ts";
import { createStudioSession, type SessionDeps } from "./index.ts";

const folder = testFolder();

test("a plan that was started waits for its edit and then shows it, and is priced again only after a change", async () => {
  const { session, lane, runs } = createTestStudio(folder);
  await session.open("edit-1");
  runs["edit-1"] = { ...runs["edit-1"], state: "running" };
  expect(session.state()).toMatchObject({ price: { state: "making" } });
  expect(await session.price()).toMatchObject({ ok: false, why: "busy" });
  runs["edit-1"] = { ...runs["edit-1"], state: "delivered" };
  expect(session.state()).toMatchObject({ price: { state: "made" } });
  await session.price();
  expect(lane.showInEditor).toHaveBeenCalledWith("edit-1");
  expect(lane.request).not.toHaveBeenCalled();
  expect(await session.set("captions.look", "boxed")).toMatchObject({ price: { state: "stale" } });
  await session.price();
  expect(lane.request).toHaveBeenCalledOnce();
});

test("a price that a change overtook is stale, and moves the window to the new plan", async () => {
  const { session, lane } = createTestStudio(folder);
  await session.open("edit-1");
  const asked = deferred<unknown>();
  lane.request.mockReturnValue(asked.promise);
  const pricing = session.price();
  expect(await session.price()).toEqual({ ok: false, why: "busy" });
  await session.set("cut.fillers", false);
  asked.resolve({ ok: true, runId: "edit-2", line: "" });
  expect(await pricing).toMatchObject({ priced: true, price: { state: "stale" } });
  expect(lane.setAside).toHaveBeenLastCalledWith("edit-2");
  expect(session.runId()).toBe("edit-2");
  lane.request.mockResolvedValue({ ok: false, why: "no-plan", line: "No engine answered." });
  expect(await session.price()).toMatchObject({
    ok: true,
    priced: false,
    price: { state: "failed", why: "No engine answered." },
  });
});

test("a song that may no longer be read is asked for again before the edit is priced", async () => {
  const { session, lane, pickers, issued, clock } = createTestStudio(folder);
  await session.open("edit-1");
  const paths = [folder("song.m4a")];
  issued.issue(paths);
  pickers.pick.mockResolvedValue({ ok: true, kind: "music", paths });
  expect(await session.pick("music")).toMatchObject({
    picked: true,
    ctx: { picked: { music: "song.m4a" } },
  });
  await session.price();
  await clock.advance(11 * 60_000);
  expect(await session.price()).toMatchObject({
    priced: false,
    price: { state: "failed", why: "Please choose the music again" },
  });
  await session.price();
  const sent = lane.request.mock.calls.map(([request]: unknown[]) => Object(request).picks.music);
  expect(sent).toEqual([folder("song.m4a"), null]);
});

/** The Studio over a real editing lane. */
function overLane() {
  const scripted = scriptLane(folder);
  const { lane, deps, clock } = scripted;
  const flags = { ...deps.flags(), studio: true, pc: true };
  Object.assign(deps, { openEditor: async () => true, flags: () => flags });
  const spoken: string[] = [];
  const accountFiles = { accountDir: () => folder("account"), now: () => clock.now() };
  const kit = createBrandKitStore(accountFiles);
  const session = createStudioSession({
    clock,
    platform: { id: "windows" },
    lane,
    context: { build: async () => ({ editor: "finalcut" }) },
    stills: { forSeed: async () => ({ ok: true, stills: [] }) },
    kit,
    store: createStudioStore(accountFiles),
    issued: { has: () => true },
    media: { clear() {} },
    exporter: { dismiss() {} },
    say: (line: string) => void spoken.push(line),
    changed() {},
  } as unknown as SessionDeps);
  const window = { open() {}, isOpen: () => false, reload() {}, changed() {} };
  const entry = createStudioEntry({
    lane,
    session,
    window: window as unknown as Parameters<typeof createStudioEntry>[0]["window"],
    enabled: () => true,
  });
  /** Taps Change on the card, chooses another look in the window, and has the plan shown. */
  async function changeLook(): Promise<void> {
    await entry.cardAction("video-change");
    if (!session.isOpen()) return;
    await session.set("captions.look", "neon");
    expect(await session.price()).toMatchObject({ priced: true });
  }
  return { ...scripted, kit, session, spoken, changeLook };
}

test("a plan that nobody has changed opens with its price, also if the brand kit has a mood for music", async () => {
  const { lane, kit, session, asked } = overLane();
  expect(kit.write({ defaults: { mood: "calm" } }).ok).toBe(true);
  const runId = await asked("edit my video"); // without music, its mood is not part of the plan
  expect(await session.open(runId)).toMatchObject({ ok: true, price: { state: "priced" } });
  expect(lane.frontCard()).toEqual({ kind: "plan", runId }); // the card with Start stays
});

test("a change to a plan of two recordings drops neither", async () => {
  const { lane, deps, picks, changeLook } = overLane();
  picks("Monday", "Tuesday");
  let planned = 0;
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
  const { lane, said, changeLook } = overLane();
  await lane.enter({ entry: "voice", text: "edit this and cut the pauses", language: "hi" });
  await changeLook();
  await lane.cardAction("video-start");
  lane.onJobEvent({ type: "job-done", jobId: "job-1", spent: 20 });
  await vi.waitFor(() => expect(lane.list()[0]?.["state"]).toMatch(/^delivered/));
  expect(said.at(-1)).toMatch(/\p{Script=Devanagari}/u);
});

test("the user is asked once which sound is the voice", async () => {
  const { lane, deps, changeLook } = overLane();
  writeFileSync(folder("Talk.wav"), "x");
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
  expect(choose).toHaveBeenCalledOnce();
});

test("words change the open plan over what was chosen there, and price it anew", async () => {
  const { lane, session, spoken, namesOf, asked } = overLane();
  await session.open(await asked());
  await session.set("shape.aspect", "1:1");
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
  expect(lane.list().filter(({ state }) => state === "awaiting-approval")).toHaveLength(1);
});

test("once the plan was started, words don't plan another edit", async () => {
  const { lane, session, spoken, namesOf, asked } = overLane();
  await session.open(await asked());
  await lane.cardAction("video-start");
  await session.ask("no captions", { via: "voice" });
  expect([namesOf("plan").length, spoken]).toEqual([1, [expect.stringContaining("being made")]]);
});
