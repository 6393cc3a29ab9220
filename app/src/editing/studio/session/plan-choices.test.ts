import { expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestStudio } from "#dev/test-kit/video/studio-session.ts";
import { deferred } from "#main/shared/async.ts";

const folder = testFolder();

test("a choice marks its field, makes the price stale, and never brings a path to the page", async () => {
  const { session } = createTestStudio(folder);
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

test("choices without a price outlast the window, and the card that doesn't know them stays away", async () => {
  const { session, lane } = createTestStudio(folder);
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
  const { session, lane, pickers, issued } = createTestStudio(folder);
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
  const { session, lane, deps } = createTestStudio(folder);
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
  const { session, lane } = createTestStudio(folder);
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
  const { session } = createTestStudio(folder);
  await session.open("edit-1");
  expect(await session.set(path, value)).toEqual({ ok: false, ...refusal });
});

test("a LUT may be named as its file is, with underscores", async () => {
  const { session } = createTestStudio(folder);
  await session.open("edit-1");
  await session.set("colour.grade", "lut");
  expect(await session.set("colour.lutName", "Sony_SLog3")).toMatchObject({
    spec: { colour: { lutName: "Sony SLog3" } },
  });
});

test("the files that were chosen for a spoken request stay when its plan is changed", async () => {
  const { session, lane, issued } = createTestStudio(folder);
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
  const { session, lane, issued } = createTestStudio(folder);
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
