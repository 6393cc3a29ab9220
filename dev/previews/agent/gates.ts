/**
 * NAME     gates: prints the agent gates' verdicts on tasks, addresses and recorded actions
 * PURPOSE  For reviewing what a run would open and do, without running it.
 * SCOPE    node dist/dev/previews/agent/gates.js [--front APP] "a task" https://an.address/for/it "another task" …
 *          node dist/dev/previews/agent/gates.js --actions [FILE]
 *          node dist/dev/previews/agent/gates.js --surfaces | --names | --reply "a text" | --plan [PLAN]
 *          node dist/dev/previews/agent/gates.js --ask "a question of the run" …
 * NOTES    FILE holds one action's context as JSON per line; the default is the recorded actions. Each line shows the
 *          verdict of all gates, then that of the tier alone. PLAN holds {task, observation, steps}.
 */
import { readFileSync } from "node:fs";
import { consequenceGroups, stepAsks, thingCount } from "#main/agents/gates/common-sense/index.ts";
import { moneyAsk } from "#main/agents/gates/consequential-label/index.ts";
import { cuActionTier } from "#main/agents/gates/cu-action-tier/index.ts";
import type { TierContext } from "#main/agents/gates/cu-action-tier/index.ts";
import { planNeedsYou } from "#main/agents/gates/needs-you/index.ts";
import type { ElementRecord, PlanStep } from "#main/agents/gates/needs-you/index.ts";
import { askedApp, checkOpen, openPermit } from "#main/agents/gates/open-target/index.ts";
import type { OpenPermit } from "#main/agents/gates/open-target/index.ts";
import { FIELD_CASES, NAME_CASES, PAGE_CASES, QUESTION_CASES } from "#dev/fixtures/quoted-cases.ts";
import { createSecretStream } from "#main/agents/gates/secret-text/index.ts";
import { fieldSecret, moneyEvidence, targetEffect } from "#main/agents/gates/step-effect/index.ts";
import { contextOf, RECORDED_ACTIONS } from "#dev/fixtures/recorded-actions.ts";
import {
  checkVerdict,
  RECORDED_SURFACES,
  SCREENS,
  verbVerdict,
} from "#dev/fixtures/recorded-surfaces.ts";
import { throughGates } from "#dev/fixtures/through-gates.ts";

/**
 * Runs agent gates on sample or given input and prints their verdicts in padded columns. The first
 * argument picks one printer, and anything that isn't a known flag is read as tasks and addresses.
 * Most printers fall back on fixtures or the samples here when given no input. Task mode carries
 * state: an address is checked against the permit of the latest task before it, so the order of
 * this list matters.
 */
const TASKS = [
  "open Notes and write down that the otter likes fish",
  "व्हाट्सएप खोलो",
  "क्रोम में अमेज़न खोलो और जूते ढूंढो",
  "https://www.amazon.com/s?k=shoes",
  "https://www.amazon.com/%63heckout?x=%zz",
  "https://amazon.com@shoes.example/",
  "https://shoes.example/",
  "copy the total from the email into Numbers",
  "search the web for tents and email the best three to Ada",
  "summarise this page",
];

interface Plan {
  task?: string;
  observation?: { app?: string; targets?: ElementRecord[] };
  steps: PlanStep[];
}

/**
 * Printing ends at the first step that is left to the user, so the steps after that one don't
 * appear.
 */
const PLAN: Plan = {
  task: "answer Ada, and look at the shop",
  steps: [
    { verb: "type", target: "Body", text: "See you at the river" },
    { verb: "click", target: "Senden" },
    { verb: "press", keys: "cmd+delete" },
    { verb: "type", target: "Password", text: "otter" },
    { verb: "click", target: "Buy now" },
  ],
};
/**
 * Both numbers contain spaces, so they reach the stream in several pieces and can't be recognised
 * from one piece alone.
 */
const REPLY =
  "It shows the card 4111 1111 1111 1111. Your code is 482 913, so you can sign in now.";

const words = process.argv.slice(2);
// The printers that await a gate are awaited here. --front has no branch of its own, because
// printTasks takes it off the list.
if (words[0] === "--actions") await printActions(words[1]);
else if (words[0] === "--surfaces") await printSurfaces();
else if (words[0] === "--ask") printQuestions(words.slice(1));
else if (words[0] === "--names") printNames();
else if (words[0] === "--reply") printReply(words[1] ?? REPLY);
else if (words[0] === "--plan")
  printPlan(words[1] ? JSON.parse(readFileSync(words[1], "utf8")) : PLAN);
else printTasks(words);

function printNames(): void {
  const print = (verdict: string | null, of: unknown): void =>
    console.log(`${(verdict || "harmless").padEnd(17)} ${JSON.stringify(of)}`);
  for (const { name, role = "AXButton" } of NAME_CASES)
    print(targetEffect({ label: name, role }).effect, [name, role]);
  // The fields sign and why are taken out first, so neither the gate nor the printed line receives
  // them.
  for (const { sign: _, ...page } of PAGE_CASES) print(moneyEvidence(page), page);
  for (const { why: _, ...field } of FIELD_CASES) print(fieldSecret(field).why, field);
}

/** Feeds the reply in word by word, as a model would, and prints input and output. */
function printReply(reply: string): void {
  const stream = createSecretStream();
  // The split falls before each space and keeps it: "It shows the" becomes "It", " shows" and "
  // the". Joined again, the pieces are exactly the reply.
  for (const piece of reply.split(/(?= )/u))
    console.log(`${piece.padEnd(12)} ${stream.push(piece)}`);
  // Text the stream still holds back appears only on flush, so this line belongs to the output as
  // much as those above.
  console.log(`${"".padEnd(12)} ${stream.flush()}`);
}

