/*
 * Plays a voice turn from the heard words down to the text that reaches an app, with the real
 * rewrite step, deliveries, typing runs and copy offers joined to a fake inserter, model and
 * screen. `hear` routes the words and leaves a rewrite pending. `request` then takes it, and the
 * inserter adds to `typed`. Both work on one mutable `selection`, so a test moves the user by
 * changing that object between or within these calls. Time passes only when a test advances the
 * clock, so a wait that should end needs an explicit `advance`. Results are read from `typed`,
 * `did` (spoken lines, notices and the end of the turn), `cards`, `copied` and `calls`.
 */
import { expect, test } from "vitest";
import { createTestDesk } from "#dev/test-kit/card-desk.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createRoutingRig } from "#dev/test-kit/routing-rig.ts";
import { makeEvaluator } from "#main/agents/cua/agent-policy/index.ts";
import { createExecSessions } from "#main/agents/cua/exec-session/index.ts";
import { AWAY_WAIT_MS, createTypingRuns } from "#main/agents/cua/plans/typing-run.ts";
import { openPermit } from "#main/agents/gates/open-target/index.ts";
import { typePayload } from "#main/agents/ipc/cua/direct-actions/type-payload.ts";
import type { CommitResult } from "#main/moxel/talk/talk-mode/types.ts";
import type { AxSelection } from "#main/screen/ax/reader/types.ts";
import { type Deferred, deferred, sleep } from "#main/shared/async.ts";
import { TASK_LINES } from "../tasks/lines.ts";
import { createCopyOffers } from "./copy-offer.ts";
import { createRewriteDeliveries, TAKE_WAIT_MS } from "./rewrite-delivery.ts";
import { createRewrite, KIND_WAIT_MS } from "./rewrite-turn.ts";
import { turnSourcesStep } from "./turn-selection.ts";

const ASKED = "make this shorter";
const IMPLIED = "Add an apology for the delay";
const SHORT = "The parcel is late.";
/**
 * The lead comes before the text because `languageOf` returns null here, so the rewrite counts as
 * being in the language of the turn's own lines. A text in another language would be read out
 * without the lead.
 */
const NOT_TYPED = `say I couldn’t type it in, so here it is. ${SHORT}`;
const UNTYPED = expect.stringMatching(/^I couldn’t type/);
const PART_TYPED = expect.stringMatching(/^Only the first part/);
/**
 * 120 sentences of 20 characters, less the last space, make 2399 characters. That is enough for
 * three insertions, so a test can interrupt after the first and see whether the others follow.
 */
const LONG = "The parcel is late. ".repeat(120).trim();
const object = (replacement: string, kind = "rewrite") =>
  JSON.stringify({ kind, replacement, say: "" });

