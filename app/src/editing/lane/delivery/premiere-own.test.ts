import { writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { SequenceRead } from "#main/editing/premiere/readback/index.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { OperatorHooks, OperatorNeed } from "../operator.ts";
import { createEditingLane } from "../index.ts";

const folder = testFolder();
const PROJECT = "Talk (Ottervale r1)";
const file = (name: string) => folder("Edits", "Talk", name);
const xmeml = (name: string) =>
  `<xmeml version="4"><sequence><name>${name}</name><duration>225</duration><rate><timebase>25</timebase><ntsc>FALSE</ntsc></rate><media/></sequence></xmeml>`;

/** An edit that Premiere Pro has taken in, with its features still to run. */
async function imported(words: string) {
  const rig = scriptLane(folder);
  const offers: { need: OperatorNeed; hooks: OperatorHooks; end: (answer: unknown) => void }[] = [];
  const state = {
    check: { ok: true } as UnknownRecord,
    checks: {} as Record<string, UnknownRecord>,
    read: xmeml(PROJECT),
  };
  Object.assign(rig.deps, {
    operator: {
      offer: (need: OperatorNeed, hooks: OperatorHooks) =>
        new Promise((end) => offers.push({ need, hooks, end })),
      check: async ({ recipe }: OperatorNeed) => state.checks[recipe] ?? state.check,
      withdraw: () => {},
      vetoSession: () => {},
      isBusy: () => false,
    },
    readSequence: async (): Promise<SequenceRead> => ({ ok: true, file: "", text: state.read }),
  });
  const entered = await rig.lane.enter({ entry: "typed", text: words });
  if (!entered.ok) throw new Error(entered.why);
  await rig.lane.cardAction("video-start");
  writeFileSync(file(`${PROJECT}.xml`), xmeml(PROJECT));
  rig.answers["status"] = { ok: true, job: { files: [file(`${PROJECT}.xml`)] } };
  rig.lane.onJobEvent({ type: "job-done", jobId: "job-1" });
  const next = async (count: number) => {
    await vi.waitFor(() => expect(offers).toHaveLength(count));
    const last = offers.at(-1);
    if (!last) throw new Error("nothing was offered");
    return last;
  };
  const delivery = () => rig.lane.status(entered.runId)?.["delivery"];
  const delivered = () =>
    vi.waitFor(() => expect(rig.stateOf(entered.runId)).toMatch(/^delivered/));
  return { ...rig, state, offers, next, delivery, delivered };
}

test("each feature is offered once, and proven by the edit's own sequence alone", async () => {
  const { next, state, said, delivery, delivered } = await imported(
    "edit this for Premiere, enhance the speech, auto-reframe it, and auto colour it",
  );
  (await next(1)).end({ status: "ok" });
  const speech = await next(2);
  expect(speech.need).toMatchObject({ recipe: "premiere.enhance-speech" });
  const look = (ended: string) =>
    speech.hooks.evidence?.("", { signal: new AbortController().signal, ended });
  expect(await look("done")).toMatchObject({ effect: "audio-enhance", after: xmeml(PROJECT) });
  expect(await look("failed")).toBeNull();
  state.read = xmeml("The user's own film");
  expect(await look("done")).toBeNull();
  speech.end({ status: "ok" });

  (await next(3)).end({ status: "blocked", why: "not-in-menus" });
  (await next(4)).end({ status: "unverified", why: "no-change-in-readback" });
  await delivered();
  expect(said.slice(-4)).toMatchObject([
    "Your Premiere Pro doesn't show Auto Reframe in its menus.",
    "Next is Auto Color in Premiere Pro. The steps are on screen.",
    "I couldn't confirm Auto Color in Premiere Pro, so have a look at it.",
    expect.stringContaining("is in Premiere Pro. Still open"),
  ]);
  expect(delivery()).toMatchObject({
    gaps: ["own-blocked", "own-unverified"],
    own: [{ status: "verified" }, { status: "blocked" }, { status: "unverified" }],
  });
});

test("a feature that a quit cut short is told as unconfirmed", async () => {
  const { next, deps, offers } = await imported("edit this for Premiere and auto colour it");
  (await next(1)).end({ status: "ok" });
  await next(2);
  await new Promise(setImmediate); // the last save
  const lane = createEditingLane(deps);
  const { interrupted } = await lane.recoverOnLaunch();
  const [runId = ""] = interrupted;
  await lane.resume(runId, { via: "click" });
  await vi.waitFor(() =>
    expect(lane.status(runId)).toMatchObject({
      state: "delivered-with-gaps",
      delivery: { gaps: ["own-unverified"], own: [{ status: "unverified" }] },
    }),
  );
  expect(offers).toHaveLength(2);
});

test("a feature that is off in the open sequence ends neither the edit nor its movie", async () => {
  const { next, state } = await imported(
    "edit this for Premiere, auto colour it and export the movie",
  );
  const off = { ok: false, why: "command-disabled" };
  state.checks["premiere.auto-color"] = off;
  (await next(1)).end({ status: "ok" });
  (await next(2)).end({ status: "blocked", why: off.why });
  expect((await next(3)).need.recipe).toBe("premiere.export-media");
});

test("nothing runs while another sequence is open, and a no ends it all", async () => {
  const { lane, next, state, shown, offers, delivery, delivered } = await imported(
    "edit this for Premiere, auto colour it and export the movie",
  );
  state.check = { ok: false, why: "project-not-open" };
  (await next(1)).end({ status: "ok" });
  await vi.waitFor(() => expect(shown.at(-1)?.ids).toEqual(["video-timeline-no"]));
  expect(shown.at(-1)?.text).toContain(`Open “${PROJECT}” in Premiere Pro’s Timeline`);
  await lane.cardAction("video-timeline-no");
  await delivered();
  expect(offers).toHaveLength(1);
  expect(delivery()).toMatchObject({ gaps: ["own-declined", "export-declined"] });
});
