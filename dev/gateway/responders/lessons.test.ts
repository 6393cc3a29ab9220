import { expect, test } from "vitest";
import { prepareScreenRun } from "#dev/test-kit/agent/screen-run.ts";
import { createDesktop } from "#dev/desktop/desktop.ts";
import { scenes } from "#dev/desktop/scenes.ts";
import { writePng } from "#dev/shell/png.ts";
import { type Request, REQUESTS } from "#dev/shell/viewer/requests.ts";
import { startsEdit } from "#main/shared/video-request/new-edit.ts";
import { appLedger } from "#dev/test-kit/agent/app-scene.ts";
import { scriptedAnswer } from "#dev/test-kit/scripted-answer.ts";
import { formatLedger } from "#main/moxel/grounding/scene-ledger/index.ts";
import { extractBeats } from "#page/lib/moxel/script/beats/index.ts";
import { asTurn } from "./lesson.ts";
import { doOrAsk } from "./routing.ts";
import type { Question } from "./responder.ts";
import { readScreen } from "./screen.ts";
import { explainError } from "./terminal-error.ts";

const FREE_AREA = "- from 800,100 to 1400,800 (600×700 px)";

/** Returns an app's screen as a turn's request lists it. */
function screenOf(appName: string) {
  const ledger = appLedger(appName);
  const names = new Map([
    ...ledger.targets.map((it) => [it.token, it.label ?? ""] as const),
    ...ledger.menus.map((it) => [it.token, it.path.split(" > ").at(-1) ?? ""] as const),
  ]);
  return { scene: formatLedger(ledger), names };
}

async function answerTo(
  words: string,
  scene: string,
  prompt: Question["prompt"] = "talk.turn",
  more: { region?: object; space?: string } = {},
): Promise<string> {
  const input = { words, request: words, scene, context: scene, space: FREE_AREA, region: {} };
  return scriptedAnswer(prompt, { ...input, ...more });
}

