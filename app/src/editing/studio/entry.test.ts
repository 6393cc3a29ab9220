/*
 * Drives the Studio's entry with a fake lane, session and window, and checks which of them it
 * calls. Taps on a card, direct opens and lane events go in; the evidence is whether the session
 * opened a run, whether the window was raised, reloaded or only told of a change, and whether the
 * lane got the tap back. The fakes are fixed: opening a run doesn't change what the session says
 * it shows, so each test sets that state beforehand.
 */
import { expect, test, vi } from "vitest";
import { createStudioEntry } from "./entry.ts";

/**
 * What the fakes should report. A test names only what differs from the quiet case: nothing shown,
 * the Studio on, a plan card for a1 in front, and opening that works.
 */
interface Shown {
  runId?: string;
  mode?: "plan" | "editor";
  isOpen?: boolean;
  card?: { kind: string; runId: string } | null;
  isOn?: boolean;
  following?: boolean;
  opens?: boolean;
}

/** Runs a1 and a2 are versions of one edit. */
function entryWith(shown: Shown = {}) {
  // These defaults replace undefined only, so a test can pass a null card to have none in front.
  const { runId = null, mode = null, card = { kind: "plan", runId: "a1" }, opens = true } = shown;
  // Plans and edits share this answer, so "opens: false" makes both refuse.
  const answer = async () => (opens ? { ok: true } : { ok: false, why: "no-plan" });
  const lane = {
    frontCard: () => card,
    cardAction: vi.fn(async () => true),
    // The first letter serves as the job: a1 and a2 both belong to "a", and b1 to "b".
    status: (id: string) => ({ jobId: id[0] }),
    editShown: vi.fn(),
  };
  const session = {
    open: vi.fn(answer),
    openEditor: vi.fn(answer),
    runId: () => runId,
    mode: () => mode,
    // True for the shown run alone. Another version of the same edit has to be recognised through
    // the lane's job id.
    concerns: (id: string) => id === runId,
    following: () => shown.following === true,
  };
  const window = {
    open: vi.fn(),
    // Read as isOpen ?? (mode !== null): the window counts as open when something is shown, unless
    // the test says otherwise.
    isOpen: () => shown.isOpen ?? mode !== null,
    reload: vi.fn(),
    changed: vi.fn(),
  };
  const deps = { lane, session, window, enabled: () => shown.isOn ?? true };
  // The cast is needed because the fakes have only part of what the real lane, session and window
  // offer.
  const entry = createStudioEntry(deps as unknown as Parameters<typeof createStudioEntry>[0]);
  return { entry, lane, session, window };
}

test("Change opens the plan in the window, and answers nothing", async () => {
  const { entry, lane, session, window } = entryWith();
  await entry.cardAction("video-change");
  expect(session.open).toHaveBeenCalledWith("a1");
  // One raise of the window, and no tap passed on to the lane.
  expect([window.open, lane.cardAction].map(({ mock }) => mock.calls.length)).toEqual([1, 0]);
});

// In each case the lane must get the same tap id, and the window must stay as it was. In the last
// one the session is asked first and refuses, so the tap falls back to the lane.
test.each([
  { name: "another tap", id: "video-start", shown: {} },
  { name: "Change while the Studio is off", id: "video-change", shown: { isOn: false } },
  {
    name: "Change on a change's card",
    id: "video-change",
    shown: { card: { kind: "revision", runId: "a1" } },
  },
  { name: "Change on a plan that can't open", id: "video-change", shown: { opens: false } },
])("$name is the lane's own", async ({ id, shown }) => {
  const { entry, lane, window } = entryWith(shown);
  await entry.cardAction(id);
  expect(lane.cardAction).toHaveBeenCalledWith(id);
  expect(window.open).not.toHaveBeenCalled();
});

test("a second tap while the plan opens doesn't load its page again", async () => {
  const { entry, session, window } = entryWith({ isOpen: true });
  // Both taps start before the first has finished, so the second must join the opening under way:
  // one open and one reload for two taps.
  await Promise.all([entry.cardAction("video-change"), entry.cardAction("video-change")]);
  expect([session.open.mock.calls.length, window.reload.mock.calls.length]).toEqual([1, 1]);
  // Once that is over, the same plan can be opened again, so the guard mustn't outlast the
  // opening.
  await entry.open("a1");
  expect(session.open).toHaveBeenCalledTimes(2);
});

