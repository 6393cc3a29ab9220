/*
 * Checks which cards stay in the lane's queue, in what order, and when a question is spoken. Each
 * test builds a fresh lane on scripted dependencies, changes its queue, then reads lane.cards, the
 * clearCard spy or the lines said. No real screen or voice is involved.
 */
import { expect, test, vi } from "vitest";
import { scriptLane } from "#dev/test-kit/video/editing-lane.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createLaneState } from "../context.ts";
import { newRun } from "../run/run-steps.ts";
import { dropShownEdit, showCard } from "./card-queue.ts";
import { offerCarryOn } from "./carry-on.ts";

const folder = testFolder();
const SHOW = { id: "video-show-edit", label: "Show the edit" };
const OPEN = { id: "video-fcp-open", label: "Open in Final Cut" };
const FILE = { id: "video-show-file", label: "Show the file" };
const READY = "Your edit is ready.\n“Talk” in the editor";

test.each([
  { name: "leaves", text: READY, actions: [SHOW, OPEN], isLeft: false },
  { name: "stays if it offers more", text: READY, actions: [SHOW, FILE], isLeft: true },
  {
    name: "stays if it tells more",
    text: `${READY}\n• Not done: a title`,
    actions: [SHOW],
    isLeft: true,
  },
])("once the edit is on screen, its card $name", ({ text, actions, isLeft }) => {
  const lane = createLaneState({ ...scriptLane(folder).deps, clearCard: vi.fn() });
  const card = { icon: "", text, actions, timeoutMs: 0 };
  // Put straight into the queue, without showCard. The kind has to be "done-editor", the only one
  // that dropShownEdit removes.
  lane.cards = [{ runId: "a", kind: "done-editor", card, hash: null }];
  dropShownEdit(lane, "a");
  expect(lane.cards.length > 0).toBe(isLeft);
  expect(lane.deps.clearCard).toHaveBeenCalledTimes(isLeft ? 0 : 1);
});

test("the card of a new request comes before an edit that stopped earlier", () => {
  const lane = createLaneState(scriptLane(folder).deps);
  const card = { icon: "", text: "", actions: [], timeoutMs: 0 };
  // The carry-on card is queued first. The plan then finds it at index 0 and is inserted there,
  // which gives the expected order.
  for (const kind of ["carry-on", "plan"]) showCard(lane, newRun(lane, "typed"), kind, card);
  expect(lane.cards.map(({ kind }) => kind)).toEqual(["plan", "carry-on"]);
});

test("an edit that stopped earlier is asked about aloud only if its card is up", () => {
  const { deps, said } = scriptLane(folder);
  const lane = createLaneState(deps);
  const card = { icon: "", text: "", actions: [], timeoutMs: 0 };
  offerCarryOn(lane, newRun(lane, "typed"));
  // The queue was empty, so this run's card is at the head and its question is spoken.
  expect(said).toHaveLength(1);
  showCard(lane, newRun(lane, "typed"), "plan", card);
  // This card joins behind the plan, so the head belongs to another run and the count stays at 1.
  offerCarryOn(lane, newRun(lane, "typed"));
  expect(said).toHaveLength(1);
});