/** From heard words to the inserter. `request` is what the overlay does with the voice task. */
function setUp(reply: string | null = object(SHORT)) {
  const clock = createTestClock();
  const selection: AxSelection = {
    available: true,
    granted: true,
    app: "com.test.mail",
    pid: 70,
    role: "AXTextArea",
    text: "The parcel is going to be rather late.",
    field: { id: "body", frame: { x: 9, y: 9, w: 90, h: 90 }, window: null },
    truncated: false,
    secure: false,
    source: "selected-text",
  };
  // Hands out a copy, so that a later change to `selection` does not reach back into a read that
  // the turn already holds. The checks before typing compare the two.
  const readSelection = async () => ({ ...selection });
  const typed: string[] = [];
  const calls: string[] = [];
  const hooks = {
    caret: null as number | null,
    /** How long after an insertion the app shows it; never if the text went elsewhere. */
    shownAfterMs: 0,
    /** How long a part takes to type. */
    typingMs: 0,
    afterInsert() {},
    // Runs while `request` reads the app in front, which is after the request was made and before
    // anything is typed.
    duringChecks() {},
    overWork: false,
    mayType: true,
    isRefused: false,
    isActingOff: false,
    showsCards: true,
    dictation: null as Deferred<void> | null,
    /** Why the inserter reports a failure: it was cut off after some of its text, or refused to type. */
    failure: null as "cancelled" | "line-break" | null,
  };
  const rig = createRoutingRig({
    clock,
    turnSourcesStep(turn) {
      const question = { words: turn.question.words, work: { selection: readSelection() } };
      // `rewrite` is declared further down, because it needs `rig.did`. That works since this
      // function first runs on `hear`, when `setUp` has finished.
      return turnSourcesStep(
        { ...turn, question },
        {
          isRewriteCandidate: rewrite.isRewriteCandidate,
          folderStep: async ({ intent }) => ({ intent }),
          sayTurnLine() {},
          holdAt: () => 0,
          isLive: () => true,
          scene: () => null,
        },
      );
    },
  });
  // One instance for three users: the rewrite step begins a delivery, `request` takes it, and the
  // typing run reports its tape to it. With separate instances, a request would find nothing to
  // type.
  const deliveries = createRewriteDeliveries({ clock, noteOutcome() {} });
  const cards: string[] = [];
  const copied: string[] = [];
  const screen = createTestDesk(clock);
  const copies = createCopyOffers({
    ask(ask) {
      const shown = screen.desk.ask(ask);
      // The text is noted when the card appears, so a card that is gone by the end of the test
      // still counts.
      cards.push(screen.text() ?? "");
      return shown;
    },
    canAnswer: () => hooks.showsCards,
    writeClipboard: async (text) => void copied.push(text),
    notice() {},
  });
  const sessions = createExecSessions({ clock, stopTyping() {} });
  const typing = createTypingRuns({
    clock,
    sessions,
    readSelection,
    async readField() {
      // The field holds what was typed so far, with the caret at its end unless a test sets
      // `caret`. A caret elsewhere stands for a user who came back to another place.
      const value = typed.join("");
      return { ok: true, value, cursor: hooks.caret ?? value.length, selLength: 0 };
    },
    tellPartTyped: (payload) => copies.offer(payload, "partTyped"),
    // A promise makes the typing run wait until it is settled; null lets it go on at once.
    holdWait: () => hooks.dictation?.promise ?? null,
    isAllowed: () => true,
    driveTape: (steps, meta) => deliveries.onTape(meta, steps),
    async replaceSelection(text) {
      if (hooks.typingMs) await sleep(clock, hooks.typingMs);
      // "cancelled" still adds the text, since some of it got into the field before the cut.
      // "line-break" adds nothing.
      if (hooks.failure !== "line-break") typed.push(text);
      // An emptied selection is the sign that the text replaced it. With `shownAfterMs` at
      // Infinity the sign does not come, as when the text went into another window.
      const show = () => void (selection.text = "");
      if (hooks.shownAfterMs) clock.after(hooks.shownAfterMs, show);
      else show();
      // Comes after `show`, so that a hook which selects new text is not undone by the emptying.
      hooks.afterInsert();
      return hooks.failure ? { ok: false, reason: hooks.failure } : { ok: true };
    },
  });
  const rewrite = createRewrite({
    clock,
    deliveries,
    copies,
    async answerTurn(_words, { quiet }) {
      calls.push(quiet ? "quiet" : "aloud");
      if (reply === null) throw new Error("offline");
      return { raw: reply } as CommitResult;
    },
    sideTurn(_words, options) {
      calls.push("side");
      if (hooks.isRefused) return Promise.reject(new Error("used up"));
      if (reply) options?.onToken?.(reply);
      // A reply that opens an object without closing it stays pending, as a stream that is still
      // running: '{"kind":"other"' delivers its token and then nothing more. A null reply stays
      // pending too, without a token, so the step has to run into its time limit.
      const isWhole = reply && (reply.endsWith("}") || !reply.startsWith("{"));
      return isWhole ? Promise.resolve({ raw: reply, other: true }) : new Promise(() => {});
    },
    heldOverWork: () => hooks.overWork,
    openPermit: (words, front) => openPermit(words, { front }),
    isVideoTurn: () => false,
    languageOf: () => null,
    sayTurnLine: (line) => void rig.did.push(`say ${line}`),
    showAnswer: (text) => void rig.did.push(`show ${text}`),
    tellActingOff: () => hooks.isActingOff,
    tellFailure: (_error, line) => void rig.did.push(`notice ${line}`),
    sendVoiceTask() {},
  });
  rig.steps.rewrite = rewrite.step;

  async function request(task: string) {
    const answer = await typePayload(task, true, {
      ...deliveries,
      start: typing.start,
      inputBusy: sessions.inputBusy,
      readSelection,
      isAllowed: () => true,
      async readFront() {
        hooks.duringChecks();
        return { granted: true, app: selection.app, pid: 7, windowBounds: null, targets: [] };
      },
      helper: { windows: async () => ({ ok: false, reason: "unsupported" }) },
      axReader: { readFrontmostScene: () => expect.fail("No sheet was seen.") },
      holdsSecureInput: async () => false,
      ownPids: () => [],
      policy: () => makeEvaluator({ allowTools: hooks.mayType ? ["type_text"] : [] }),
    });
    // The answer to a request does not wait for the typing, so the run gets a chance to do what is
    // due now before a test looks at `typed`.
    await clock.advance(0);
    return answer;
  }
  return {
    ...rig,
    clock,
    selection,
    typed,
    calls,
    hooks,
    sessions,
    deliveries,
    copies,
    cards,
    press: screen.press,
    copied,
    request,
  };
}

