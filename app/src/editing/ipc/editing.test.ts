/*
 * Checks what the main window's editing calls let through to the lane. Each test builds a fresh
 * set of channels over a mocked lane, asks as the page would, and compares both the answer and the
 * arguments that the mocks received. Refused input has to be seen twice where the mock exists: as
 * an error code for the page, and as no call of the lane.
 */
import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { type EditingCalls, registerEditingIpc } from "./editing.ts";

const RUN = "edit-m1-abc123";
/**
 * Has the form of a run's id, but `status` in the rig doesn't know it. It therefore passes the
 * check of the id and fails only where a handler looks the run up.
 */
const OTHER = "edit-m2-other";

/**
 * The cast is needed because the lane has only the methods that these tests reach, and there is no
 * operator. A handler that calls a missing one throws, so its test fails instead of passing
 * quietly.
 */
function rig() {
  const page = createTestChannels();
  const done = { ok: true as const, state: "stopped" };
  const lane = {
    runsRead: vi.fn(async () => {}),
    list: vi.fn(() => [{ runId: RUN }]),
    status: vi.fn((runId: string) => (runId === RUN ? { runId } : null)),
    request: vi.fn(async () => ({ ok: false as const, why: "busy", line: "One edit at a time." })),
    stop: vi.fn(async () => done),
    resume: vi.fn(async () => done),
    budgetAnswer: vi.fn(async () => done),
    reviseOps: vi.fn(async () => ({ ok: true as const, runId: OTHER, revision: 2 })),
    storyChange: vi.fn(async () => ({ ok: true as const, hash: null })),
    storyApprove: vi.fn(async () => done),
  };
  const audit = { read: vi.fn(() => [{ type: "request" }]) };
  const { registry: channels, fromTrustedFrame } = page;
  registerEditingIpc({
    channels,
    fromTrustedFrame,
    calls: { lane, audit } as unknown as EditingCalls,
  });
  return { page, lane, audit };
}

// The page sends `via: "voice"` and the text "true", and neither may survive: the handler writes
// `via` itself and compares `yes` with true.
test("a tap on an edit's card makes one call, as a click", async () => {
  const { page, lane } = rig();
  await page.ask("editing:stop", { runId: RUN, via: "voice" } as { runId: string });
  await page.ask("editing:budget-answer", { runId: RUN, yes: "true" as unknown as boolean });
  expect(lane.stop.mock.calls).toEqual([[RUN, { via: "click" }]]);
  // Only a real yes spends.
  expect(lane.budgetAnswer.mock.calls).toEqual([[{ runId: RUN, yes: false, via: "click" }]]);
});

test("a page that asks while the edits are still being read gets them all", async () => {
  const { page, lane } = rig();
  const runs: { runId: string }[] = [];
  // Hands out a copy, as the list stood when it was asked for. With the shared array, a handler
  // that listed first and waited afterwards would still pass, because the later push would show up
  // in its answer.
  lane.list.mockImplementation(() => [...runs]);
  lane.runsRead.mockImplementation(async () => void runs.push({ runId: RUN }));
  expect(await page.ask("editing:list")).toEqual({ ok: true, runs: [{ runId: RUN }] });
});

test("an id of another form, and another page, reach nothing", async () => {
  const { page, lane } = rig();
  const refused = { ok: false, error: "bad-run" };
  for (const runId of ["../../records", "", "__proto__"]) {
    expect(await page.ask("editing:stop", { runId })).toEqual(refused);
  }
  // The same channel, asked by a page that is not the main window, is turned down before the
  // handler runs.
  expect(await page.as("overlay").ask("editing:list")).toMatchObject({ ok: false });
  expect([lane.stop, lane.list].flatMap(({ mock }) => mock.calls)).toEqual([]);
});

test("the log of an edit of another account is not read", async () => {
  const { page, audit } = rig();
  expect(await page.ask("editing:audit", { runId: OTHER })).toEqual({ ok: false, error: "no-run" });
  expect(audit.read).not.toHaveBeenCalled();
  expect(await page.ask("editing:audit", { runId: RUN })).toEqual({
    ok: true,
    records: [{ type: "request" }],
  });
});

/**
 * The spaces around the reason are deliberate: they are trimmed on the way, so the lane gets "a
 * slip".
 */
const CUT = { op: "cut_words", first: 1, last: 2, why: " a slip " };

