/*
 * Checks what a plan reports back and what it hands to the engine. The `resolveAsks` stubs write
 * into the params object they are given, which is how chosen files and styles enter a plan. Where
 * a style is involved, the tests spy on the engine's `plan` and read its first argument, because a
 * setting that was left out shows only there.
 */
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestJobs } from "#dev/test-kit/video/scripted-jobs.ts";

const folder = testFolder();

test("a plan names the song and the cameras that were chosen for it, since only its own files may be exported", async () => {
  const { plan } = createTestJobs(folder, {
    deps: {
      async resolveAsks(params) {
        params["music"] = { file: "/songs/mine.mp3", duration_s: 60 };
        params["angles"] = [{ file: "/side.mov", duration_s: 60, width: 1, height: 1 }];
        return { notDone: [] };
      },
    },
  });
  expect(await plan({ asks: { music: {} } })).toMatchObject({
    song: "/songs/mine.mp3",
    cameras: ["/side.mov"],
  });
});

test.each([
  {
    name: "the newest style leaves out what the words left open",
    styleId: null,
    aspect: undefined,
  },
  {
    name: "a style that the request names leaves the request as it is",
    styleId: "s1",
    aspect: "1:1",
  },
])("$name", async ({ styleId, aspect }) => {
  const rig = createTestJobs(folder, {
    deps: {
      // Answers each id with the same 9:16 style, so the two cases differ in whether the request's
      // own 1:1 survives beside it.
      savedStyle: async () => ({ aspect: "9:16" }),
      async resolveAsks(params) {
        // Sets an id only where the request gave none, so "s1" stays as it was.
        params["styleId"] ??= "newest";
        return { notDone: [] };
      },
    },
  });
  const plan = vi.spyOn(rig.engine, "plan");
  const asks = { style: "mine", styleSaid: {} };
  await rig.planned({ aspect: "1:1", asks, ...(styleId && { styleId }) });
  expect(plan.mock.calls[0]?.[0]).toMatchObject({ style: { aspect: "9:16" } });
  expect(Object(plan.mock.calls[0]?.[0]).aspect).toBe(aspect);
});

test.each([
  { said: {}, captions: { burn: true }, byStyle: ["captionLook"] },
  { said: { captions: true }, captions: { burn: true, style: "clean" } },
])("a video to match sets the captions' look, unless the words did: $said", async (wanted) => {
  const rig = createTestJobs(folder, {
    deps: {
      async resolveAsks(params) {
        params["reference"] = { use: "style", style: { captions: { style: "neon" } } };
        return { notDone: [] };
      },
    },
  });
  const plan = vi.spyOn(rig.engine, "plan");
  const asks = { reference: "style", styleSaid: wanted.said };
  const answer = await rig.plan({ captions: { burn: true, style: "clean" }, asks });
  // With nothing said, "clean" is removed and `burn` stays; with captions said, both stay and
  // `byStyle` is undefined, because an empty list is left out of the answer.
  expect(Object(plan.mock.calls[0]?.[0]).captions).toEqual(wanted.captions);
  expect(Object(answer).byStyle).toEqual(wanted.byStyle);
});
