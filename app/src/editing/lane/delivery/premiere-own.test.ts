/*
 * Drives an edit through its import into Premiere Pro and then through the features its request
 * named, with a scripted operator whose offers a test ends by hand. Offers are counted from one
 * over the whole run: the import comes first, then a feature at a time, then the movie export if
 * it was asked for. A test has to end one offer before it can await the next. The text that the
 * sequence reads back as is shared and can be swapped in mid-test.
 */
import { writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { premiereProject, PROJECT, scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { scriptOperator } from "#dev/test-kit/video/scripted-operator.ts";

const folder = testFolder();

/** An edit that Premiere Pro has taken in, with its features still to run. */
async function imported(words: string) {
  const rig = scriptLane(folder);
  const { operator, offers, offered, state } = scriptOperator();
  const read = { text: premiereProject() };
  // Spreads the shared object at call time, so a test that sets read.text later changes the next
  // readback.
  const readSequence = async () => ({ ok: true, file: "", ...read });
  Object.assign(rig.deps, { operator, readSequence });
  const runId = await rig.started(words);
  const file = folder("Edits", "Talk", `${PROJECT}.xml`);
  // The file must be there before the job ends, since its text is the "before" that the first
  // feature is compared with.
  writeFileSync(file, premiereProject());
  rig.finishJob(file);
  const delivery = () => rig.lane.status(runId)?.["delivery"];
  return { ...rig, operator, offers, offered, state, read, runId, delivery };
}

test("each feature is offered once, and proven by the edit's own sequence alone", async () => {
  const { runId, offered, read, said, delivery, until } = await imported(
    "edit this for Premiere, enhance the speech, auto-reframe it, and auto colour it",
  );
  (await offered(1)).end({ status: "ok" });
  const speech = await offered(2);
  expect(speech.need).toMatchObject({ recipe: "premiere.enhance-speech" });
  const look = (ended: string) =>
    speech.hooks.evidence?.("", { signal: new AbortController().signal, ended });
  expect(await look("done")).toMatchObject({ effect: "audio-enhance", after: premiereProject() });
  // Evidence is given only for an end of "done". For another end the sequence isn't even read.
  expect(await look("failed")).toBeNull();
  // The readback succeeds here, but its sequence has another name than the edit's project, so it
  // proves nothing.
  read.text = premiereProject("The user's own film");
  expect(await look("done")).toBeNull();
  speech.end({ status: "ok" });

  (await offered(3)).end({ status: "blocked", why: "not-in-menus" });
  (await offered(4)).end({ status: "unverified", why: "no-change-in-readback" });
  await until(runId, /^delivered/);
  expect(said.slice(-4)).toMatchObject([
    "Your Premiere Pro doesn't show Auto Reframe in its menus.",
    "Next is Auto Color in Premiere Pro. The steps are on screen.",
    "I couldn't confirm Auto Color in Premiere Pro, so have a look at it.",
    expect.stringContaining("is in Premiere Pro. Still open"),
  ]);
  // One entry for each feature, in the order offered. The verified one adds no gap.
  expect(delivery()).toMatchObject({
    gaps: ["own-blocked", "own-unverified"],
    own: [{ status: "verified" }, { status: "blocked" }, { status: "unverified" }],
  });
});

test("a feature that a quit cut short is told as unconfirmed", async () => {
  const { offered, restart, offers } = await imported("edit this for Premiere and auto colour it");
  (await offered(1)).end({ status: "ok" });
  // Left without an end, so its entry still has the status "offered" when the restart comes.
  await offered(2);
  const { lane, interrupted } = await restart();
  const [runId = ""] = interrupted;
  await lane.resume(runId, { via: "click" });
  await vi.waitFor(() =>
    expect(lane.status(runId)).toMatchObject({
      state: "delivered-with-gaps",
      delivery: { gaps: ["own-unverified"], own: [{ status: "unverified" }] },
    }),
  );
  // The import and one colour offer. A recipe that already has an entry in delivery.own is passed
  // over on resume.
  expect(offers).toHaveLength(2);
});

test("a feature that is off in the open sequence ends neither the edit nor its movie", async () => {
  const { offered, operator } = await imported(
    "edit this for Premiere, auto colour it and export the movie",
  );
  const off = { ok: false, why: "command-disabled" } as const;
  // Only the colour command is off. The export's check still passes, and that is what tells that
  // the sequence is open.
  operator.check.mockImplementation(async ({ recipe }) =>
    recipe === "premiere.auto-color" ? off : { ok: true },
  );
  (await offered(1)).end({ status: "ok" });
  (await offered(2)).end({ status: "blocked", why: off.why });
  expect((await offered(3)).need.recipe).toBe("premiere.export-media");
});

test("nothing runs while another sequence is open, and a no ends it all", async () => {
  const { lane, runId, offered, state, shown, offers, delivery, until } = await imported(
    "edit this for Premiere, auto colour it and export the movie",
  );
  // This code counts as closed for a sequence but not for an import, so the first offer is still
  // made.
  state.check = { ok: false, why: "project-not-open" };
  (await offered(1)).end({ status: "ok" });
  await vi.waitFor(() => expect(shown.at(-1)?.ids).toEqual(["video-timeline-no"]));
  expect(shown.at(-1)?.text).toContain(`Open “${PROJECT}” in Premiere Pro’s Timeline`);
  await lane.cardAction("video-timeline-no");
  await until(runId, /^delivered/);
  expect(offers).toHaveLength(1);
  // One no covers both: the remaining features are blocked without a second card, and the export
  // is declined too.
  expect(delivery()).toMatchObject({ gaps: ["own-declined", "export-declined"] });
});