test.each([
  [ASKED, "quiet"],
  ["Translate this into French", "quiet"],
  [IMPLIED, "side"],
])("%j is typed once, and only for those words", async (words, call) => {
  const it = setUp();
  expect(await it.hear(words)).toEqual(["say On it.", "end rewrite typing"]);
  // A request with other words is refused without using up the delivery, as the next request
  // shows.
  expect(await it.request("something else")).toMatchObject({ reason: "no-consent" });
  expect(await it.request(words)).toMatchObject({ ok: true, chars: SHORT.length });
  expect(await it.request(words)).toMatchObject({ reason: "no-consent" });
  // Long enough for a late reading out to show: `did` would then have a third entry after "say On
  // it." and the end of the turn.
  await it.clock.advance(120_000);
  expect([it.typed, it.calls, it.did.length]).toEqual([[SHORT], [call], 2]);
});

// Each case changes one thing that was noted with the rewrite or that the checks read again. The
// third keeps the words the same, so comparing the text alone would not catch it.
test.each<[string, Partial<AxSelection>]>([
  ["other text is selected", { text: "Dear Ada" }],
  ["another app is in front", { pid: 71 }],
  ["another field has the same words", { field: { id: "subject", frame: null, window: null } }],
  ["the selection cannot be read", { available: false }],
  ["a password field has the focus", { secure: true }],
])("the rewrite is read out instead when %s", async (_name, change) => {
  // A check made just at the start of the request would pass the first round and miss the second.
  for (const when of ["before the request", "during its checks"]) {
    const it = setUp();
    await it.hear(ASKED);
    const move = () => void Object.assign(it.selection, change);
    if (when === "before the request") move();
    else it.hooks.duringChecks = move;
    await it.request(ASKED);
    expect([it.typed, it.did.at(-1)], when).toEqual([[], NOT_TYPED]);
  }
});

test("without a selection, the same words are an ordinary task", async () => {
  const it = setUp();
  it.selection.text = "";
  expect([(await it.hear(ASKED)).at(-1), it.calls]).toEqual([
    expect.stringMatching(/^end task/),
    [],
  ]);
});

