import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createTurnLog, NO_TURN_LOG } from "#main/diagnostics/turn-log.ts";
import type { CreateProvider, StreamParams } from "#main/providers/index.ts";
import { createProviders } from "#main/providers/index.ts";
import { GatewayError } from "#main/services/gateway/errors.ts";
import { DEFAULTS } from "#main/services/settings/defaults.ts";
import { deferred } from "#main/shared/async.ts";
import { createTaskTagHold } from "#page/lib/moxel/script/task-tag-hold.ts";
import { cutShort } from "./cut-short.ts";
import { createAnswerLane, type TypedTurnParts } from "./lane.ts";
import type { Display } from "#main/shell/contract.ts";
import type { Question, ScreenPicture } from "#main/moxel/question/question.ts";
import { createQuestions, type Questions } from "#main/moxel/question/questions.ts";
import { createState } from "#main/main-impl/state.ts";

type Stream = (params: StreamParams) => Promise<string>;

let pushed: [channel: string, payload: unknown][];
let asked: StreamParams[];
let state: ReturnType<typeof createState>;
let parts: Partial<TypedTurnParts>;
let stream: Stream;
let clock: ReturnType<typeof createTestClock>;
let questions: Questions;

const mock = createProviders({
  account: { status: () => ({ signedIn: false }), gateway: () => null },
  fetch,
  env: { QRX_MOCK_PROVIDER: "1" },
});
const createProvider: CreateProvider = (settings) => ({
  ...mock(settings),
  supportsImages: true,
  stream(params) {
    asked.push(params);
    return stream(params);
  },
});
const says =
  (...pieces: string[]): Stream =>
  async ({ onToken }) => {
    for (const piece of pieces) onToken?.(piece);
    return pieces.join("");
  };
const picture: ScreenPicture = {
  image: "data:image/jpeg;base64,AA",
  imageWidth: 1,
  imageHeight: 1,
  resizeScale: 2,
  display: {} as Display,
};

const lane = (turnLog = NO_TURN_LOG) =>
  createAnswerLane({
    send: (channel, ...[payload]) => void pushed.push([channel, payload]),
    clock,
    questions,
    state,
    poke: () => {},
    turnLog,
    settings: () => ({ ...DEFAULTS, apiKeys: {} }),
    createProvider,
    parts,
  });
const ends = () => pushed.filter(([channel]) => /done|error/.test(channel));
const isFree = () => !state.busy && state.activeRun === null;

beforeEach(() => {
  vi.spyOn(console, "log").mockImplementation(() => {});
  pushed = [];
  asked = [];
  state = createState();
  clock = createTestClock();
  questions = createQuestions(clock);
  parts = {};
  stream = says("Blue light ", "scatters most.");
});

test("an answer starts, streams and ends, and its request includes the screen and the documents", async () => {
  parts = {
    captureAskPicture: async () => picture,
    userFacts: async ({ words }) => ({ account: { words }, skills: {} }),
    selectedText: async () => ({ context: "Selected.", refusal: "" }),
    screenInventory: async () => (scale) => `n1 at scale ${scale}`,
  };
  const { answerLane } = lane();
  await answerLane("ask", "Why?", { folder: { name: "Work" } });
  expect(pushed).toEqual([
    ["answer:start", { feature: "ask", userMoxel: "Why?", turnId: asked[0]?.turnId }],
    ["answer:token", { text: "Blue light " }],
    ["answer:token", { text: "scatters most." }],
    ["answer:done", { text: "Blue light scatters most." }],
  ]);
  expect(asked[0]).toMatchObject({
    image: picture.image,
    effort: "medium",
    prompt: {
      id: "answer.ask",
      input: {
        request: "Why?",
        account: { words: "Why?" },
        context: "Selected.\n\nn1 at scale 2",
        folder: { name: "Work" },
      },
    },
  });
  expect(questions.current()?.drawnOn.picture).toBe(picture);
});

test("a question is asked with the ones before it, however those were asked", async () => {
  questions.answering({ words: "Who wrote Faust?" }).written = "Goethe did.";
  const { answerLane } = lane();
  await answerLane("ask", "When was he born?");
  stream = () => Promise.reject(new Error("Busy."));
  await answerLane("ask", "Where?");
  const sent = asked.map(({ prompt }) => prompt?.history?.map(({ content }) => content));
  const before = ["Who wrote Faust?", "Goethe did."];
  expect(sent).toEqual([before, [...before, "When was he born?", "Blue light scatters most."]]);
});

test("an answer that reached its limit says that it stops early", async () => {
  const answers = stream;
  stream = (params) => {
    params.onUsage?.({ truncated: true });
    return answers(params);
  };
  await lane().answerLane("ask", "Write me a novel");
  const text = expect.stringMatching(/^Blue light scatters most\. …\n\n.*it stops here/);
  expect(ends()).toEqual([["answer:done", { text }]]);
});