test.each([
  {
    app: "Charts",
    asked: "Which month was the best?",
    says: "June was your best month.",
    marks: ["Jun, 286"],
  },
  {
    app: "Charts",
    asked: "Which month was the quietest?",
    says: "January was",
    marks: ["Jan, 92"],
  },
  { app: "Charts", asked: "How do I share this chart?", says: "press Share.", marks: ["Share"] },
  {
    app: "Charts",
    asked: "How much did it grow?",
    says: "two and a half times",
    marks: ["Jan, 92", "Jul, 232"],
  },
  {
    app: "Charts",
    asked: "What does this chart show?",
    says: "Each bar is one month",
    marks: ["Jan, 92", "Jun, 286"],
  },
  {
    app: "Accounts",
    asked: "What do I fill in here?",
    says: "two things",
    marks: ["E-mail", "Password", "Save"], // a name and a branch are there already
  },
  { app: "Numbers", asked: "What do these add up to?", says: "815", marks: ["815"] },
  {
    app: "Numbers",
    asked: "Which one is the most expensive?",
    says: "Benches, at 320.",
    marks: ["320"],
  },
  { app: "Pages", asked: "How do I make this bold?", says: "Press Bold.", marks: ["Bold"] },
  {
    app: "Pages",
    asked: "How do I print this?",
    says: "Choose Print in the menu.",
    marks: ["Print"],
  },
  { app: "Mail", asked: "Where is reply?", says: "Here it is: Reply.", marks: ["Reply"] },
  { app: "Chrome", asked: "Where do I buy tickets?", says: "Buy tickets", marks: ["Buy tickets"] },
  {
    app: "Mail",
    asked: "When does the caretaker have to know?",
    says: "by noon",
    marks: [/by noon/],
  },
  { app: "Drafts", asked: "Explain the theorem of Pythagoras.", says: "right triangle", marks: [] },
  { app: "Drafts", asked: "Who won the cup?", says: "OTTERVALE_MODEL_KEY", marks: [] },
  { app: "Charts", asked: "What can you do?", says: "I can point at anything", marks: [] },
  { app: "Charts", asked: "Hi, where is March?", says: "Here it is: March.", marks: ["Mar, 116"] },
  { app: "Charts", asked: "share", says: "Press Share.", marks: ["Share"] },
  { app: "Charts", asked: "Where is the File menu?", says: "Here it is: File.", marks: ["File"] },
  { app: "Charts", asked: "How do I change the color?", says: "Colour", marks: ["Colour"] },
  { app: "Charts", asked: "How many visitors in April?", says: "188", marks: ["Apr, 188"] },
  { app: "Charts", asked: "What size is the page?", says: "Size: A4.", marks: ["Size"] },
  { app: "Charts", asked: "What am I looking at?", says: "This is Charts", marks: [/^Visitors/] },
  { app: "Numbers", asked: "How much are the benches?", says: "Benches: 320.", marks: ["Benches"] },
  {
    app: "Accounts",
    asked: "Which branch is chosen?",
    says: "Branch: Harbour.",
    marks: ["Branch"],
  },
  { app: "Accounts", asked: "What is the password?", says: "can’t see", marks: ["Password"] },
  { app: "Chrome", asked: "Why is the sky blue?", says: "Air scatters", marks: [] },
])("$app: $asked", async ({ app, asked, says, marks }) => {
  const { scene, names } = screenOf(app);
  const answer = await answerTo(asked, scene);
  const { rest, beats } = extractBeats(answer);
  expect(rest).toContain(says);
  const marked = beats.flatMap((it) => (it.kind === "target" ? names.get(it.token) : []));
  expect(marked).toEqual(
    marks.map((it) => (typeof it === "string" ? it : expect.stringMatching(it))),
  );
  // The overlay can parse every line of the script.
  const lines = answer.split("\n").filter((it) => /^\[(?!LANG|POINT)/.test(it));
  expect(beats).toHaveLength(lines.length);
});

test("a sentence is labelled with its answer, and not repeated", async () => {
  const { scene } = screenOf("Mail");
  const { beats } = extractBeats(await answerTo("When does the caretaker have to know?", scene));
  expect(beats).toMatchObject([{ kind: "target", label: "by noon" }]);
});

test.each([
  { box: { x: 1690, y: 400, x2: 2190, y2: 830 }, says: "Each bar is one month" },
  { box: { x: 2280, y: 540, x2: 2400, y2: 580 }, says: "This is the Share button." },
  { box: { x: 1720, y: 372, x2: 1740, y2: 380 }, says: "It says: Thousands a month" },
])("a marked area needs no words: $says", async ({ box, says }) => {
  const { scene } = screenOf("Charts");
  expect(extractBeats(await answerTo("", scene, "talk.turn", { region: { box } })).rest).toContain(
    says,
  );
});

test.each(["Charts", "Accounts", "Numbers", "Chrome", "Drafts"])(
  "%s: the questions offered in place of an answer get answers",
  async (app) => {
    const { scene } = screenOf(app);
    const offered = (await answerTo("Who wrote Hamlet?", scene)).match(/(?<=“)[^”]+/g) ?? [];
    expect(offered).toHaveLength(2);
    for (const question of offered) expect(await answerTo(question, scene)).toContain("```moxel");
  },
);

test("an error in a terminal is marked at the word that is wrong", async () => {
  const desktop = createDesktop(scenes.terminal);
  const sight = {
    words: async () => desktop.words(),
    displays: async () => desktop.state.scene.displays,
  };
  const half = writePng({ width: 720, height: 450, data: Buffer.alloc(720 * 450 * 4) });
  const image = `data:image/png;base64,${half.toString("base64")}`;
  const lesson = await explainError("What does this error mean?", image, sight);
  expect(lesson?.say).toContain("Write draught instead.");
  const line = extractBeats(asTurn(lesson ?? expect.fail("It saw no error."), readScreen("", "")));
  const [from = [0, 0], to = [0, 0]] = line.beats.flatMap((it) =>
    "coords" in it ? it.coords : [],
  );
  const word = desktop.words().find(({ text }) => text === "ship.draugt")?.at ?? { x: 0, width: 0 };
  expect(from[0]).toBeGreaterThan(word.x / 2 + 10); // “ship.” is right
  expect(to[0]).toBeCloseTo((word.x + word.width) / 2, -1);
});

const answersFromElements = ({ app, isDictated, isTask }: Request) =>
  app !== "Terminal" && !isDictated && !isTask;
test.each(REQUESTS.filter(answersFromElements))(
  "the viewer's request $words is answered with a drawing",
  async ({ app, words }) => {
    expect(await answerTo(words, screenOf(app).scene)).toContain("```moxel");
  },
);

test("the viewer's requests for a video begin a new edit, whatever was edited before", () => {
  const requests = REQUESTS.filter(({ words }) => /\b(video|film)\b/.test(words));
  expect(requests.filter(({ words }) => !startsEdit(words))).toEqual([]);
});

test("an answer without a drawing does not refer to one", async () => {
  const answer = await answerTo("Explain Pythagoras", screenOf("Charts").scene, "answer.ask");
  expect(answer).toMatch(/^In a right triangle/);
  expect(answer).not.toMatch(/here|this one/i);
});

test("a plan starts with a summary and names each step's element", async () => {
  const { scene } = screenOf("Accounts");
  const plan = await answerTo("What do I fill in here?", scene, "talk.plan");
  const [overview, ...steps] = plan.split("\n");
  expect(overview).toBe("[LANG:en]There are two things to fill in.");
  expect(steps).toHaveLength(3);
  for (const step of steps) expect(step).toMatch(/^\d\. .+ \{n\d+\}$/);
});

test("on a board no element is marked, and the figure stays within the board", async () => {
  const space =
    "[BOARD] This lesson is on your own board, a clean sheet over the screen, 1200×700 px.";
  const { beats } = extractBeats(await answerTo("Explain Pythagoras", "", "talk.turn", { space }));
  expect(beats.filter((it) => it.kind === "step" || it.kind === "target")).toEqual([]);
  const squares = beats.flatMap((it) => (it.kind === "shape" && it.square ? [it.coords] : []));
  expect(squares).toHaveLength(3);
  for (const [x, y] of squares.flat()) {
    expect(x).toBeGreaterThan(0);
    expect(x).toBeLessThan(720);
    expect(y).toBeGreaterThan(0);
    expect(y).toBeLessThan(700);
  }
});

test("a figure is built in one scene, so that no step clears the previous one", async () => {
  const { beats } = extractBeats(await answerTo("Explain Pythagoras", ""));
  expect(beats.filter(({ kind }) => kind === "step")).toEqual([]);
  expect(beats.filter((beat) => beat.kind === "shape" && beat.square)).toHaveLength(3);
});

test.each(["Reply that Friday suits me.", "Run the spelling fix, then the build again."])(
  "the viewer's task “%s” is taken for an order",
  (words) => {
    expect(REQUESTS.find((it) => it.words === words)?.isTask).toBe(true);
    expect(doOrAsk(words)).toBe("DO");
  },
);

test.each([
  { app: "Mail", scene: "letter", task: "Reply that Friday suits me.", summary: /reply is sent/ },
  {
    app: "Terminal",
    scene: "terminal",
    task: "Run the spelling fix, then the build again.",
    summary: /build works now/,
  },
] as const)("“$task” ends with what has become of it", async ({ summary, ...asked }) => {
  expect(await prepareScreenRun(asked).end()).toMatchObject({
    summary: expect.stringMatching(summary),
  });
});