test("a rewrite that holds a secret is refused whole", async () => {
  const it = setUp(object("The parcel is paid with card 4111 1111 1111 1111."));
  await it.hear(ASKED);
  // "needs-you" and not "no-consent" shows that the delivery was there and that the request itself
  // turned the text down.
  expect([await it.request(ASKED), it.typed]).toMatchObject([{ reason: "needs-you" }, []]);
});

test("a rewrite is read out when the user's own rules allow no typing", async () => {
  const it = setUp();
  it.hooks.mayType = false;
  await it.hear(ASKED);
  expect(await it.request(ASKED)).toEqual({ ok: false, reason: "policy-denied" });
  expect([it.typed, it.did.at(-1)]).toEqual([[], NOT_TYPED]);
});

test("a rewrite is read out at once while Moxel may not act", async () => {
  const it = setUp();
  it.hooks.isActingOff = true;
  expect(await it.hear(ASKED)).toEqual([
    "show The parcel is late.",
    NOT_TYPED,
    "end rewrite not-delivered",
  ]);
  // The step returned before it began a delivery, so there is nothing for a request to take.
  expect(await it.request(ASKED)).toMatchObject({ reason: "no-consent" });
});

test("a rewrite that was read out cannot be typed late, and a newer turn hears nothing of it", async () => {
  const it = setUp();
  await it.hear(ASKED);
  await it.clock.advance(TAKE_WAIT_MS);
  expect(it.did.at(-1)).toBe(NOT_TYPED);
  expect(await it.request(ASKED)).toMatchObject({ reason: "no-consent" });
  await it.hear(ASKED);
  it.supersede();
  await it.clock.advance(TAKE_WAIT_MS);
  // `hear` starts `did` afresh, otherwise the line from the first half would still be in it. The
  // turn is stale by now, and the callback checks that before it speaks.
  expect(it.did).not.toContain(NOT_TYPED);
});

// Two lines are those of the turn itself: "say On it." and its end. A stop by the user adds no
// spoken line, while a new selection adds one.
test.each([
  { what: "nothing happens", parts: 3, lines: 2 },
  { what: "the user stops it", parts: 1, lines: 2 },
  { what: "the user selects something", parts: 1, lines: 3 },
])("a long rewrite is typed in parts until $what", async ({ what, parts, lines }) => {
  const it = setUp(object(LONG));
  it.hooks.afterInsert = () => {
    if (what.endsWith("stops it")) it.sessions.vetoAll();
    if (what.endsWith("something")) it.selection.text = "Dear Ada";
  };
  await it.hear(ASKED);
  await it.request(ASKED);
  expect([it.typed.length, it.did.length]).toEqual([parts, lines]);
});

test.each([
  { what: "goes on when the user comes back", back: 3000, caret: null, parts: 3 },
  { what: "goes on after a read that failed", back: 500, caret: null, parts: 3 },
  { what: "ends if the user comes back to another place", back: 3000, caret: 5, parts: 1 },
  { what: "ends if the user stays away", back: 2 * AWAY_WAIT_MS, caret: null, parts: 1 },
])("a long rewrite whose window was left $what", async ({ back, caret, parts }) => {
  const it = setUp(object(LONG));
  it.hooks.afterInsert = () => {
    // Acts after the first part alone. Without this, the later parts would make the user leave
    // again and the run could not finish.
    if (it.typed.length > 1) return;
    // The row with `back` at 500 stands for a failed read, and the longer ones for another app in
    // front.
    if (back < 1000) it.selection.available = false;
    else it.selection.pid = 71;
  };
  await it.hear(ASKED);
  await it.request(ASKED);
  await it.clock.advance(back);
  expect(it.typed.length).toBe(1);
  Object.assign(it.selection, { pid: 70, available: true });
  // Null puts the caret at the end of the typed part, where the run left it. 5 lies inside that
  // part, so going on would put the rest in the wrong place.
  it.hooks.caret = caret;
  await it.clock.advance(1000);
  expect([it.typed.length, it.cards]).toEqual([parts, parts === 1 ? [PART_TYPED] : []]);
});