test("another plan is read afresh, and the plan that is open keeps its unpriced choices", async () => {
  const { entry, session, window } = entryWith({ mode: "plan", runId: "a1" });
  // a1 is shown already, so the window is only raised. Opening it in the session again would lose
  // the choices that the user hasn't had priced.
  await entry.open("a1");
  expect([session.open.mock.calls.length, window.open.mock.calls.length]).toEqual([0, 1]);
  await entry.open("b1");
  expect(window.reload).toHaveBeenCalledOnce();
});

test("a version of the edit that is shown never loads the page anew: the user may be typing", async () => {
  const { entry, window } = entryWith({ mode: "editor", runId: "a1" });
  await entry.openEditor("a1");
  // a2 is another version of the edit in view, so the page is told of a change and keeps its
  // state. b1 below is another job and does load the page anew.
  await entry.openEditor("a2");
  expect(window.reload).not.toHaveBeenCalled();
  expect([window.changed.mock.calls.length, window.open.mock.calls.length]).toEqual([2, 2]);
  await entry.openEditor("b1");
  expect(window.reload).toHaveBeenCalledOnce();
});

/**
 * The editor flag marks a delivery that the Studio can show. The case "elsewhere" leaves it out
 * and must open nothing.
 */
const delivered = { type: "delivered", editor: true };
const asked = { type: "open-editor" };
test.each([
  { name: "a delivery opens in an empty window", event: delivered, shown: {}, opens: true },
  {
    name: "a delivery spares an open plan",
    event: delivered,
    shown: { mode: "plan", runId: "b1" },
  },
  {
    name: "a delivery spares another edit",
    event: delivered,
    shown: { mode: "editor", runId: "b1" },
  },
  {
    name: "a new version takes the old one's place",
    event: delivered,
    shown: { mode: "editor", runId: "a1" },
    opens: true,
  },
  { name: "a delivery elsewhere opens nothing", event: { type: "delivered" }, shown: {} },
  {
    name: "“Show the edit” opens over a plan",
    event: asked,
    shown: { mode: "plan", runId: "b1" },
    opens: true,
  },
  {
    name: "an Undo opens its version itself",
    event: asked,
    shown: { mode: "editor", runId: "a1", following: true },
  },
] satisfies { name: string; event: object; shown: Shown; opens?: boolean }[])(
  "$name",
  async ({ event, shown, opens = false }) => {
    // This "opens" is what the case expects, and isn't the field of the same name in Shown, which
    // makes the session refuse.
    const { entry, lane, session } = entryWith(shown);
    // Each event is about a2. A shown a1 is therefore an older version of the same edit, and a
    // shown b1 is something else that must be spared unless the user asked.
    await entry.onLaneEvent({ runId: "a2", ...event });
    expect(session.openEditor.mock.calls).toEqual(opens ? [["a2"]] : []);
    // The lane must hear of exactly the runs that were opened, with the same arguments, and of
    // none when nothing opened.
    expect(lane.editShown.mock.calls).toEqual(session.openEditor.mock.calls);
  },
);

test("the page hears only of the runs that it shows", async () => {
  const { entry, window } = entryWith({ mode: "plan", runId: "a1" });
  // b1 isn't the run in view, so its news mustn't make the page refresh.
  await entry.onLaneEvent({ type: "state", runId: "b1" });
  expect(window.changed).not.toHaveBeenCalled();
  await entry.onLaneEvent({ type: "state", runId: "a1" });
  expect(window.changed).toHaveBeenCalledOnce();
});

test("an edit that is finished comes up without taking the keyboard, and one that was asked for takes it", async () => {
  const { entry, window } = entryWith();
  await entry.onLaneEvent({ ...delivered, runId: "a1" });
  await entry.onLaneEvent({ ...asked, runId: "a1" });
  // The order counts: first the delivery, which mustn't take the focus, then the request, which
  // may.
  expect(window.open.mock.calls).toEqual([[{ isAsked: false }], [{ isAsked: true }]]);
});
