import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import type { NotchEvent, NotchPhase, Pill } from "#main/notch/notch-helper/protocol.ts";
import { createHomeHost } from "./host.ts";
import { deferred } from "#main/shared/async.ts";
import { createTypedQuestions } from "./typed-questions.ts";
import { createTypingBox } from "./typing-box.ts";

function home({ starts = true } = {}) {
  const clock = createTestClock();
  let surface: ((event: NotchEvent) => void) | null = null;
  const notch = {
    ensureHelper: vi.fn((heard: (event: NotchEvent) => void) => {
      surface ??= starts ? heard : null;
      return starts;
    }),
    setSkin: vi.fn(() => surface !== null),
    show: vi.fn(() => surface !== null),
    hide: vi.fn(),
    stop: () => void (surface = null),
  };
  const [started, lost, onEvent] = [vi.fn(), vi.fn(), vi.fn()];
  const host = createHomeHost({
    notch,
    clock,
    started,
    lost,
    onEvent,
    skin: () => "coral",
    quitting: () => false,
  });
  const ready = () => surface?.({ event: "ready" });
  const crash = () => surface?.({ event: "error", message: "" });
  const isUp = () => surface !== null;
  return { host, clock, notch, started, lost, onEvent, ready, crash, isUp };
}

test("enter resolves to true only once the surface is ready", async () => {
  const { host, ready, clock, notch } = home();
  const entered = host.enter();
  expect(notch.setSkin).toHaveBeenCalledWith("coral");
  expect(notch.setSkin).toHaveBeenCalledBefore(notch.show); // or Moxel would change colour in view
  ready();
  expect(await entered).toBe(true);
  host.leave();
  expect(await host.enter()).toBe(true); // it was only hidden

  expect(await home({ starts: false }).host.enter()).toBe(false);
  const silent = home();
  const waited = silent.host.enter();
  await silent.clock.advance(15_000);
  expect(await waited).toBe(false);
  expect(silent.notch.hide).toHaveBeenCalled();
  expect([clock.waiting, notch.hide.mock.calls.length]).toEqual([0, 1]);
});

test("restarts and reinitialises a failed surface, until it has failed too often", async () => {
  const { host, ready, crash, clock, started, lost, isUp } = home();
  const entered = host.enter();
  ready();
  await entered;
  crash();
  expect(isUp()).toBe(false); // stopped, even though it only reported an error
  await clock.advance(500);
  ready();
  expect(started).toHaveBeenCalledTimes(2);

  await clock.advance(60_000); // a long run resets the failure count
  for (let time = 1; time <= 5; time++) {
    crash();
    await clock.advance(500 * time);
    expect(isUp()).toBe(true);
  }
  expect([host.gaveUp(), lost.mock.calls.length]).toEqual([false, 0]);
  crash();
  await clock.advance(60_000);
  expect([isUp(), host.gaveUp(), lost.mock.calls.length]).toEqual([false, true, 1]);

  const again = host.enter(); // the user asks for it
  ready();
  expect(await again).toBe(true);
});

test("a surface that fails no longer says who uses the microphone", () => {
  const { host, ready, crash, onEvent } = home();
  void host.enter();
  ready();
  crash();
  expect(onEvent).toHaveBeenLastCalledWith({ event: "micUse", text: "" });
});

test("a surface that fails while Settings is open is not restarted until it is needed", async () => {
  const { host, ready, crash, clock, isUp } = home();
  const entered = host.enter();
  ready();
  await entered;
  host.leave();
  crash();
  await clock.advance(60_000);
  expect(isUp()).toBe(false);
  const back = host.enter();
  ready();
  expect(await back).toBe(true);
});

const record = (words: string) => createQuestions(createTestClock()).open({ by: "typing", words });

test("queues questions typed during an answer, and handles a stop at once", () => {
  const asked: string[] = [];
  let isBusy = false;
  const stop = vi.fn();
  const { take, next, unanswered } = createTypedQuestions({
    record,
    isRunLive: () => false,
    isBusy: () => isBusy,
    ask(words) {
      asked.push(words);
      isBusy = true;
      return undefined;
    },
    stop,
  });
  const answered = () => {
    isBusy = false;
    next();
  };
  const kept = ["a", "b", "Stop the music?", "d", "e"].filter((words) => !take(words));
  expect([asked, kept]).toEqual([["a"], ["e"]]);
  expect(unanswered()).toBe("b Stop the music? d"); // what comes back after a sign-out
  answered();
  answered();
  expect(asked).toEqual(["a", "b", "Stop the music?"]);
  take("Stop!");
  answered();
  take("please stop talking"); // a finished answer may still be being spoken
  expect([asked.length, stop.mock.calls.length]).toEqual([3, 2]);
});

