/**
 * NAME     agent-gates: what the agent's gates say of tasks, addresses and recorded actions, on the standard output
 * PURPOSE  a run is judged by reading what it would open and do, before it ever does
 * SCOPE    node dist/dev/sheets/agent-gates.js [--front APP] "a task" https://an.address/for/it "another task" …
 *          node dist/dev/sheets/agent-gates.js --actions [FILE]
 * NOTES    FILE holds one action's context as JSON on each line; without one, the recorded actions are read
 */
import { readFileSync } from "node:fs";
import { moneyAsk } from "#main/agents/gates/consequential-label/index.ts";
import { cuActionTier } from "#main/agents/gates/cu-action-tier/index.ts";
import type { TierContext } from "#main/agents/gates/cu-action-tier/index.ts";
import { askedApp, checkOpen, openPermit } from "#main/agents/gates/open-target/index.ts";
import type { OpenPermit } from "#main/agents/gates/open-target/index.ts";
import { contextOf, RECORDED_ACTIONS } from "./recorded-actions.ts";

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

const words = process.argv.slice(2);
if (words[0] === "--actions") printActions(words[1]);
else printTasks(words);

function printActions(file: string | undefined): void {
  const recorded = RECORDED_ACTIONS.map((one) => ({ said: one.said, context: contextOf(one) }));
  for (const { said, context } of file === undefined ? recorded : readActions(file)) {
    const { tier, why, detail } = cuActionTier(context);
    const step = context.action?.member.replace("point_", "") ?? "nothing";
    console.log(`${tier.padEnd(8)} ${why.padEnd(17)} ${step}: ${said}  ${JSON.stringify(detail)}`);
  }
}

function readActions(file: string): { said: string; context: TierContext }[] {
  const lines = readFileSync(file, "utf8").split("\n").filter(Boolean);
  return lines.map((line, at) => {
    const context: TierContext = JSON.parse(line);
    return { said: `line ${at + 1}`, context };
  });
}

function printTasks(given: string[]): void {
  const front = given[0] === "--front" ? (given.splice(0, 2)[1] ?? "") : "com.apple.Safari";
  let permit: OpenPermit | null = null;
  for (const line of given.length > 0 ? given : TASKS) {
    if (/^[a-z]+:/u.test(line)) {
      const verdict = checkOpen({ url: line }, permit, 0);
      console.log(`    ${line}\n      ${verdict.ok ? `opens in ${verdict.app}` : verdict.text}`);
      continue;
    }
    permit = openPermit(line, { front });
    console.log(`\n${line}\n  ${permitLine(line, permit)}`);
  }
}

function permitLine(task: string, permit: OpenPermit | null): string {
  if (moneyAsk(task).match) return "the user's own to do: money";
  if (!permit) return "opens nothing";
  const sites = permit.anyHost ? "any site" : permit.hosts.join(", ");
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
