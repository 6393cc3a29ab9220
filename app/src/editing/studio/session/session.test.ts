import { mkdirSync, realpathSync, writeFileSync } from "node:fs";
import { beforeEach, expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { defaultSpec, setField } from "#main/jobs/edit-spec/index.ts";
import { createIssuedPaths } from "#main/services/security/issued-paths.ts";
import { deferred } from "#main/shared/async.ts";
import { createBrandKitStore } from "../brand-kit/index.ts";
import { createStudioMedia } from "../media.ts";
import { createStudioStore } from "../store.ts";
import { createStudioSession, type SessionDeps } from "./index.ts";

const folder = testFolder();
const ADDRESS = /^ot-media:\/\/m\/[0-9a-f]{32}$/;
let time: number;
let rig: ReturnType<typeof createRig>;

beforeEach(() => {
  time = 1000;
  rig = createRig();
});

function createRig() {
  const file = folder("talk.mov");
  for (const name of ["talk.mov", "side.mov", "song.m4a", "logo.png", "secret.mov"])
    writeFileSync(folder(name), name);
  const seed = {
    ok: true as const,
    runId: "edit-1",
    file,
    name: "Talk",
    editor: "finalcut" as const,
    source: { width: 1920, height: 1080, duration_s: 60, fps: "25" },
    words: "cut the pauses",
    spec: setField(defaultSpec(), "captions.look", "neon"),
    song: null as string | null,
    reference: null as string | null,
    folders: [] as string[],
    subtitles: null as string | null,
    cameras: [] as string[],
    finalCut: null,
    editorOnly: false,
  };
  const made = {
    ...seed,
    revision: 3,
    finalCutReady: true,
    inFinalCut: false,
    finalCutFailed: false,
    outDir: folder(),
    companion: null,
    used: { music: folder("song.m4a"), cameras: [folder("side.mov")], broll: [] },
    picks: { music: folder("song.m4a"), cameras: [], broll: [] },
    wrote: [],
  };
  const media = [
    { id: "a", kind: "video", file },
    { id: "b", kind: "audio", file: folder("song.m4a") },
    { id: "c", kind: "video", file: folder("secret.mov") },
    { id: "s", kind: "video", file: folder("side.mov") },
    { id: "d", kind: "image", file: folder("logo.png") },
    { id: "e", kind: "image", file },
    { id: "e", kind: "video", file },
  ];
  const timeline = {
    ok: true as const,
    revision: 3,
    project: "Talk",
    spec: { v: 1, output: { file: folder("Talk r3.mp4") }, media, logo: { media: "d" } },
    held: [],
    handles: { v: 1, words: [{ start: 0, end: 1, w: "hi", trim: true }] },
    handlesOmitted: null,
  };
  const runs: Record<string, object> = {
    "edit-1": { state: "awaiting-approval", credits: 20, about: 10, eta_s: 180 },
  };
  const lane = {
    studioSeed: vi.fn((runId: string) => ({ ...seed, runId })),
    studioEditorSeed: vi.fn((runId: string) => ({ ...made, runId })),
    priceOnCard: (runId: string) => runs[runId] ?? {},
    editorTimeline: vi.fn(async () => timeline as unknown),
    status: (runId: string) => runs[runId] ?? null,
    history: async () => ({ back: { runId: "edit-0", version: 2 }, forward: null, versions: [] }),
    revert: vi.fn(async (): Promise<unknown> => ({ ok: false, error: "nothing-to-redo" })),
    revise: vi.fn(async (): Promise<unknown> => ({ ok: true, runId: "edit-9", revision: 4 })),
    reviseOps: vi.fn(),
    openInFinalCut: vi.fn(async () => ({ ok: true, imported: "refused" })),
    request: vi.fn(async (): Promise<unknown> => ({ ok: true, runId: "edit-2", line: "" })),
    setAside: vi.fn(),
    bringBack: vi.fn(),
    showInEditor: vi.fn(async () => ({ ok: true })),
  };
  const accountFiles = { accountDir: () => folder("account"), now: () => time };
  const issued = createIssuedPaths({ now: () => time });
  const pickers = { pick: vi.fn<SessionDeps["pickers"]["pick"]>() };
  const exporter = {
    start: vi.fn(async () => ({ ok: true as const })),
    state: () => ({ state: "idle" as const }),
    cancel: vi.fn(() => ({ ok: false as const, why: "idle" as const })),
    reveal: vi.fn(),
    dismiss: vi.fn(),
  };
  const addresses = createStudioMedia();
  const deps = {
    clock: { now: () => time },
    platform: { id: "mac" },
    lane,
    context: { build: vi.fn(async ({ editor }) => ({ editor, editors: ["finalcut", "resolve"] })) },
    stills: { forSeed: async () => ({ ok: true, stills: [] }) },
    kit: createBrandKitStore(accountFiles),
    store: createStudioStore(accountFiles),
    pickers,
    pickKitFile: vi.fn(async () => folder("logo.png")),
    issued,
    media: addresses,
    bed: { renderBed: vi.fn(), cancelBed: vi.fn(), folder: () => null },
    exporter,
    logoImage: async () => ({ dataUrl: "data:image/png;base64,", width: 2, height: 1 }),
    loopFiles: null,
    loopRoots: [],
    proofRetry: null,
    say: vi.fn(),
    changed: vi.fn(),
  };
  const session = createStudioSession(deps as unknown as SessionDeps);
  return { session, deps, lane, runs, issued, pickers, exporter, addresses, timeline };
}

// ---- a plan

test("a choice marks its field, makes the price stale, and never brings a path to the page", async () => {
  const { session } = rig;
  const opened = await session.open("edit-1");
  expect(opened).toMatchObject({ ok: true, price: { state: "priced" } });
  const state = await session.set("captions.look", "boxed");
  expect(state).toMatchObject({
    spec: { captions: { look: "boxed" }, fixed: { "captions.look": true } },
    price: { state: "stale", line: expect.stringMatching(/credits.* · ready in about 3 min$/) },
  });
  expect(JSON.stringify(state)).not.toContain(folder());
  expect(JSON.stringify(state)).not.toContain("cut the pauses");
});

test("a plan that was started waits for its edit and then shows it, and is priced again only after a change", async () => {
  const { session, lane, runs } = rig;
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

test("choices without a price outlast the window, and the card that doesn't know them stays away", async () => {
  const { session, lane } = rig;
  await session.open("edit-1");
  await session.set("captions.look", "boxed");
  session.cancel();
  expect(await session.open("edit-7")).toMatchObject({ spec: { captions: { look: "neon" } } });
  expect(await session.open("edit-1")).toMatchObject({
    spec: { captions: { look: "boxed" } },
    price: { state: "stale" },
  });
  expect(lane.setAside).toHaveBeenCalledTimes(2);
  await session.price();
  session.cancel();
  expect(await session.open("edit-2")).toMatchObject({ price: { state: "none" } });
});

test("a plan that is opened again has the song that was picked for it, and a change made while it was priced", async () => {
  const { session, lane, pickers, issued } = rig;
  await session.open("edit-1");
  const paths = [folder("song.m4a")];
  issued.issue(paths);
  pickers.pick.mockResolvedValue({ ok: true, kind: "music", paths });
  await session.pick("music");
  await session.price();
  session.cancel();
  const picked = { music: "song.m4a" };
  expect(await session.open("edit-2")).toMatchObject({ ctx: { picked }, price: { state: "none" } });

  const asked = deferred<unknown>();
  lane.request.mockReturnValue(asked.promise);
  const pricing = session.price();
  await session.set("captions.look", "boxed");
  session.cancel();
  asked.resolve({ ok: true, runId: "edit-3", line: "" });
  expect(await pricing).toEqual({ ok: false, why: "closed" });
  expect(await session.open("edit-3")).toMatchObject({
    ctx: { picked },
    spec: { captions: { look: "boxed" } },
  });
});

test("the next plan starts from the user's default and brand kit, but for what its request asked for", async () => {
  const { session, lane, deps } = rig;
  await session.open("edit-7");
  await session.set("captions.look", "boxed");
  await session.set("shape.aspect", "9:16");
  expect(session.saveDefault()).toMatchObject({ ok: true });
  const captionLook = { style: "boxed", overrides: { position: "top" } };
  expect(deps.kit.write({ captionLook, defaults: { level: "social" } }).ok).toBe(true);
  expect(await session.open("edit-1")).toMatchObject({
    spec: {
      captions: { look: "neon", position: "top" },
      shape: { aspect: "9:16" },
      sound: { level: "social" },
    },
    price: { state: "stale" },
  });
  const seedOf = lane.studioSeed.getMockImplementation()!;
  lane.studioSeed.mockImplementation((runId) => ({ ...seedOf(runId), isFromStudio: true }));
  expect(await session.open("edit-2")).toMatchObject({ spec: { shape: { aspect: "source" } } });
});

test("the plan's card leaves at the first change, and returns when the window closes", async () => {
  const { session, lane } = rig;
  await session.open("edit-1");
  expect(lane.setAside).not.toHaveBeenCalled();
  await session.set("captions.look", "boxed");
  expect(lane.setAside).toHaveBeenLastCalledWith("edit-1");
  session.cancel();
  expect(lane.bringBack).toHaveBeenLastCalledWith("edit-1");
});

test.each([
  { path: "preset", value: "podcast", why: "bad-field" },
  { path: "editor", value: "premiere", why: "bad-value" },
  { path: "captions.look", value: "comic", why: "bad-value" },
  { path: "kit.logo.size", value: "large", why: "no-logo" },
  {
    path: "outputs.clips.range",
    value: { fromS: 5, toS: 12 },
    why: "bad-value",
    line: "Choose at least 10 seconds, from an earlier to a later time",
  },
])("refuses $path = $value as $why", async ({ path, value, ...refusal }) => {
  await rig.session.open("edit-1");
  expect(await rig.session.set(path, value)).toEqual({ ok: false, ...refusal });
});

test("a LUT may be named as its file is, with underscores", async () => {
  await rig.session.open("edit-1");
  await rig.session.set("colour.grade", "lut");
  expect(await rig.session.set("colour.lutName", "Sony_SLog3")).toMatchObject({
    spec: { colour: { lutName: "Sony SLog3" } },
  });
});

test("a price that a change overtook is stale, and moves the window to the new plan", async () => {
  const { session, lane } = rig;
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

test("what a page was typing when another edit opened doesn't change that edit", async () => {
  const { session } = rig;
  await session.open("edit-1");
  await session.fresh();
  expect(await session.set("cut.fillers", false)).toMatchObject({ ok: true });
  await session.open("edit-5");
  expect(await session.set("cut.fillers", false)).toEqual({ ok: false, why: "closed" });
  await session.fresh();
  expect(await session.set("cut.fillers", false)).toMatchObject({ ok: true });
});

test("a song that may no longer be read is asked for again before the edit is priced", async () => {
  const { session, lane, pickers, issued } = rig;
  await session.open("edit-1");
  const paths = [folder("song.m4a")];
  issued.issue(paths);
  pickers.pick.mockResolvedValue({ ok: true, kind: "music", paths });
  expect(await session.pick("music")).toMatchObject({
    picked: true,
    ctx: { picked: { music: "song.m4a" } },
  });
  await session.price();
  time += 11 * 60_000;
  expect(await session.price()).toMatchObject({
    priced: false,
    price: { state: "failed", why: "Please choose the music again" },
  });
  await session.price();
  const sent = lane.request.mock.calls.map(([request]: unknown[]) => Object(request).picks.music);
  expect(sent).toEqual([folder("song.m4a"), null]);
});

test("the files that were chosen for a spoken request stay when its plan is changed", async () => {
  const { session, lane, issued } = rig;
  const [song, side] = [folder("song.m4a"), folder("side.mov")];
  const seedOf = lane.studioSeed.getMockImplementation()!;
  lane.studioSeed.mockImplementation((runId) => ({
    ...seedOf(runId),
    song,
    cameras: [side],
    reference: side,
    folders: [folder()],
  }));
  issued.issue([song, side, folder()]);
  expect(await session.open("edit-1")).toMatchObject({
    ctx: { picked: { music: "song.m4a", cameras: ["side.mov"] } },
  });
  await session.set("captions.look", "boxed");
  await session.price();
  expect(lane.request).toHaveBeenCalledWith(
    expect.objectContaining({
      picks: { music: song, cameras: [side], reference: side, broll: [folder()], subtitles: null },
    }),
  );
});

test("the subtitle file chosen for a price goes with the next one, until another is asked for", async () => {
  const { session, lane, issued } = rig;
  const seedOf = lane.studioSeed.getMockImplementation()!;
  const file = folder("talk.srt");
  issued.issue([file]);
  await session.open("edit-1");
  lane.studioSeed.mockImplementation((runId) => ({ ...seedOf(runId), subtitles: file }));
  await session.price();
  await session.set("captions.look", "boxed");
  await session.price();
  await session.set("captions.ownFile", true);
  await session.price();
  const sent = lane.request.mock.calls.map(([request]: unknown[]) => Object(request).picks);
  expect(sent.map(({ subtitles }) => subtitles)).toEqual([null, file, null]);
});

test("the brand kit is laid under what the user set", async () => {
  const { session } = rig;
  await session.open("edit-1");
  await session.set("kit.captionLook.style", "boxed");
  expect(await session.set("kit.defaults.aspect", "1:1")).toMatchObject({
    spec: { captions: { look: "neon" }, shape: { aspect: "1:1" } },
    ctx: { kit: { captionLook: { style: "boxed" } } },
  });
  expect(await session.choose("kit.logo")).toMatchObject({
    picked: true,
    ctx: { kit: { logo: { name: "logo.png" } } },
  });
});

test("of two openings the last stands, and a closed edit answers nothing", async () => {
  const { session } = rig;
  const first = session.open("edit-1");
  const second = session.open("edit-5");
  expect([await first, (await second).ok, session.runId()]).toEqual([
    { ok: false, why: "closed" },
    true,
    "edit-5",
  ]);
  session.cancel();
  expect(await session.set("cut.fillers", false)).toEqual({ ok: false, why: "closed" });
});

// ---- an edit that was made

test("the page can play the edit's own files, by their addresses alone", async () => {
  const { session, addresses } = rig;
  const state = await session.openEditor("edit-1");
  expect(state).toMatchObject({
    mode: "editor",
    history: { back: { version: 2 }, forward: null },
    edit: {
      logo: { gone: true },
      spec: {
        output: { name: "Talk r3.mp4" },
        media: [
          { id: "a", url: expect.stringMatching(ADDRESS) },
          { id: "b", url: expect.stringMatching(ADDRESS) },
          { id: "c", kind: "video" },
          { id: "s", url: expect.stringMatching(ADDRESS) },
          { id: "d", kind: "image" },
          { id: "e", kind: "image" },
          { id: "e", kind: "video" },
        ],
      },
    },
  });
  expect(JSON.stringify(state)).not.toContain(folder());
  expect(JSON.stringify(state).match(/ot-media/g)).toHaveLength(3);
  expect(await session.set("cut.fillers", false)).toEqual({ ok: false, why: "made-edit" });
  session.cancel();
  expect(addresses.size()).toBe(0);
});

test("the kit's own logo is drawn", async () => {
  const { session, deps } = rig;
  mkdirSync(folder("account"), { recursive: true });
  deps.kit.write({ logo: { file: folder("logo.png") } });
  expect(await session.openEditor("edit-1")).toMatchObject({ edit: { logo: { has: true } } });
  expect(await session.logo()).toMatchObject({ ok: true, width: 2 });
});

test("a movie reads only the files that the edit used, and says which one it misses", async () => {
  const { session, exporter } = rig;
  await session.openEditor("edit-1");
  await session.exportMovie({ codec: "h264", captions: "none", alsoFinalCut: false });
  const [request] = exporter.start.mock.calls[0] as unknown as [
    { allowed(file: string): boolean; missing: string; name: string; dir: string },
  ];
  expect(request).toMatchObject({ missing: "other", name: "Talk r3", dir: folder() });
  const mayRead = (name: string) => request.allowed(realpathSync(folder(name)));
  expect(["talk.mov", "side.mov", "song.m4a", "secret.mov", "logo.png"].map(mayRead)).toEqual([
    true,
    true,
    true,
    false,
    false,
  ]);
});

test("one change at a time: the next is refused aloud until the first is made", async () => {
  const { session, lane, runs, deps } = rig;
  await session.openEditor("edit-1");
  expect(await session.askChange("  ", { via: "typed" })).toMatchObject({ why: "empty" });
  await session.askChange(` ${"x".repeat(600)}`, { via: "typed", inWindow: true });
  expect(lane.revise).toHaveBeenCalledWith("edit-1", "x".repeat(500), {
    via: "typed",
    isShown: true,
  });
  runs["edit-9"] = { state: "awaiting-approval" };
  expect(session.concerns("edit-9")).toBe(true);
  const second = await session.askChange("shorter", { via: "voice" });
  expect(second).toMatchObject({ ok: false, why: "change-waiting", ask: { change: "waiting" } });
  expect(deps.say).toHaveBeenCalledWith(Object(second).line);
  expect(await session.handEdit({ ops: [], base: 3 })).toMatchObject({ why: "change-waiting" });
  runs["edit-9"] = { state: "awaiting-approval", starting: true };
  expect(session.state()).toMatchObject({ ask: { change: "making" } });
  runs["edit-9"] = { state: "stopped", reason: "declined" };
  expect(session.state()).toMatchObject({ ask: { left: true } });
  runs["edit-9"] = { state: "stopped", reason: "change" };
  expect(session.state()).toMatchObject({ ask: { replaced: true } });
  runs["edit-9"] = { state: "delivered" };
  expect(await session.handEdit({ ops: [], base: 3 })).toMatchObject({ why: "bad-ops" });
  const refusal = { ok: false, error: "plan-waiting", line: "There's a plan waiting." };
  lane.reviseOps.mockResolvedValue(refusal);
  const lock = { op: "lock", range: { from: 0, to: 1 } };
  const ops = [{ op: "cut_words", first: 0, last: 0, why: "cut" }, lock];
  const { line } = refusal;
  expect(await session.handEdit({ ops, base: 3 })).toMatchObject({ why: "plan-waiting", line });
});

test("a closed window's change is still known when its edit opens again, until the account changes", async () => {
  const { session, runs } = rig;
  runs["edit-1"] = { jobId: "job-1" };
  runs["edit-0"] = { jobId: "job-1" };
  const idOf = async (runId: string) => Object(await session.openEditor(runId)).edit.id;
  const id = await idOf("edit-1");
  await session.askChange("shorter", { via: "typed" });
  session.cancel();
  runs["edit-9"] = { state: "stopped", reason: "declined" };
  expect(await session.openEditor("edit-1")).toMatchObject({ edit: { id }, ask: { left: true } });
  expect(await idOf("edit-0")).toBe(id); // another version
  expect(await idOf("edit-5")).not.toBe(id);
  session.forget();
  expect(await idOf("edit-1")).not.toBe(id);
  expect(session.state()).not.toHaveProperty("ask.left");
});

test("a change that is still being priced when its window closes is known in the next window", async () => {
  const { session, lane, runs, deps } = rig;
  await session.openEditor("edit-1");
  const priced = deferred<unknown>();
  lane.revise.mockReturnValue(priced.promise);
  const asked = session.askChange("shorter", { via: "typed" });
  session.cancel();
  expect(await session.openEditor("edit-1")).toMatchObject({ ask: { change: "asking" } });
  runs["edit-9"] = { state: "awaiting-approval" };
  deps.changed.mockClear();
  priced.resolve({ ok: true, runId: "edit-9" });
  expect(await asked).toEqual({ ok: false, why: "closed", taken: true });
  expect(deps.changed).toHaveBeenCalled();
  expect(session.state()).toMatchObject({ ask: { asked: true, change: "waiting" } });

  runs["edit-9"] = { state: "delivered" }; // and undone, which shows this version again
  lane.revise.mockResolvedValue({ ok: false });
  await session.askChange("warmer", { via: "typed" });
  expect(session.state()).toMatchObject({ ask: { busy: false, asked: false } });
});

test("Undo opens the version that the lane shows, and says why there is none", async () => {
  const { session, lane } = rig;
  await session.openEditor("edit-1");
  expect(await session.redo()).toMatchObject({
    ok: false,
    why: "nothing-to-redo",
    line: "This is the newest version.",
  });
  const moving = deferred<unknown>();
  lane.revert.mockReturnValue(moving.promise);
  const undoing = session.undo();
  expect([session.following(), await session.undo()]).toMatchObject([true, { why: "traveling" }]);
  moving.resolve({ ok: true, runId: "edit-0" });
  expect((await undoing).ok).toBe(true);
  expect(lane.editorTimeline).toHaveBeenLastCalledWith("edit-0", { local: true });
  expect(session.runId()).toBe("edit-0");
});

test("asking again for the edit that is shown leaves an Undo and a change of it alone", async () => {
  const { session, lane } = rig;
  await session.openEditor("edit-1");
  const moving = deferred<unknown>();
  lane.revert.mockReturnValue(moving.promise);
  const undoing = session.undo();
  await session.openEditor("edit-1");
  moving.resolve({ ok: true, runId: "edit-0" });
  expect(await undoing).toMatchObject({ ok: true });
  expect(session.runId()).toBe("edit-0");

  const asking = deferred<unknown>();
  lane.revise.mockReturnValue(asking.promise);
  const asked = session.askChange("shorter", { via: "typed" });
  await session.openEditor("edit-0");
  asking.resolve({ ok: true, runId: "edit-9" });
  expect(await asked).toMatchObject({ ok: true, ask: { asked: true } });
});

test("the music's preview of another version waits for the one that is being stopped", async () => {
  const { session, deps, timeline } = rig;
  const loop = folder("loop.caf");
  writeFileSync(loop, "a loop");
  timeline.spec.media = [{ id: "l", kind: "loop", file: loop }];
  Object.assign(timeline.spec, { music: { pieces: [{ media: "l", seq: { start: 0, end: 9 } }] } });
  const stopped = deferred<unknown>();
  const renderBed = vi.fn(async (_: unknown, file: string): Promise<unknown> => {
    if (renderBed.mock.calls.length === 1) return stopped.promise;
    writeFileSync(file, "music");
    return { ok: true, file };
  });
  const bed = { ...deps.bed, renderBed, folder: () => folder() };
  Object.assign(deps, { bed, loopFiles: async () => [loop], loopRoots: [folder()] });
  await session.openEditor("edit-1");
  await vi.waitFor(() => expect(renderBed).toHaveBeenCalled());
  await session.openEditor("edit-0");
  expect(bed.cancelBed).toHaveBeenCalled();
  stopped.resolve({ ok: false, code: "cancelled", words: null });
  expect(await session.bed()).toMatchObject({ bed: { state: "ready" } });
});

test("a timeline that couldn't be read is read again later, and keeps the change under way", async () => {
  const { session, lane, runs, timeline } = rig;
  lane.editorTimeline.mockResolvedValue({ ok: false, error: "unavailable" });
  expect(await session.openEditor("edit-1")).toMatchObject({ edit: null, editWhy: "unavailable" });
  await session.askChange("shorter", { via: "typed" });
  runs["edit-9"] = { state: "running" };
  lane.editorTimeline.mockResolvedValue(timeline);
  expect(await session.fresh()).toMatchObject({ edit: null });
  time += 6000;
  expect(await session.fresh()).toMatchObject({ edit: { revision: 3 }, ask: { change: "making" } });
});

test("a refused import can be tried again", async () => {
  const { session, lane } = rig;
  await session.openEditor("edit-1");
  expect(await session.openInFinalCut()).toMatchObject({
    why: "not-imported",
    finalCut: { ready: true, failed: true },
  });
  lane.openInFinalCut.mockResolvedValue({ ok: true, imported: "verified" });
  expect(await session.openInFinalCut()).toMatchObject({ ok: true, finalCut: { done: true } });
  expect(await session.openInFinalCut()).toEqual({ ok: false, why: "already-sent" });
});