test.each([
  { answer: "Der Himmel ist blau, und das Licht der Sonne ist", says: /wurde zu lang/ },
  { answer: "空が青いのは、太陽の光が", says: /長くなりすぎ/ },
  { answer: "The word for sky is 空 and the word for blue is 青い, with", says: /got too long/ },
  { answer: "Niebo jest niebieskie, ale nie jest", says: /got too long/ },
])("the end of “$answer” is told in its language", ({ answer, says }) => {
  expect(cutShort(answer)).toMatch(says);
});

test("a queued question replaces the one before it, and its picture, once its own answer begins", async () => {
  const pictures = [picture, { ...picture, resizeScale: 3 }];
  parts = { captureAskPicture: async () => pictures.shift() ?? null };
  const { answerLane } = lane();
  await answerLane("ask", "Why?");
  const first = questions.current();
  const scale = () => questions.current()?.drawnOn.picture?.resizeScale;
  const queued = questions.open({ by: "typing", words: "And then?" });
  stream = async ({ onToken }) => {
    expect([questions.current(), scale()]).toEqual([first, 2]);
    onToken?.("Then night.");
    expect([questions.current(), scale()]).toEqual([queued, 3]);
    return "Then night.";
  };
  await answerLane("ask", "And then?", { waited: true, question: queued });
  expect(ends().at(-1)).toEqual(["answer:done", { text: "Then night." }]);
});

test("a queued question is asked over the screen that it was typed over", async () => {
  const typedTaskTurn = vi.fn(async (..._turn: unknown[]) => false);
  parts = { captureAskPicture: async () => null, typedTaskTurn };
  const question = questions.open({ by: "typing", words: "What is the total?" });
  question.picture = Promise.resolve(picture);
  question.work = { app: "com.test.table" } as Question["work"];
  await lane().answerLane("ask", "What is the total?", { waited: true, question });
  expect(asked[0]?.image).toBe(picture.image);
  expect(typedTaskTurn.mock.calls[0]?.[0]).toMatchObject({ app: "com.test.table" });
});

test("a newer question ends the answer, and a question that it overtook is not asked any more", async () => {
  const { answerLane } = lane();
  const overtaken = questions.open({ by: "typing" });
  questions.begin(overtaken);
  stream = ({ onToken }) => {
    onToken?.("Blue ");
    questions.begin(questions.open({ by: "keys" }));
    onToken?.("light.");
    return never();
  };
  await answerLane("ask", "Why?");
  expect(ends()).toEqual([["answer:done", { text: "Blue ", aborted: true }]]);
  await answerLane("ask", "What is in my folder?", { question: overtaken });
  expect(asked).toHaveLength(1);
});

test("a spoken question also ends a queued one whose answer has not begun", async () => {
  const queued = questions.open({ by: "typing", words: "And then?" });
  const spoken = questions.open({ by: "keys" });
  stream = async ({ onToken }) => {
    questions.begin(spoken);
    onToken?.("Then night.");
    return "Then night.";
  };
  await lane().answerLane("ask", "And then?", { waited: true, question: queued });
  expect([questions.current(), spoken.signal.aborted]).toEqual([spoken, false]);
  expect(ends()).toEqual([["answer:done", { text: "", aborted: true }]]);
});

test("a lesson for the character is planned, drawn in its lane, and shows no task tag", async () => {
  parts = {
    typedIntent: async () => ({ intent: "teach", mark: "ring" }),
    planTypedLesson: async () => ({
      intent: "teach-draw",
      effort: "low",
      meterFeature: "teach-draw",
      plan: "1. Draw it",
    }),
  };
  stream = says("Like this.\n[TASK:open Notes]");
  const { answerLane } = lane();
  await answerLane("moxel", "Teach me");
  expect(asked[0]).toMatchObject({
    intent: "teach-draw",
    effort: "low",
    meterFeature: "teach-draw",
    prompt: { id: "answer.moxel", input: { lessonPlan: "1. Draw it" } },
  });
  expect(pushed[0]).toMatchObject(["answer:start", { userMoxel: null }]);
  expect(ends()).toEqual([["answer:done", { text: "Like this.", lane: "teach-draw" }]]);
  expect(questions.current()?.mark).toBe("ring");
});

test("an answer waits behind a question, and the offer to press that question's button doesn't", async () => {
  const showTypedAnswer = vi.fn();
  parts = { showTypedAnswer, typedTaskVerdict: () => "Click Run it to start." };
  await lane().answerLane("moxel", "Why?");
  stream = says("On it.\n[TASK:open Notes]");
  await lane().answerLane("moxel", "Open Notes");
  expect(showTypedAnswer.mock.calls).toEqual([
    ["Blue light scatters most.", { canWait: true, to: "Why?" }],
    ["Click Run it to start.", { canWait: false, to: "Open Notes" }],
  ]);
});