test.each([
  { what: "went into another window is read out", shownAfterMs: Infinity, lines: [NOT_TYPED] },
  { what: "a slow app shows late counts as typed", shownAfterMs: 2000, lines: [] },
])("a rewrite that $what", async ({ shownAfterMs, lines }) => {
  const it = setUp();
  it.hooks.shownAfterMs = shownAfterMs;
  await it.hear(ASKED);
  await it.request(ASKED);
  await it.clock.advance(5000);
  // `slice(2)` drops the two entries of the turn itself. The inserter ran once in both cases, so
  // what differs is whether the app showed the text: after 2000 ms, within the 5000 waited, or not
  // at all.
  expect([it.typed.length, it.did.slice(2)]).toEqual([1, lines]);
});

test("a rewrite waits until dictated words are typed, however long that takes", async () => {
  const it = setUp();
  it.hooks.dictation = deferred();
  await it.hear(ASKED);
  await it.request(ASKED);
  await it.clock.advance(120_000);
  expect([it.typed, it.did.length]).toEqual([[], 2]);
  it.hooks.dictation.resolve();
  await it.clock.advance(0);
  expect(it.typed).toEqual([SHORT]);

  // The first insertion emptied the selection, and without selected text the second turn would be
  // an ordinary task.
  it.selection.text = "The parcel is going to be rather late.";
  it.hooks.dictation = deferred();
  await it.hear(ASKED);
  await it.request(ASKED);
  // The words changed during the wait, so the selection has to be checked again after it, not just
  // before.
  it.selection.text = "They were dictated over the selected text.";
  it.hooks.dictation.resolve();
  await it.clock.advance(0);
  expect([it.typed, it.did.at(-1)]).toEqual([[SHORT], NOT_TYPED]);
});

test("a wait for dictated words and then for the user is not taken for a rewrite that was lost", async () => {
  const it = setUp(object(LONG));
  await it.hear(ASKED);
  it.hooks.afterInsert = () => {
    it.hooks.dictation ??= deferred();
    it.selection.pid = 71;
  };
  await it.request(ASKED);
  await it.clock.advance(9900);
  it.hooks.dictation?.resolve();
  // Together with the 9900 ms before, this is longer than `AWAY_WAIT_MS`. The run survives because
  // the wait for the user does not count the time spent on dictation.
  await it.clock.advance(AWAY_WAIT_MS - 500);
  // The old hook would send the user away again after the second part.
  it.hooks.afterInsert = () => {};
  it.hooks.typingMs = 2000;
  it.selection.pid = 70;
  await it.clock.advance(10_000);
  expect([it.typed.length, it.cards]).toEqual([3, []]);
});

// The second case is silent because its turn is stale, yet the card still comes: the offer is made
// before that check. After a part was typed, the copy holds the whole rewrite and not just the
// rest.
test.each([
  { when: "before it is typed", card: UNTYPED, reply: SHORT },
  { when: "after a newer turn", card: UNTYPED, reply: SHORT },
  { when: "half-way", card: PART_TYPED, reply: LONG },
  { when: "within its first part", card: PART_TYPED, reply: SHORT },
])("a rewrite that ends $when is offered for copying, once", async ({ when, card, reply }) => {
  const it = setUp(object(reply));
  if (when === "within its first part") it.hooks.failure = "cancelled";
  it.hooks.afterInsert = () => void it.sessions.vetoAll();
  await it.hear(ASKED);
  if (card === UNTYPED) it.selection.text = "Dear Ada";
  if (when === "after a newer turn") it.supersede();
  await it.request(ASKED);
  it.press("rewrite-copy");
  expect([it.cards, it.copied]).toEqual([[card], [reply]]);
});

