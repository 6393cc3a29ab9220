/*
 * Runs jobs against a scripted engine and checks what becomes of its needs: a fact, an unmet need
 * or a failed job. Each test builds its own rig on the shared folder, starts a job, and then reads
 * the end event or the requests the engine has seen. Where the job would go on after the check,
 * the test stops it and waits for its end.
 */
import { gzipSync } from "node:zlib";
import { describe, expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestJobs } from "#dev/test-kit/video/scripted-jobs.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import type { Need, StepRequest } from "#main/shared/video-wire.ts";

const folder = testFolder();

describe("a hostile engine", () => {
  const id = "0123456789abcdef";
  const gz = gzipSync("x").toString("base64");
  // A whole file in one piece: size is the length of the compressed bytes, so each write case
  // below fails only for the field it changes.
  const piece = {
    i: 0,
    name: "a.txt",
    role: null,
    at: 0,
    size: Buffer.from(gz, "base64").length,
    gz,
  };
  // With one file announced, 0 is the only index that has a place, so i: 1 is refused. A piece at
  // 5 has no opened file to continue.
  const write = (change: object, of = 1): Need => ({
    kind: "write",
    id: "p",
    of,
    pieces: [{ ...piece, ...change }],
  });
  // The unreadable gz decodes to as many bytes as the good one. It passes the size check, and
  // unpacking is what refuses it.
  test.each<{ need: Need; why: string }>([
    { need: write({ name: "run.sh" }), why: "a kind of file this app does not write" },
    { need: write({ at: 5 }), why: "out of order" },
    { need: write({ i: 1 }), why: "cannot place" },
    { need: write({}, 0), why: "without saying how many files" },
    {
      need: write({ gz: Buffer.from("x".repeat(piece.size)).toString("base64") }),
      why: "could not be read",
    },
    {
      need: { kind: "transcript", key: "k", file: "/etc/passwd" },
      why: "a file this job was not given",
    },
    {
      need: { kind: "refine", id, file: "/etc/passwd", rate: { num: 25, den: 1 }, points: [] },
      why: "a file this job was not given",
    },
    {
      need: {
        kind: "broll-sheet",
        id,
        clip: "b1",
        file: "/a.mov",
        duration_s: 1,
        fps: "25/1",
        width: 1,
        height: 1,
        tiles: [],
      },
      why: "this job was not planned with",
    },
  ])("is refused: $why", async ({ need, why }) => {
    // Refine is offered here, or its case would fail as not offered before its file is looked at.
    const rig = createTestJobs(folder, {
      price: 0,
      needs: [need],
      deps: { laneNeeds: { refine: async () => ({}) } },
    });
    await rig.started(0);
    expect(await rig.ended()).toMatchObject({
      type: "job-failed",
      reason: expect.stringContaining(why),
    });
    expect(rig.results()).toEqual([]);
  });
});

test("facts that wait for a later step can be asked for again until they are sent", async () => {
  // If one fact goes with each step, the last is asked for seven more times while it waits. That
  // is above the limit of 5 repeats, so the job can only end well if a fact still in the queue is
  // not counted.
  const asked = Array.from({ length: 8 }, (_, at): Need => {
    const id = String(at).padStart(16, "0");
    return { kind: "clip-features", id, key: `clip:c${at}` };
  });
  const env = "x".repeat(700_000); // a step of a film holds one
  const laneNeeds = { "clip-features": async () => ({ rate: 100, env }) };
  const rig = createTestJobs(folder, { price: 0, deps: { laneNeeds } });
  const got = new Set<string>();
  // Notes which facts have arrived and asks for the rest, until all eight are there.
  rig.engine.step = async (given) => {
    const { state, facts } = given as StepRequest;
    for (const id of Object.keys(facts?.clip_features ?? {})) got.add(id);
    const needs = asked.filter((need) => "id" in need && !got.has(need.id));
    return { state, status: needs.length > 0 ? "need" : "done", needs };
  };
  await rig.started(0, { kind: "story" });
  expect(await rig.ended()).toMatchObject({ type: "job-done" });
});

test("a recording that can't be read costs only its own stages", async () => {
  const rig = createTestJobs(folder, {
    deps: { decode: async () => Promise.reject(new Error("damaged")) },
  });
  const jobId = await rig.started(3);
  // Each need that rests on the recording is told as not met on its own, so one failed decode
  // gives two entries.
  await vi.waitFor(() => expect(rig.seen[1]?.facts?.unmet).toHaveLength(2));
  expect(rig.seen[1]?.facts?.unmet?.[0]).toEqual({
    kind: "transcript",
    key: "main",
    error: "talk.mov could not be decoded: damaged",
  });
  // Unmet needs do not end the job, so it is stopped here.
  rig.runner.stop(jobId);
  await rig.ended();
});

describe("a film's clip that could not be heard", () => {
  const id = "0123456789abcdef";
  const need: Need = { kind: "clip-audio", id, clip: "c1", spans: [[0, 4]] };
  const film = async (failure: Error) => {
    const pcm = new Uint8Array(96_000);
    const laneNeeds = { "clip-audio": async () => ({ pcm, channels: 1 as const }) };
    const rig = createTestJobs(folder, { price: 0, needs: [need], deps: { laneNeeds } });
    // Only the first call fails. The sound is not empty, so the clip gets as far as this call.
    rig.transcribe.mockRejectedValueOnce(failure);
    const jobId = await rig.started(0, { kind: "story" });
    return { ...rig, jobId, unmet: () => rig.seen.flatMap(({ facts }) => facts?.unmet ?? []) };
  };

  test.each([
    [402, "meeting_hours_exhausted"],
    [0, "network_error"],
    [503, "http_503"],
  ])("stops the film when the service failed: %s %s", async (status, code) => {
    const { ended, unmet } = await film(new GatewayError(status, code));
    expect(await ended()).toMatchObject({ type: "job-failed", code, during: "speech" });
    // The error ends the job and must not also be told as an unmet need.
    expect(unmet()).toEqual([]);
  });

  // The counterpart of the cases above: here the engine is told, and the job goes on.
  test.each([
    [422, "audio_rejected"],
    [502, "upstream_refused"],
  ])("costs only its own words when its sound was refused: %s %s", async (status, code) => {
    const { runner, jobId, ended, unmet } = await film(new GatewayError(status, code));
    await vi.waitFor(() => expect(unmet()).toEqual([{ kind: "clip-audio", id, error: code }]));
    runner.stop(jobId);
    await ended();
  });
});