test("a queued question about a folder is answered before the next one, which would end its read", async () => {
  const asked: string[] = [];
  const read = deferred<void>();
  let isBusy = true;
  const { take, next } = createTypedQuestions({
    record,
    isRunLive: () => false,
    isBusy: () => isBusy,
    ask(words) {
      asked.push(words);
      return words === "What is in my letters folder?" ? read.promise : undefined;
    },
    stop: () => {},
  });
  take("What is in my letters folder?");
  take("Who is Ada?");
  isBusy = false;
  next();
  take("Where is she?");
  expect(asked).toEqual(["What is in my letters folder?"]);
  read.resolve();
  await expect.poll(() => asked.slice(1)).toEqual(["Who is Ada?", "Where is she?"]);
});

test.each([
  { name: "read, until its answer begins", isSent: true, left: "What is in my letters folder?" },
  { name: "not found, until the user is told", isSent: false, left: "" },
])("a question is unanswered while its folder is $name", async ({ isSent, left }) => {
  const read = deferred<void>();
  let isBusy = false;
  const questions = createTypedQuestions({
    record,
    isRunLive: () => false,
    isBusy: () => isBusy,
    ask: () => read.promise,
    stop: () => {},
  });
  questions.take("What is in my letters folder?");
  expect(questions.unanswered()).toBe("What is in my letters folder?");
  isBusy = isSent;
  read.resolve();
  await read.promise;
  expect(questions.unanswered()).toBe(left);
  questions.answered();
  expect(questions.unanswered()).toBe("");
});

test("a stop does not wait for the folder of a queued question", () => {
  const asked: string[] = [];
  let isBusy = true;
  const { take, next } = createTypedQuestions({
    record,
    isRunLive: () => false,
    isBusy: () => isBusy,
    ask(words) {
      asked.push(words);
      return deferred<void>().promise; // the system asks the user first
    },
    stop: () => {},
  });
  take("What is in my letters folder?");
  isBusy = false;
  next();
  take("stop");
  take("Who is Ada?");
  expect(asked).toEqual(["What is in my letters folder?", "Who is Ada?"]);
});

test("an answer that fails gives back only the question that it was for", () => {
  const { take, typedAs } = createTypedQuestions({
    record,
    isRunLive: () => false,
    isBusy: () => false,
    ask: async () => {}, // a folder is read before the question is asked
    stop: () => {},
  });
  take("Moxel, what is in my letters folder?");
  take("Who is Ada?"); // overtakes it
  expect(typedAs("asked in the main window")).toBe("");
  expect(typedAs("what is in my letters folder?")).toBe("Moxel, what is in my letters folder?");
});

test("a spoken question stays in the box until a later one fails or is answered, or the user edits it", () => {
  const shown: string[] = [];
  const notch = {
    activity: () => "idle" as const,
    setActivity: () => true,
    draft: (words: string) => shown.push(words) > 0,
    contextPills: () => true,
  };
  const box = createTypingBox({ notch, isPanel: true, isBusy: () => false, isVoice: () => false });
  for (const words of ["", "Who is Ada?", "Where is Ada?", "", "Who is Bea?"])
    box.giveBackSpoken(words);
  box.draftChanged("Who is Bea Keller?");
  for (const words of ["", "Who is Cleo?"]) box.giveBackSpoken(words);
  expect(shown).toEqual(["Who is Ada? ", "Where is Ada? ", "", "Who is Bea? "]);
});

/** A surface that only remembers its phase. */
function surface() {
  let phase: NotchPhase = "idle";
  return {
    activity: () => phase,
    setActivity: (next: NotchPhase) => ((phase = next), true),
    draft: () => true,
    contextPills: () => true,
  };
}

test.each([
  { isReadNext: true, last: "thinking" },
  { isReadNext: false, last: "idle" },
])("after an answer the surface shows $last if its voice follows: $isReadNext", (given) => {
  const notch = surface();
  const box = createTypingBox({ notch, isPanel: true, isBusy: () => false, isVoice: () => false });
  box.answerStarted();
  expect(box.answersEnded(given)).toBe(given.isReadNext);
  expect(notch.activity()).toBe(given.last);
});

test("a voice that began while the user was typing shows once the box is closed", () => {
  const notch = surface();
  let isVoice = true;
  const never = () => false;
  const box = createTypingBox({ notch, isPanel: true, isBusy: never, isVoice: () => isVoice });
  box.open();
  box.showVoice("speaking");
  expect(notch.activity()).toBe("expanded");
  box.closedByUser();
  expect(notch.activity()).toBe("speaking");

  isVoice = false; // interrupted
  box.open();
  box.closedByUser();
  expect(notch.activity()).toBe("idle");
});

test("a recording reopens no box that the user has left with a click elsewhere", () => {
  const notch = surface();
  const never = () => false;
  const box = createTypingBox({ notch, isPanel: false, isBusy: never, isVoice: never });
  box.open();
  box.forgetLeft();
  expect(notch.activity()).toBe("expanded");
  box.sawClick();
  box.forgetLeft();
  expect(notch.activity()).toBe("idle");
});