test.each([
  { typedWords: "Tell Tom too", acting: true },
  { typedWords: "", acting: undefined },
])("the model may name a task only if it can start: $acting", async ({ typedWords, acting }) => {
  parts = { bindTypedWords: () => typedWords };
  await lane().answerLane("moxel", "Tell Tom too");
  expect(asked[0]?.prompt?.input["acting"]).toBe(acting);
});

const never = () => new Promise<never>(() => {});

test.each<{ stage: string; parts?: Partial<TypedTurnParts>; stream?: Stream; text: string }>([
  { stage: "the picture is taken", parts: { captureAskPicture: never }, text: "" },
  { stage: "the documents are searched", parts: { userFacts: never }, text: "" },
  {
    stage: "the lesson is planned",
    parts: { typedIntent: async () => ({ intent: "teach" }), planTypedLesson: never },
    text: "",
  },
  { stage: "nothing has come yet", stream: never, text: "" },
  {
    stage: "the answer streams",
    stream: ({ onToken, signal }) => {
      onToken?.("Blue ");
      signal?.addEventListener("abort", () => onToken?.("too late"));
      return never();
    },
    text: "Blue ",
  },
])("Stop while $stage ends the turn at once and frees the lane", async (stop) => {
  parts = stop.parts ?? {};
  stream = stop.stream ?? stream;
  const { answerLane } = lane();
  const turn = answerLane("moxel", "Why?");
  await new Promise((done) => setImmediate(done));
  expect(state.busy).toBe(true);
  state.activeRun?.abort();
  expect(questions.current()?.signal.aborted).toBe(true); // also for what types into an app
  await turn;
  expect(ends()).toEqual([["answer:done", { text: stop.text, aborted: true }]]);
  expect(pushed.at(-1)?.[0]).toBe("answer:done");
  expect(isFree()).toBe(true);

  for (const name of Object.keys(parts)) Reflect.deleteProperty(parts, name);
  pushed = [];
  stream = says("Yes.");
  await answerLane("ask", "And now?");
  expect(ends()).toEqual([["answer:done", { text: "Yes." }]]);
});

test.each(["[TASK: open Notes]", "[TASK: open No", "**[TA", "```\n[TASK: open"])(
  "Stop after %j shows no part of the task tag",
  async (tag) => {
    parts = { createTaskTagHold };
    stream = ({ onToken }) => {
      for (const piece of ["On it.\n", tag]) onToken?.(piece);
      state.activeRun?.abort();
      return never();
    };
    await lane().answerLane("moxel", "Open Notes");
    expect(pushed.slice(1)).toEqual([
      ["answer:token", { text: "On it.\n" }],
      ["answer:done", { text: "On it.\n", aborted: true }],
    ]);
  },
);

test.each([
  { model: "thinks for a second", thinksMs: 1_000, earlyCalls: 1 },
  { model: "answers at once", thinksMs: 0, earlyCalls: 0 },
])(
  "analyses the screenshot after the request and before the first word when the model $model",
  async ({ thinksMs, earlyCalls }) => {
    const frameLight = vi.fn(() => true);
    parts = { captureAskPicture: async () => picture, frameLight };
    const reply = deferred<string>();
    stream = () => reply.promise;
    const { answerLane, onAnswer } = lane();
    let lightAtFirstWord: boolean | null | undefined;
    onAnswer((event) => {
      if (event === "first-word") lightAtFirstWord = questions.current()?.drawnOn.light;
    });
    const turn = answerLane("moxel", "Why?");
    const { onToken } = await vi.waitUntil(() => asked[0]);
    expect(frameLight).not.toHaveBeenCalled();
    await clock.advance(thinksMs);
    expect(frameLight).toHaveBeenCalledTimes(earlyCalls);
    for (const piece of ["Blue ", "light."]) onToken?.(piece);
    reply.resolve("");
    await turn;
    expect([lightAtFirstWord, frameLight.mock.calls.length]).toEqual([true, 1]);
  },
);

test("does not reuse a screenshot that arrives after Stop for the next question", async () => {
  const late = deferred<ScreenPicture>();
  parts = { captureAskPicture: () => late.promise };
  const { answerLane } = lane();
  const turn = answerLane("moxel", "Why?");
  state.activeRun?.abort();
  await turn;
  parts.captureAskPicture = async () => null;
  await answerLane("moxel", "And now?");
  late.resolve(picture);
  await late.promise;
  expect(questions.current()?.drawnOn.picture).toBeNull();
});

