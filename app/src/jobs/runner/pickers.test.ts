import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { pickersFor } from "#dev/test-kit/video/file-pickers.ts";
import { registerJobsIpc, type JobCalls } from "../ipc/jobs.ts";

test("a page may plan with the recording that was picked, and with no other", async () => {
  const { pickers, issuedPaths } = pickersFor(["/films/talk.mov"]);
  const page = createTestChannels();
  const planForWindow = vi.fn((_params: unknown, issued: { has(path: unknown): boolean }) =>
    Promise.resolve({ ok: issued.has("/films/talk.mov"), other: issued.has("/etc/passwd") }),
  );
  registerJobsIpc({
    channels: page.registry,
    fromTrustedFrame: page.fromTrustedFrame,
    issuedPaths,
    calls: { pickers, runner: { planForWindow } } as unknown as JobCalls,
  });
  expect(await page.ask("jobs:plan-video", {})).toEqual({ ok: false, other: false });
  expect(await page.ask("jobs:pick-recording")).toMatchObject({
    ok: true,
    file: "/films/talk.mov",
  });
  expect(await page.ask("jobs:plan-video", {})).toEqual({ ok: true, other: false });
  expect(await page.as("overlay").ask("jobs:pick-recording")).toMatchObject({ ok: false });
});

test("a recording without a frame rate can't be edited", async () => {
  const { pickers } = pickersFor(["/films/talk.mov"], { fps: null });
  const refusal = { ok: false, error: "its frame rate could not be read" };
  expect(await pickers.onPickRecording()).toEqual(refusal);
});

test("of nine cameras, the first eight count", async () => {
  const files = Array.from({ length: 9 }, (_, at) => `/films/camera-${at + 1}.mov`);
  const { pickers, issuedPaths } = pickersFor(files);
  const picked = await pickers.onPickCameras();
  expect(picked.ok && picked.angles.map(({ file }) => file)).toEqual(files.slice(0, 8));
  expect(files.filter((file) => !issuedPaths.has(file))).toEqual(files.slice(8));
});
