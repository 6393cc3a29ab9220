import { expect, test } from "vitest";
import { createTestDesk } from "#dev/test-kit/card-desk.ts";
import { noticeCard } from "../card-surface/kinds.ts";
import { ANSWERS, type CardAsk, type CardEnd, type CardRank } from "./contract.ts";

const YES = [{ id: "yes", label: "Yes" }];
const RANKS: readonly CardRank[] = ["reminder", "question", "answer", "notice", "offer", "moment"];
const ANSWERED: ReadonlySet<CardRank> = new Set(["reminder", "question", "offer"]);

const cardOf = (rank: CardRank, text: string, timeoutMs?: number): CardAsk => ({
  owner: "test",
  rank,
  card: {
    text,
    ...(ANSWERED.has(rank) && { actions: YES }),
    ...(timeoutMs !== undefined && { timeoutMs }),
  },
});

/** A small generator with a seed, so that a failing order can be repeated. */
function seeded(seed: number) {
  let state = seed;
  return (below: number): number => {
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
}

test("in any order of cards, questions, locks and hidden overlays, each card ends once, and the user was told", async () => {
  for (let seed = 1; seed <= 300; seed++) {
    const { desk, clock, world, subtitles, text, row, press, dismiss } = createTestDesk();
    const next = seeded(seed);
    const seenMs = new Map<string | undefined, number>();
    const cards: { rank: CardRank; words: string; ends: CardEnd[]; isWanted: boolean }[] = [];
    const pass = async (ms: number) => {
      for (let left = ms; left > 0; left -= 500) {
        for (const words of world.isUserHere ? [text(), row()] : [])
          seenMs.set(words, (seenMs.get(words) ?? 0) + 500);
        await clock.advance(500);
      }
    };
    const ask = () => {
      const rank = RANKS[next(RANKS.length)] ?? "notice";
      const card = {
        rank,
        words: `${rank} ${cards.length}`,
        ends: [] as CardEnd[],
        isWanted: true,
      };
      cards.push(card);
      const timeoutMs = rank === "reminder" ? 60_000 : next(4) === 0 ? 0 : undefined;
      const isWanted = () => card.isWanted;
      const owner = card.words; // or its next offer would replace this one
      const shown = desk.ask({ ...cardOf(rank, card.words, timeoutMs), owner, isWanted });
      shown.onGone((how) => void card.ends.push(how));
    };
    const steps = [
      ask,
      ask,
      ask,
      () => pass(500 * next(40)),
      () => void press("yes"),
      dismiss,
      () => void (world.isUserHere = !world.isUserHere),
      () => void (world.isHidden = !world.isHidden),
      () => void (world.isInWindow = !world.isInWindow),
      () => void (world.canAnswer = !world.canAnswer),
      () => void (world.hasNotch = !world.hasNotch),
      () => void Object.assign(cards[next(cards.length + 1)] ?? {}, { isWanted: false }),
    ];
    for (let step = 0; step < 40; step++) {
      await Promise.resolve(steps[next(steps.length)]?.());
      desk.lookAgain();
    }

    Object.assign(world, { isUserHere: true, isHidden: false, isInWindow: false, canAnswer: true });
    for (const _ of cards) {
      desk.lookAgain();
      await pass(12_000);
      if (!press("yes")) dismiss();
      await clock.advance(0);
    }
    expect([seed, text(), desk.waiting]).toEqual([seed, undefined, 0]);
    for (const { rank, words, ends, isWanted } of cards) {
      const wasTold = { read: 2_500, told: 0, answered: 0, closed: 0, unwanted: 0 };
      const label = `seed ${seed}, ${words}, ${ends.join()}`;
      expect(ends, label).toHaveLength(1);
      const how = ends[0] ?? "unwanted";
      if (rank !== "moment")
        expect(seenMs.get(words) ?? 0, label).toBeGreaterThanOrEqual(wasTold[how]);
      if (how === "told") expect(subtitles, label).toContain(words);
      if (how === "unwanted") expect(rank === "moment" || !isWanted, label).toBe(true);
    }
  }
});

/** Each step hands in a card, or lets time pass. The words that are up after each step are compared. */
test.each<{ name: string; steps: [CardRank | number | "yes", string][] }>([
  {
    name: "a reminder waits for the open question, and the next question for the reminder",
    steps: [
      ["question", "question 0"],
      ["reminder", "question 0"],
      ["yes", "reminder 1"],
      ["question", "reminder 1"],
      ["yes", "question 3"],
    ],
  },
  {
    name: "a question comes back after a newer one",
    steps: [
      ["question", "question 0"],
      ["question", "question 1"],
      ["yes", "question 0"],
    ],
  },
  {
    name: "an answer that was covered comes back until there was time to read it",
    steps: [
      ["answer", "answer 0"],
      [5_000, "answer 0"],
      ["answer", "answer 2"],
      [12_000, "answer 0"],
      [8_000, "answer 0"],
      ["answer", "answer 5"],
      [12_000, ""],
    ],
  },
  {
    name: "a notice covers an offer and an older notice, and leaves a question and an answer alone",
    steps: [
      ["offer", "offer 0"],
      ["notice", "notice 1"],
      [1_000, "notice 1"],
      ["notice", "notice 3"],
      ["answer", "answer 4"],
      ["notice", "answer 4"],
      ["question", "question 6"],
      ["notice", "question 6"],
      ["yes", "answer 4"],
      [12_000, "notice 3"],
      [12_000, "notice 1"],
      [12_000, "offer 0"],
    ],
  },
  {
    name: "a moment that another card covers does not come back",
    steps: [
      ["moment", "moment 0"],
      ["notice", "notice 1"],
      [12_000, ""],
    ],
  },
])("$name", async ({ steps }) => {
  const { desk, clock, text, press } = createTestDesk();
  const seen: string[] = [];
  for (const [at, [step]] of steps.entries()) {
    if (step === "yes") press("yes");
    else if (typeof step === "string")
      desk.ask({ ...cardOf(step, `${step} ${at}`), owner: `${at}` });
    await clock.advance(typeof step === "number" ? step : 0);
    seen.push(text() ?? "");
  }
  expect(seen).toEqual(steps.map(([, up]) => up));
});

test("while a question is open, the user is told beside it, and only what stays true follows on the card", async () => {
  const { desk, clock, subtitles, text, press } = createTestDesk();
  desk.ask(cardOf("question", "Send it?"));
  const notice = (message: string, kind: string): CardAsk => ({
    owner: "test",
    rank: "notice",
    card: { text: message, kind },
  });
  desk.ask(cardOf("answer", "It is in June."));
  desk.ask(notice("Copied.", "done"));
  desk.ask(notice("Your microphone is gone.", "warning"));
  desk.ask(cardOf("moment", "Starting…"));
  desk.ask({ ...cardOf("answer", "It is in July."), isTold: true });
  expect(subtitles).toEqual(["It is in June.", "Copied.", "Your microphone is gone.", "Starting…"]);
  const followed: (string | undefined)[] = [];
  press("yes");
  for (let left = 4; left > 0; left--) {
    await clock.advance(0);
    followed.push(text());
    await clock.advance(12_000);
  }
  expect(followed).toEqual([
    "It is in July.",
    "It is in June.",
    "Your microphone is gone.",
    undefined,
  ]);
});

test("while the overlays are hidden, the notch tells what can wait for no answer", async () => {
  const { desk, clock, world, text } = createTestDesk();
  desk.ask(cardOf("question", "Send it?"));
  world.isHidden = true;
  desk.lookAgain();
  desk.ask(cardOf("answer", "It turns the light on."));
  expect(text()).toBe("It turns the light on.");
  await clock.advance(9_000);
  world.isHidden = false;
  desk.lookAgain();
  expect(text()).toBe("Send it?");
  expect(desk.waiting).toBe(0); // the answer has been read
});

test("in the main window, its row tells notices, and the card beside Moxel stays", () => {
  const { desk, world, text, row } = createTestDesk();
  desk.ask(cardOf("question", "Send it?"));
  world.isInWindow = true;
  desk.ask(cardOf("notice", "Saved."));
  expect([text(), row()]).toEqual(["Send it?", "Saved."]);
});

test("the next question ends the answer to the last one, unless that came up only a moment ago", async () => {
  const { desk, clock, text } = createTestDesk();
  const answer = (words: string) => desk.ask({ ...cardOf("answer", words), owner: ANSWERS });
  answer("It is in June.");
  desk.questionAsked();
  expect(text()).toBe("It is in June.");
  await clock.advance(1_500);
  desk.questionAsked();
  expect(text()).toBeUndefined();

  desk.ask(cardOf("question", "Send it?"));
  answer("It is in July.");
  desk.questionAsked({ mayAnswer: true }); // the words may be for the open question
  expect(desk.waiting).toBe(1);
  desk.questionAsked();
  expect(desk.waiting).toBe(0);
});

test("a card that is wanted later leaves the screen until then", async () => {
  const { desk, text } = createTestDesk();
  let isWanted: boolean | "later" = "later";
  const ends: CardEnd[] = [];
  const shown = desk.ask({ ...cardOf("question", "Show the plan?"), isWanted: () => isWanted });
  shown.onGone((how) => void ends.push(how));
  expect(text()).toBeUndefined();
  isWanted = true;
  desk.lookAgain();
  expect(text()).toBe("Show the plan?");
  isWanted = false;
  desk.lookAgain();
  expect([text(), ends]).toEqual([undefined, ["unwanted"]]);
});

test("an answer stays while the user reads its full words", async () => {
  const { desk, clock, text, open } = createTestDesk();
  desk.ask({
    owner: ANSWERS,
    rank: "answer",
    card: { text: "Dear Mr Roth…", detail: "Dear Mr Roth." },
  });
  open(true);
  await clock.advance(600_000);
  expect(text()).toBe("Dear Mr Roth…");
  open(false);
  await clock.advance(12_000);
  expect(text()).toBeUndefined();
});

const AWAY_MS = 60_000;

/** The words that are up, then the ones that follow once their time has passed. */
async function read({ text, clock }: ReturnType<typeof createTestDesk>) {
  const seen = [text()];
  await clock.advance(12_000);
  return [...seen, text()];
}

test.each<{ name: string; first: { rank: CardRank; message: string; timeoutMs?: number } }>([
  { name: "one that came just before it", first: { rank: "notice", message: "Couldn’t read it." } },
  {
    name: "one that stays until it is closed",
    first: { rank: "notice", message: "Your movie is ready.", timeoutMs: 0 },
  },
  {
    name: "an offer that stays until it is closed",
    first: { rank: "offer", message: "I kept your words." },
  },
])("a notice is shown at once, and after it $name", async ({ first: { rank, ...first } }) => {
  const desk = createTestDesk();
  desk.desk.ask({ owner: "a", rank, card: noticeCard(first) });
  desk.desk.ask({ owner: "b", rank: "notice", card: { text: "Added notes.txt." } });
  expect(await read(desk)).toEqual(["Added notes.txt.", first.message]);
});

test("of the notices that came while the screen was locked, each can be read", async () => {
  const desk = createTestDesk();
  desk.world.isUserHere = false;
  for (const text of ["Notes stopped.", "An update is on its way."]) {
    desk.desk.ask({ owner: "a", rank: "notice", card: { text } });
    await desk.clock.advance(AWAY_MS);
  }
  desk.world.isUserHere = true;
  desk.desk.lookAgain();
  expect(new Set(await read(desk))).toEqual(
    new Set(["An update is on its way.", "Notes stopped."]),
  );
});