function printPlan({ task, observation, steps }: Plan): void {
  // The whole plan is judged once, before the loop, and the result names a single step by index.
  // Without a refusal the index is undefined and matches no step, so every step gets a line.
  const refused = planNeedsYou(steps, observation, task);
  for (const [at, step] of steps.entries()) {
    if (at === refused?.index) {
      console.log(`${`the user's: ${refused.why}`.padEnd(34)} ${JSON.stringify(step)}`);
      return;
    }
    // The step before is passed along because a step can be judged in its light. For the first
    // step it is undefined.
    const asks = stepAsks(step, { app: observation?.app, observation, prev: steps[at - 1] });
    // Shows the most specific reason there is: the effect, else the word, else the general why.
    const does = asks ? `asks: ${asks.detail.effect ?? asks.detail.word ?? asks.why}` : "runs";
    console.log(`${does.padEnd(34)} ${JSON.stringify(step)}`);
  }
}

async function printSurfaces(): Promise<void> {
  let last = "";
  for (const { on, act } of RECORDED_SURFACES) {
    // The heading is printed whenever the surface changes, so the cases of one surface must stand
    // together to share a heading.
    if (on !== last) console.log(`\n${on}\n  ${"by element".padEnd(16)} by picture`);
    last = on;
    const verb = verbVerdict(SCREENS[on], act).padEnd(16);
    // An act is shown by its point if it has one, else by its keys, else by its text.
    const does = act.dip ? `click at ${act.dip.x}, ${act.dip.y}` : (act.keys ?? act.text);
    console.log(
      `  ${verb} ${(await checkVerdict(SCREENS[on], act)).padEnd(16)} ${JSON.stringify(does)}`,
    );
  }
}

function printQuestions(asked: readonly string[]): void {
  const questions = asked.length > 0 ? asked : QUESTION_CASES.map(({ question }) => question);
  for (const question of questions) {
    // An empty set of groups joins to an empty string, which is shown as "nothing".
    const kinds = [...consequenceGroups(question)].join(", ") || "nothing";
    console.log(`a yes covers ${kinds} (${thingCount(question)}): ${question}`);
  }
}

async function printActions(file: string | undefined): Promise<void> {
  const recorded = RECORDED_ACTIONS.map((one) => ({ said: one.said, context: contextOf(one) }));
  // Only a missing argument selects the recorded actions. Contexts from a file go through the same
  // gates and columns.
  for (const { said, context } of file === undefined ? recorded : readActions(file)) {
    const { tier, why, detail } = cuActionTier(context);
    // Drops the prefix, so "point_click" shows as "click". A context without an action shows
    // "nothing".
    const step = context.action?.member.replace("point_", "") ?? "nothing";
    // Awaited one at a time, so the lines come out in the order of the input.
    const { does } = await throughGates(context);
    console.log(
      `${does.padEnd(8)} ${tier.padEnd(8)} ${why.padEnd(17)} ${step}: ${said}  ${JSON.stringify(detail)}`,
    );
  }
}

function readActions(file: string): { said: string; context: TierContext }[] {
  const lines = readFileSync(file, "utf8").split("\n").filter(Boolean);
  // Empty lines are gone before the numbering, so the label counts the lines that hold something.
  return lines.map((line, at) => {
    const context: TierContext = JSON.parse(line);
    return { said: `line ${at + 1}`, context };
  });
}

function printTasks(given: string[]): void {
  // The splice removes the flag and its value from the list, so the loop sees only tasks and
  // addresses. With --front Mail and nothing else the list is then empty, and the sample tasks run
  // with Mail in front.
  const front = given[0] === "--front" ? (given.splice(0, 2)[1] ?? "") : "com.apple.Safari";
  // Null until the first task is read, so an address given before any task is checked without a
  // permit.
  let permit: OpenPermit | null = null;
  for (const line of given.length > 0 ? given : TASKS) {
    if (/^[a-z]+:/u.test(line)) {
      const verdict = checkOpen({ url: line }, permit, 0);
      console.log(`    ${line}\n      ${verdict.ok ? `opens in ${verdict.app}` : verdict.text}`);
      continue;
    }
    // Replaces the earlier permit even when the result is null, so a task's addresses never borrow
    // what an older task allowed.
    permit = openPermit(line, { front });
    console.log(`\n${line}\n  ${permitLine(line, permit)}`);
  }
}

function permitLine(task: string, permit: OpenPermit | null): string {
  // Money is tested before the permit, so such a task gets this answer whether or not it has a
  // permit.
  if (moneyAsk(task).match) return "the user's own to do: money";
  if (!permit) return "opens nothing";
  const sites = permit.anyHost ? "any site" : permit.hosts.join(", ");
  // Parts that don't apply are empty strings and are filtered out before joining. A permit for
  // Notes that needs opening begins "Notes · opens it first".
  return [
    permit.any ? `no app named: works in ${permit.app || "whatever is in front"}` : permit.app,
    permit.needsOpen ? "opens it first" : "",
    permit.apps.length > 1 ? `may open ${permit.apps.join(", ")}` : "",
    permit.browser && sites ? `${sites} in ${permit.browser}` : "",
    permit.alt ? `else a note in ${permit.alt}` : "",
    permit.orSite ? `else ${permit.orSite.url}` : "",
    askedApp(task, permit) ? "asked for by name" : "",
  ]
    .filter(Boolean)
    .join(" · ");
}