test("a suggestion keeps what the user has typed", () => {
  const notch = {
    activity: () => "expanded" as const,
    setActivity: () => true,
    draft: vi.fn(),
    contextPills: () => true,
  };
  const never = () => false;
  const box = createTypingBox({ notch, isPanel: true, isBusy: never, isVoice: never });
  box.draftChanged("page 2");
  box.begin("Summarise this: ");
  box.begin("Draft a reply to this: ");
  expect(notch.draft.mock.lastCall?.[0]).toBe("Draft a reply to this: page 2");
});

test.each([{ isPanel: true }, { isPanel: false }])(
  "queued questions that fail one after another all come back, on a panel: $isPanel",
  ({ isPanel }) => {
    const draft = vi.fn();
    const never = () => false;
    const notch = { ...surface(), draft };
    const box = createTypingBox({ notch, isPanel, isBusy: never, isVoice: never });
    for (const words of ["Who is Ada?", "Who is Bea?"]) box.giveBack(words);
    box.pillTapped("last-question");
    expect(draft.mock.lastCall?.[0]).toBe("Who is Ada? Who is Bea? ");
    box.submit("Who is Ada?", () => true);
    box.giveBack("Who is Ada?");
    box.pillTapped("last-question");
    expect(draft.mock.lastCall?.[0]).toBe("Who is Ada? ");
    box.draftChanged("");
    box.giveBack("Who is Bea?");
    box.pillTapped("last-question");
    expect(draft.mock.lastCall?.[0]).toBe("Who is Bea? ");
  },
);

test("on the notch, the next question replaces one that came back, which a pill brings back", () => {
  const draft = vi.fn();
  const contextPills = vi.fn();
  const notch = { ...surface(), draft, contextPills };
  const box = createTypingBox({ notch, isPanel: false, isBusy: () => false, isVoice: () => false });
  const offered = () => contextPills.mock.lastCall?.[0].map(({ label }: Pill) => label);
  box.suggest([{ id: "ctx-tidy", label: "Tidy this up", symbol: "lightbulb" }]);
  box.giveBack("Who is Ada?");
  expect(draft).not.toHaveBeenCalled();
  expect(offered()).toEqual(["My last question", "Tidy this up"]);
  box.draftChanged("Who is Bea?");
  box.pillTapped("last-question");
  expect(draft.mock.lastCall?.[0]).toBe("Who is Ada? ");
  expect(offered()).toEqual(["What I was typing", "Tidy this up"]);
  box.submit("Who is Ada?", () => true);
  expect(draft.mock.lastCall?.[0]).toBe("Who is Bea?");
  box.suggest([]);
  expect(offered()).toEqual([]);
});

test.each([
  { name: "looked at both twice", between: ["tap", "tap"] },
  { name: "another question failed", between: ["typed"] },
  { name: "another spoken question failed", between: ["spoken"] },
])(
  "on the notch, unsent words return after the question that took their place, also if $name",
  (given) => {
    const draft = vi.fn();
    const never = () => false;
    const notch = { ...surface(), draft };
    const box = createTypingBox({ notch, isPanel: false, isBusy: never, isVoice: never });
    box.giveBack("Who is Ada?");
    box.draftChanged("Who is Bea?");
    box.pillTapped("last-question");
    for (const what of given.between) {
      if (what === "tap") box.pillTapped("last-question");
      else if (what === "typed") box.giveBack("Who is Cleo?");
      else box.giveBackSpoken("Who is Cleo?");
    }
    box.submit("Who is Ada?", () => true);
    expect(draft.mock.lastCall?.[0]).toBe("Who is Bea?");
  },
);

test("on the notch, a spoken question that a pill brought back leaves the box once it is answered", () => {
  const draft = vi.fn();
  const never = () => false;
  const notch = { ...surface(), draft };
  const box = createTypingBox({ notch, isPanel: false, isBusy: never, isVoice: never });
  box.giveBackSpoken("Who is Ada?");
  box.pillTapped("last-question");
  box.giveBackSpoken("");
  expect(draft.mock.lastCall?.[0]).toBe("");
});

test("a refused question returns to the box whole", () => {
  const question = "why? ".repeat(400);
  const notch = {
    activity: () => "idle" as const,
    setActivity: () => true,
    draft: vi.fn(),
    contextPills: () => true,
  };
  const box = createTypingBox({ notch, isPanel: true, isBusy: () => true, isVoice: () => false });
  box.submit(question, () => false);
  expect(notch.draft).toHaveBeenCalledWith(question, { selected: false });
});

test("a stop typed after a question that has come back is a stop", () => {
  const notch = {
    activity: () => "idle" as const,
    setActivity: () => true,
    draft: vi.fn(),
    contextPills: () => true,
  };
  const box = createTypingBox({ notch, isPanel: true, isBusy: () => true, isVoice: () => false });
  const stop = vi.fn();
  const { take } = createTypedQuestions({
    record,
    isRunLive: () => false,
    isBusy: () => true,
    ask: () => undefined,
    stop,
  });
  for (const words of ["a", "b", "c", "Send it to Ann"]) box.submit(words, take);
  box.submit(`${notch.draft.mock.lastCall?.[0]}stop`, take);
  expect(stop).toHaveBeenCalledWith("stop", { isAnswering: true });
});