test.each<{ said: string; break: () => void; error: object }>([
  {
    said: "a refusal",
    break: () => {
      const refusal = new GatewayError(401, "auth_required", "Sign in to continue.");
      stream = () => Promise.reject(refusal);
    },
    error: { message: "Sign in to continue.", action: "sign-in" },
  },
  {
    said: "an answer without any text",
    break: () => {
      stream = says();
    },
    error: { message: "I couldn’t answer that. Try asking again." },
  },
  {
    said: "an error in another feature's hook",
    break: () => {
      parts.account = () => {
        throw new Error("No persona.");
      };
    },
    error: { message: "No persona." },
  },
  {
    said: "an error while reporting the failure",
    break: () => {
      stream = () => Promise.reject(new Error("Busy."));
      parts.tellTypedFailure = () => {
        throw new Error("no card");
      };
    },
    error: { message: "Busy." },
  },
])("reports $said once and frees the lane", async ({ break: breakIt, error }) => {
  breakIt();
  await lane().answerLane("ask", "Why?");
  expect(ends()).toEqual([["answer:error", expect.objectContaining(error)]]);
  expect(isFree()).toBe(true);
});

test.each<{ name: string; happens: () => void; isAnswered: boolean }>([
  { name: "is answered", happens: () => {}, isAnswered: true },
  {
    name: "is a task",
    happens: () => (parts.typedTaskTurn = async () => true),
    isAnswered: false,
  },
  {
    name: "fails",
    happens: () => (stream = () => Promise.reject(new Error("Busy."))),
    isAnswered: false,
  },
  {
    name: "is stopped before its first word",
    happens: () => (stream = () => (state.activeRun?.abort(), never())),
    isAnswered: false,
  },
])(
  "a question that $name is over before the next one is asked",
  async ({ happens, isAnswered }) => {
    happens();
    const order: unknown[] = [];
    parts.questionEnded = ({ id }) =>
      void order.push(questions.exchanges().some((exchange) => exchange.id === id));
    const { answerLane, onAnswer } = lane();
    onAnswer((event) => event === "ended" && order.push(event)); // a queued question is asked now
    await answerLane("ask", "Who signed?");
    expect(order).toEqual([isAnswered, "ended"]);
  },
);

test("does not end the answer twice when speech fails afterwards", async () => {
  parts.isSpoken = () => {
    throw new Error("no voice");
  };
  await lane().answerLane("moxel", "Why?");
  expect(ends()).toEqual([["answer:done", { text: "Blue light scatters most." }]]);
});

test("answers without a screenshot when capture is denied, and tells the user why", async () => {
  parts = {
    captureAskPicture: () => Promise.reject(new Error("screen recording may be off")),
    noticeScreenPermissionOnce: vi.fn(),
  };
  await lane().answerLane("ask", "Why?");
  expect(parts.noticeScreenPermissionOnce).toHaveBeenCalledOnce();
  expect(ends()).toMatchObject([["answer:done", { text: "Blue light scatters most." }]]);
});

test("waits for a slow screenshot but not for slow documents", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  parts = {
    captureAskPicture: () => new Promise((done) => setTimeout(done, 6_000, picture)),
    selectedText: () =>
      new Promise((done) => setTimeout(done, 6_000, { context: "Late.", refusal: "" })),
  };
  const turn = lane().answerLane("ask", "What is this?");
  await vi.advanceTimersByTimeAsync(6_000);
  await turn;
  expect(asked[0]).toMatchObject({ image: picture.image, prompt: { input: { context: "" } } });
});

test("leaves a task to produce its own reply, and drops a question asked during an answer", async () => {
  parts = { typedTaskTurn: async () => true };
  const { answerLane } = lane();
  state.cueRun = new AbortController();
  const turn = answerLane("ask", "Open Notes");
  expect(state.cueRun.signal.aborted).toBe(true);
  await answerLane("ask", "And this?");
  await turn;
  await answerLane("cue", "x");
  await answerLane("constructor", "x");
  expect(pushed.map(([channel]) => channel)).toEqual(["answer:start"]);
  expect(asked).toEqual([]);
});

test("keeps the logged turn open until the spoken answer ends", async () => {
  const append = vi.fn(() => true);
  const turnLog = createTurnLog({ append, clock: createTestClock() });
  parts = { isSpoken: (answer) => answer === "Look here." };
  const { answerLane } = lane(turnLog);
  await answerLane("moxel", "Why?");
  expect([append.mock.calls.length, turnLog.currentId()]).toEqual([1, null]);
  stream = says("Look here.");
  await answerLane("moxel", "Where?");
  expect([append.mock.calls.length, turnLog.currentId()]).toEqual([1, expect.any(String)]);
});