// Any one bad change refuses the list. The extra field is caught by counting: a cut has `op` and
// three fields, so a fifth key fails even though its name belongs to other changes. The blank
// reason is trimmed to nothing, and `zoom_remove` is not among the changes that the transcript
// editor may make.
test.each([
  ["an extra field", [{ ...CUT, removal_id: "a" }]],
  ["a reason of two lines", [{ ...CUT, why: "a\nb" }]],
  ["a blank reason", [{ ...CUT, why: "  " }]],
  ["an end before its start", [{ ...CUT, last: 0 }]],
  ["a pause that is too short", [{ op: "tighten_pause", removal_id: "a", keep_ms: 99 }]],
  ["a change of the timeline", [{ op: "zoom_remove", id: "z1" }]],
  ["no change", []],
])("the transcript editor can't send %s", async (_, ops) => {
  const { page, lane } = rig();
  const answer = await page.ask("editing:apply-ops", { runId: RUN, ops, base: 1 });
  expect(answer).toEqual({ ok: false, error: "bad-ops" });
  expect(lane.reviseOps).not.toHaveBeenCalled();
});

// Each case breaks one thing: the hash lacks its "sha256:" prefix, one id among good ones has
// another form, or the ids are not in a list.
test.each([
  ["a set of another form", { hash: "c".repeat(64), accept: ["B1"] }],
  ["a cutaway of another form", { hash: `sha256:${"c".repeat(64)}`, accept: ["B1", "all"] }],
  ["no list", { hash: `sha256:${"c".repeat(64)}`, accept: "all" }],
])("the chooser of cutaways can't answer with %s", async (_, answer) => {
  const { page } = rig();
  expect(await page.ask("editing:broll-answer", { runId: RUN, ...answer })).toEqual({
    ok: false,
    error: "bad-answer",
  });
});

test("the transcript editor's changes name the version that it showed", async () => {
  const { page, lane } = rig();
  const answer = await page.ask("editing:apply-ops", { runId: RUN, ops: [CUT], base: 1 });
  expect(answer).toEqual({ ok: true, revision: 2, runId: OTHER });
  const ops = [{ ...CUT, why: "a slip" }];
  expect(lane.reviseOps.mock.calls).toEqual([[RUN, { ops, via: "click", base: 1 }]]);
});

/**
 * Covers what a storyboard change may hold: text, a number, a boolean, and one level of record
 * with up to four fields.
 */
const MORE = { op: "more_of", what: { kind: "person", id: "p1" }, keep: true, weight: 0.5 };

test("the storyboard's changes reach the lane as copies, as a click", async () => {
  const { page, lane } = rig();
  await page.ask("editing:story-ops", { runId: RUN, ops: [MORE] });
  expect(lane.storyChange.mock.calls).toEqual([[RUN, { ops: [MORE], via: "click" }]]);
});

// The long text has 81 characters where 80 are allowed, and "shot-id" fails because names of
// fields take only small letters and underscores.
test.each([
  ["no change", []],
  ["a list in a field", [{ op: "drop_shot", shot: ["s1"] }]],
  ["a record of five fields", [{ ...MORE, what: { a: 1, b: 1, c: 1, d: 1, e: 1 } }]],
  ["a record in a record", [{ ...MORE, what: { a: {} } }]],
  ["a long text", [{ op: "drop_shot", shot: "s".repeat(81) }]],
  ["a field of another form", [{ op: "drop_shot", "shot-id": "s1" }]],
])("the storyboard can't send %s", async (_, ops) => {
  const { page, lane } = rig();
  const answer = await page.ask("editing:story-ops", { runId: RUN, ops });
  expect(answer).toEqual({ ok: false, error: "bad-ops" });
  expect(lane.storyChange).not.toHaveBeenCalled();
});

test("a film is approved only by the hash of a storyboard", async () => {
  const { page, lane } = rig();
  const hash = `sha256:${"a".repeat(64)}`;
  // Nothing, the digits without their prefix, and one digit too many: the hash has to match from
  // end to end.
  for (const other of ["", "a".repeat(64), `${hash}a`]) {
    const answer = await page.ask("editing:story-approve", { runId: RUN, hash: other });
    expect(answer).toEqual({ ok: false, error: "bad-hash" });
  }
  await page.ask("editing:story-approve", { runId: RUN, hash });
  expect(lane.storyApprove.mock.calls).toEqual([[{ runId: RUN, via: "click", plan_hash: hash }]]);
});