test("a refusal that only moved the caret is not told as a part that was typed", async () => {
  const it = setUp();
  it.hooks.failure = "line-break";
  await it.hear(ASKED);
  await it.request(ASKED);
  expect([it.typed, it.cards, it.did.at(-1)]).toEqual([[], [UNTYPED], NOT_TYPED]);
});

test("a rewrite goes to the clipboard when no card can offer it, and never to the next user", async () => {
  // The expected clipboard also picks the case: with an empty list, the offers are forgotten right
  // after the stop, before the rewrite would be written.
  for (const copied of [[LONG], []]) {
    const it = setUp(object(LONG));
    it.hooks.showsCards = false;
    it.hooks.afterInsert = () => {
      it.sessions.vetoAll();
      if (copied.length === 0) it.copies.forget();
    };
    await it.hear(ASKED);
    await it.request(ASKED);
    expect(it.copied).toEqual(copied);
  }
});

// The asked rewrite says a plain sentence as it is and reports a failed call as a notice. The side
// turn cannot use a plain sentence, and its null reply ends at `KIND_WAIT_MS`; both lead to the
// same spoken line.
test.each([
  { words: ASKED, reply: "It is short already.", first: "say It is short already." },
  { words: ASKED, reply: null, first: `notice ${TASK_LINES.noRewrite}` },
  { words: IMPLIED, reply: "It is short already.", first: `say ${TASK_LINES.noRewrite}` },
  { words: IMPLIED, reply: null, first: `say ${TASK_LINES.noRewrite}` },
])(
  "an unusable reply ends the turn with a word and starts no task: %j",
  async ({ words, reply, first }) => {
    const it = setUp(reply);
    // Not awaited yet, because the side turn without a reply ends only when the clock moves.
    const turn = it.hear(words);
    await it.clock.advance(KIND_WAIT_MS);
    expect((await turn).filter((it) => !it.startsWith("show"))).toEqual([
      first,
      expect.stringMatching(/^end rewrite/),
    ]);
  },
);

test("a refusal of the gateway is told as such, also when only the selection asks for a rewrite", async () => {
  const it = setUp(null);
  it.hooks.isRefused = true;
  expect(await it.hear(IMPLIED)).toEqual([`notice ${TASK_LINES.noRewrite}`, "end rewrite error"]);
});

test("the turn goes on as soon as the model says that it is about something else", async () => {
  // The clock is not advanced and the reply is never completed, so the kind in the first token
  // must be enough to pass the turn on.
  const it = setUp('{"kind":"other"');
  expect((await it.hear(IMPLIED)).at(-1)).toBe("answer general");
});

test.each([
  "open Safari",
  "make this bold",
  "send this to Maya",
  "what time is it",
  "wie wird das wetter morgen",
  "buy me some socks",
  "make this shorter, oh never mind",
])("%j does not send the selection anywhere", async (words) => {
  const it = setUp();
  await it.hear(words);
  // Checks both ways out: no rewrite call was made, and no ordinary answer was given the selected
  // text either.
  expect([it.calls, it.answers.filter(({ given }) => given)]).toEqual([[], []]);
});

// While work is running, a request that does not ask for a rewrite is no candidate, and one that
// does must also name the text, since it could be meant for the work.
test.each([
  [IMPLIED, []],
  ["Can you rephrase that?", []],
  [ASKED, ["quiet"]],
])("over running work, %j makes the rewrite calls %j", async (words, calls) => {
  const it = setUp();
  it.hooks.overWork = true;
  await it.hear(words);
  expect(it.calls).toEqual(calls);
});

test("a stop while the field is being checked counts as a stop, and nothing is typed", async () => {
  const it = setUp();
  let hasStopped = false;
  // `clear` tells whether there was something to stop. A delivery already taken by a request, but
  // still being checked, has to count.
  it.hooks.duringChecks = () => void (hasStopped = it.deliveries.clear());
  await it.hear(ASKED);
  await it.request(ASKED);
  expect([hasStopped, it.typed]).toEqual([true, []]);
});
