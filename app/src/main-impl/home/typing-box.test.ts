import { expect, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createQuestions } from "#main/moxel/question/questions.ts";
import type { NotchPhase, Pill } from "#main/notch/notch-helper/protocol.ts";
import { createTypedQuestions } from "./typed-questions.ts";
import { createTypingBox } from "./typing-box.ts";

/** The box of a surface that only remembers its phase: the panel, unless the test says otherwise. */
function setUp(deps: Partial<Parameters<typeof createTypingBox>[0]> = {}) {
  let phase: NotchPhase = "idle";
  const notch = {
    activity: () => phase,
    setActivity: (next: NotchPhase) => ((phase = next), true),
    draft: vi.fn((_words: string) => true),
    contextPills: vi.fn((_pills: readonly Pill[]) => true),
  };
  const never = () => false;
  const box = createTypingBox({ notch, isPanel: true, isBusy: never, isVoice: never, ...deps });
  return { box, notch, draft: () => notch.draft.mock.lastCall?.[0] };
}

test("a spoken question stays in the box until a later one fails or is answered, or the user edits it", () => {
  const { box, notch } = setUp();
  for (const words of ["", "Who is Ada?", "Where is Ada?", "", "Who is Bea?"])
    box.giveBackSpoken(words);
  box.draftChanged("Who is Bea Keller?");
  for (const words of ["", "Who is Cleo?"]) box.giveBackSpoken(words);
  const shown = notch.draft.mock.calls.map(([words]) => words);
  expect(shown).toEqual(["Who is Ada? ", "Where is Ada? ", "", "Who is Bea? "]);
});

test.each([
  { isReadNext: true, last: "thinking" },
  { isReadNext: false, last: "idle" },
])("after an answer the surface shows $last if its voice follows: $isReadNext", (given) => {
  const { box, notch } = setUp();
  box.answerStarted();
  expect(box.answersEnded(given)).toBe(given.isReadNext);
  expect(notch.activity()).toBe(given.last);
});

test("a voice that began while the user was typing shows once the box is closed", () => {
  let isVoice = true;
  const { box, notch } = setUp({ isVoice: () => isVoice });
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
  const { box, notch } = setUp({ isPanel: false });
  box.open();
  box.forgetLeft();
  expect(notch.activity()).toBe("expanded");
  box.sawClick();
  box.forgetLeft();
  expect(notch.activity()).toBe("idle");
});

test("a suggestion keeps what the user has typed", () => {
  const { box, draft } = setUp();
  box.draftChanged("page 2");
  box.begin("Summarise this: ");
  box.begin("Draft a reply to this: ");
  expect(draft()).toBe("Draft a reply to this: page 2");
});

test.each([{ isPanel: true }, { isPanel: false }])(
  "queued questions that fail one after another all come back, on a panel: $isPanel",
  ({ isPanel }) => {
    const { box, draft } = setUp({ isPanel });
    for (const words of ["Who is Ada?", "Who is Bea?"]) box.giveBack(words);
    box.pillTapped("last-question");
    expect(draft()).toBe("Who is Ada? Who is Bea? ");
    box.submit("Who is Ada?", () => true);
    box.giveBack("Who is Ada?");
    box.pillTapped("last-question");
    expect(draft()).toBe("Who is Ada? ");
    box.draftChanged("");
    box.giveBack("Who is Bea?");
    box.pillTapped("last-question");
    expect(draft()).toBe("Who is Bea? ");
  },
);

test("on the notch, the next question replaces one that came back, which a pill brings back", () => {
  const { box, draft, notch } = setUp({ isPanel: false });
  const offered = () => notch.contextPills.mock.lastCall?.[0].map(({ label }) => label);
  box.suggest([{ id: "ctx-tidy", label: "Tidy this up", symbol: "lightbulb" }]);
  box.giveBack("Who is Ada?");
  expect(notch.draft).not.toHaveBeenCalled();
  expect(offered()).toEqual(["My last question", "Tidy this up"]);
  box.draftChanged("Who is Bea?");
  box.pillTapped("last-question");
  expect(draft()).toBe("Who is Ada? ");
  expect(offered()).toEqual(["What I was typing", "Tidy this up"]);
  box.submit("Who is Ada?", () => true);
  expect(draft()).toBe("Who is Bea?");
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
    const { box, draft } = setUp({ isPanel: false });
    box.giveBack("Who is Ada?");
    box.draftChanged("Who is Bea?");
    box.pillTapped("last-question");
    for (const what of given.between) {
      if (what === "tap") box.pillTapped("last-question");
      else if (what === "typed") box.giveBack("Who is Cleo?");
      else box.giveBackSpoken("Who is Cleo?");
    }
    box.submit("Who is Ada?", () => true);
    expect(draft()).toBe("Who is Bea?");
  },
);

test("on the notch, a spoken question that a pill brought back leaves the box once it is answered", () => {
  const { box, draft } = setUp({ isPanel: false });
  box.giveBackSpoken("Who is Ada?");
  box.pillTapped("last-question");
  box.giveBackSpoken("");
  expect(draft()).toBe("");
});

test("a refused question returns to the box whole", () => {
  const question = "why? ".repeat(400);
  const { box, notch } = setUp({ isBusy: () => true });
  box.submit(question, () => false);
  expect(notch.draft).toHaveBeenCalledWith(question, { selected: false });
});

test("a stop typed after a question that has come back is a stop", () => {
  const { box, draft } = setUp({ isBusy: () => true });
  const stop = vi.fn();
  const { take } = createTypedQuestions({
    record: (words) => createQuestions(createTestClock()).open({ by: "typing", words }),
    isRunLive: () => false,
    isBusy: () => true,
    ask: () => undefined,
    answerCard: () => null,
    stop,
  });
  for (const words of ["a", "b", "c", "Send it to Ann"]) box.submit(words, take);
  box.submit(`${draft()}stop`, take);
  expect(stop).toHaveBeenCalledWith("stop", { isAnswering: true });
});
