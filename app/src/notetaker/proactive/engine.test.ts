import { expect, test } from "vitest";
import { ProactiveEngine } from "./engine.ts";

const REMARK =
  "We looked at the numbers for the last quarter and they are somewhat better than we feared.";

function createCall(tuning = {}) {
  let time = 0;
  const engine = new ProactiveEngine({ now: () => time, userName: "Ana Lima", ...tuning });
  engine.setParticipants(["Bo Chen"]);
  const wait = (ms: number) => void (time += ms);
  function hear(text: string): void {
    engine.noteSpeech("them", true);
    wait(2000);
    engine.noteSpeech("them", false);
    engine.noteTurn({ channel: "them", text });
  }
  const verdictAfter = (ms: number) => (
    wait(ms),
    engine.evaluate()?.reason ?? engine.lastBlock?.why
  );
  return { engine, hear, verdictAfter };
}

test("offers a cue at a pause after enough was said, measured from the last word", () => {
  const { engine, hear, verdictAfter } = createCall();
  expect(verdictAfter(60_000)).toBe("no-speech");
  hear(REMARK);
  expect(verdictAfter(800)).toBe("settling");
  hear("Yes.");
  expect([verdictAfter(800), verdictAfter(100)]).toEqual(["settling", "opening"]);
  engine.begin();
  expect(verdictAfter(0)).toBe("thinking");
  engine.settle();
  hear("Okay, sounds good.");
  verdictAfter(10_000);
  expect(engine.status()?.message).toBe("Waiting for more to be said (0/80 characters).");
});

test.each([
  { text: "ANA?", urgent: true, kind: "cue" },
  { text: "How do we export it?", urgent: true, kind: "brief" },
  { text: "How do you feel about it?", urgent: true, kind: "cue" },
  { text: "Bo, what do you think?", urgent: false, kind: "cue" },
  { text: "Is the banana ready?", urgent: false, kind: "cue" },
  { text: "You know how these things go.", urgent: false, kind: null },
  { text: "准备好了吗？", urgent: false, kind: "cue" },
])("$text is urgent: $urgent", ({ text, urgent, kind }) => {
  const { engine, hear, verdictAfter } = createCall();
  hear(text);
  expect([verdictAfter(0) === "urgent", engine.classifyAsk(text)]).toEqual([urgent, kind]);
});

test.each([
  { userName: "Will Turner", text: "We will have to decide that today.", isMeant: false },
  { userName: "Will Turner", text: "Will that be fine for the customer?", isMeant: false },
  { userName: "Will Turner", text: "Will, is that fine for the customer?", isMeant: true },
  { userName: "Will Turner", text: "Let me hand that to Will for a moment.", isMeant: true },
  { userName: "Will Turner", text: "Is that fine for you, Will?", isMeant: true },
  { userName: "Will Turner", text: "Will can you send us the numbers?", isMeant: true },
  { userName: "Ana Lima, Sales", text: "Ana, is that fine?", isMeant: true },
  { userName: "Ana Lima, Sales", text: "Our sales look good.", isMeant: false },
  { userName: "Ana Lima, C++ (team", text: "Ana, is that fine?", isMeant: true },
  { userName: "Lima Souza, Ana", text: "Is that fine, Ana?", isMeant: true },
  { userName: "An Nguyen", text: "That takes an hour.", isMeant: false },
  { userName: "An Nguyen", text: "An, is that fine?", isMeant: true },
  { userName: "Lima, Ana (Sales)", text: "Ana, is that fine?", isMeant: true },
  { userName: "Lima, Ana (Sales)", text: "Tom, what do you think?", isMeant: false },
])("$text is said to $userName: $isMeant", ({ userName, text, isMeant }) => {
  const { engine } = createCall({ userName });
  engine.setParticipants(["Baker, Tom (External)"]);
  expect(engine.addressedToUser(text)).toBe(isMeant);
});

test("a question that could not be answered within a minute is dropped", () => {
  const { hear, verdictAfter } = createCall();
  hear("How do I reset it?");
  expect([verdictAfter(60_000), verdictAfter(1)]).toEqual(["urgent", "need-content"]);
});

test("a failure keeps the question, and a pass drops it and waits eight seconds", () => {
  const { engine, hear } = createCall();
  hear("How do I reset it?");
  hear(`${REMARK} Over to you.`);
  engine.begin();
  engine.settle(false);
  expect(engine.evaluate()).toMatchObject({ reason: "urgent", kind: "brief" });
  engine.settleMiss();
  engine.evaluate();
  expect(engine.lastBlock).toMatchObject({ why: "rate-floor", waitMs: 8000 });
});

test("never talks over the user, unless the microphone never pauses", () => {
  const { engine, hear, verdictAfter } = createCall();
  hear(REMARK);
  engine.noteSpeech("you", true);
  expect([verdictAfter(7999), verdictAfter(1), engine.micStuck]).toEqual([
    "you-speaking",
    "opening",
    true,
  ]);
});

test("a meeting without pauses gets cues too, within the ceiling", () => {
  const { engine, hear, verdictAfter } = createCall({ maxPerMin: 1, staleTurns: 1 });
  hear(REMARK);
  expect(verdictAfter(0)).toBe("stale");
  engine.settle();
  hear(REMARK);
  expect([verdictAfter(57_999), verdictAfter(1)]).toEqual(["rate-ceiling", "opening"]);
});

test.each([
  { userName: "Don Baker", said: "We don’t ship anything before Friday." },
  { userName: "Can Yılmaz", said: "As you can see, the numbers are good." },
  { userName: "Van Nguyen", said: "They send the van on Friday." },
  { userName: "Ömer Çelik", said: "Our customer is waiting." },
])("“$said” is not put to $userName", ({ userName, said }) => {
  const engine = new ProactiveEngine({ userName });
  expect(engine.addressedToUser(said)).toBe(false);
  const first = userName.split(" ")[0] ?? "";
  expect(engine.addressedToUser(`${first}, what do you think?`)).toBe(true);
});
