import { writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createFinalCut } from "#dev/editors/final-cut.ts";
import { premiereProject, PROJECT, scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { scriptOperator } from "#dev/test-kit/video/scripted-operator.ts";
import type { FinalCutProof } from "#main/editing/fcp/proof/index.ts";
import { createColourProof } from "#main/editing/premiere/colour-proof/index.ts";

const folder = testFolder();

/** An edit that was delivered as files, with a check project beside it. */
async function delivered({ isOff = false, hasCheck = true } = {}) {
  const rig = scriptLane(folder);
  const proof = {
    offer: vi.fn<FinalCutProof["offer"]>(async () => ({
      kind: "proof",
      hash: "proof-1",
      count: 2,
      effects: [],
    })),
    run: vi.fn<FinalCutProof["run"]>(async () => ({
      ok: true,
      proven: ["Noise Reduction", "Color Curves"],
      held: [{ what: "Sharpen Amount", why: "" }],
      look: { hash: "look-1" },
      hand: null,
    })),
    look: vi.fn<FinalCutProof["look"]>(async () => ({
      ok: true,
      onFace: true,
      hand: { kind: "hand", hash: "hand-1", kinds: ["skin-colour"] },
    })),
    hand: vi.fn<FinalCutProof["hand"]>(async () => ({ ok: true, done: [] })),
    retry: vi.fn<FinalCutProof["retry"]>(async () => ({ ok: true, what: "round-trip" })),
    provenFor: async () => null,
    status: async () => null,
  } satisfies FinalCutProof;
  const { apps } = createFinalCut(folder());
  const flags = { ...rig.deps.flags(), ownStepsOff: isOff };
  Object.assign(rig.deps, { finalCut: { apps }, finalCutProof: proof, flags: () => flags });
  const runId = await rig.started();
  const files = [rig.writeProject()];
  if (hasCheck) files.push(rig.writeProject(`${PROJECT} skin check`, "Ottervale Scratch"));
  rig.finishJob(...files);
  await rig.until(runId, /^delivered/);
  const isShown = (id: string) => vi.waitFor(() => expect(rig.shown.at(-1)?.ids).toContain(id));
  return { ...rig, proof, flags, runId, isShown, check: files[1] };
}

test("each part of the proof has a card of its own, and is told when it has ended", async () => {
  const { lane, proof, said, isShown, check, runId } = await delivered();
  await isShown("video-proof-yes");
  expect(proof.offer.mock.lastCall?.[0]).toMatchObject({ check, lut: false, sample: false });
  expect(said.at(-1)).toContain("Final Cut needs to confirm 2 effects once");
  await lane.cardAction("video-proof-yes");
  await isShown("video-look-yes");
  expect(proof.run.mock.lastCall?.[0]).toMatchObject({ hash: "proof-1", via: "click" });
  expect(said).toContain(
    "Final Cut confirmed Noise Reduction, Color Curves. Still held: Sharpen Amount.",
  );
  await lane.cardAction("video-look-yes");
  await isShown("video-hand-yes");
  await lane.cardAction("video-hand-no");
  expect(proof.hand).toHaveBeenCalledWith({ hash: "hand-1", yes: false, via: "click" });
  expect(said.at(-1)).toContain("Nothing goes into your edits that Final Cut hasn't confirmed.");
  expect(await lane.proofRetry({ runId, what: "round-trip" })).toMatchObject({ card: null });
});

test("a spoken yes answers the question that was heard", async () => {
  const { lane, clock, proof, isShown } = await delivered();
  await isShown("video-proof-yes");
  await clock.advance(1000);
  expect(await lane.answer("yes please", { heldSince: clock.now() })).toEqual({ handled: true });
  await isShown("video-look-yes");
  expect(proof.run.mock.lastCall?.[0]).toMatchObject({ hash: "proof-1", via: "voice" });
});

test("the user is asked to open the check project before anything is offered on it", async () => {
  const { lane, deps, clock, proof, shown, said, isShown } = await delivered();
  await isShown("video-proof-yes");
  const check = vi.fn(async () => ({ ok: false, why: "project-not-open" }));
  Object.assign(deps, { operator: { check } });
  proof.run.mockImplementation(async ({ untilOpen }) => {
    const line = `open: ${await untilOpen?.("Talk check")}`;
    return { ok: false, why: "", line };
  });
  await lane.cardAction("video-proof-yes");
  await isShown("video-timeline-no");
  expect(shown.at(-1)?.text).toMatch(/Open “Talk check”.*“Ottervale Scratch” event/s);
  check.mockResolvedValue({ ok: true, why: "" });
  await clock.advance(3000);
  await vi.waitFor(() => expect(said.at(-1)).toBe("open: true"));
});

test("a check that waits for its project ends with the account's edits", async () => {
  const { lane, deps, clock, proof, isShown } = await delivered();
  await isShown("video-proof-yes");
  const check = vi.fn(async () => ({ ok: false, why: "project-not-open" }));
  Object.assign(deps, { operator: { check } });
  const opened = vi.fn();
  proof.run.mockImplementation(async ({ untilOpen }) => {
    opened(await untilOpen?.("Talk check"));
    return { ok: false, why: "" };
  });
  await lane.cardAction("video-proof-yes");
  await isShown("video-timeline-no");
  await lane.accountChanged();
  check.mockResolvedValue({ ok: true, why: "" });
  await clock.advance(3000);
  await vi.waitFor(() => expect(opened).toHaveBeenCalledWith(false));
});

test("Premiere Pro's colour check waits until its project is in front", async () => {
  const rig = scriptLane(folder);
  const { operator, offers, offered } = scriptOperator();
  const premiereProof = createColourProof({
    clock: rig.clock,
    operator,
    readSequence: async () => ({ ok: false, why: "", line: "" }),
    version: async () => "25.1",
    store: { read: () => null, write: () => {} },
    guide: async () => ({ status: "failed", end: () => {} }),
  });
  Object.assign(rig.deps, { operator, premiereProof });
  const planned = rig.answers["plan"]?.["plan"];
  Object.assign(planned ?? {}, { blocked: [{ kind: "colour-held", ask: "colour", why: "held" }] });
  const text = "edit this for Premiere in warmer colours";
  await rig.started(text);
  const file = folder("Edits", "Talk", `${PROJECT}.xml`);
  writeFileSync(file, premiereProject());
  rig.finishJob(file);
  (await offered(1)).end({ status: "ok", consent: { via: "click" } });
  await vi.waitFor(() => expect(rig.shown.at(-1)?.ids).toContain("video-proof-yes"));

  operator.check.mockResolvedValue({ ok: false, why: "not-frontmost" });
  await rig.lane.cardAction("video-proof-yes");
  await vi.waitFor(() => expect(rig.shown.at(-1)?.ids).toEqual(["video-timeline-no"]));
  expect(offers).toHaveLength(1);
  operator.check.mockResolvedValue({ ok: true });
  await rig.clock.advance(3000);
  expect((await offered(2)).need.args).toMatchObject({ sequence: "Ottervale colour check" });
});

test("only words about the outlines prove them", async () => {
  const { lane, clock, proof, isShown } = await delivered();
  await isShown("video-proof-yes");
  await lane.cardAction("video-proof-yes");
  await isShown("video-look-yes");
  await clock.advance(1000);
  const say = (words: string) => lane.answer(words, { heldSince: clock.now() });
  for (const words of ["Okay.", "show me"]) expect(await say(words)).toEqual({ handled: false });
  expect(proof.look).not.toHaveBeenCalled();
  expect(await say("No, they don’t.")).toEqual({ handled: true });
  expect(proof.look).toHaveBeenCalledWith({ hash: "look-1", yes: false, via: "voice" });
});

test("a check that fails is told, with its own words where it has some", async () => {
  const { lane, proof, said, isShown } = await delivered();
  await isShown("video-proof-yes");
  proof.run.mockResolvedValue({ ok: false, why: "timeout", line: "I never saw the export." });
  await lane.cardAction("video-proof-yes");
  await vi.waitFor(() => expect(said.at(-1)).toBe("I never saw the export."));
});

test("a step by hand that the export doesn't show is told with why", async () => {
  const { lane, proof, said, isShown, runId } = await delivered();
  const hand = { kind: "hand", hash: "hand-1", kinds: ["curves"] } as const;
  proof.retry.mockResolvedValue({ ok: true, what: "hand", hand });
  const why = "no colour mask is in the export: add one, then export again";
  const done = [{ kind: "skin-colour", ok: false, why } as const];
  proof.hand.mockResolvedValue({ ok: true, done });
  await isShown("video-proof-yes");
  await lane.proofRetry({ runId, what: "hand" });
  await lane.cardAction("video-hand-yes");
  await vi.waitFor(() =>
    expect(said.at(-1)).toBe(
      "Done. 0 confirmed; 1 still held. No colour mask is in the export. I'll ask again after your next edit.",
    ),
  );
});

test("nothing is offered or run while the checks are switched off, or without a touch-up", async () => {
  for (const how of [{ isOff: true }, { hasCheck: false }]) {
    const { lane, flags, proof, runId } = await delivered(how);
    flags.ownStepsOff = false;
    // Looks Final Cut up as an offer does, and ends after it.
    expect(await lane.proofRetry({ runId, what: "round-trip" })).toMatchObject({ ok: true });
    expect(proof.offer).not.toHaveBeenCalled();
  }

  const { lane, flags, proof: later, runId, isShown } = await delivered();
  await isShown("video-proof-yes");
  flags.ownStepsOff = true;
  await lane.cardAction("video-proof-yes");
  expect(later.run).not.toHaveBeenCalled();
  expect(await lane.proofRetry({ runId, what: "look" })).toMatchObject({ why: "held" });
});
