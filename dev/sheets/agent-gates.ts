/**
 * NAME     agent-gates: what the agent's gates say of tasks and addresses, as lines on the standard output
 * PURPOSE  a task's words are judged by reading what they would open, before a run ever does
 * SCOPE    node dist/dev/sheets/agent-gates.js [--front APP] "a task" https://an.address/for/it "another task" …
 */
import { moneyAsk } from "#main/agents/gates/consequential-label/index.ts";
import { askedApp, checkOpen, openPermit } from "#main/agents/gates/open-target/index.ts";
import type { OpenPermit } from "#main/agents/gates/open-target/index.ts";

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
const front = words[0] === "--front" ? (words.splice(0, 2)[1] ?? "") : "com.apple.Safari";
let permit: OpenPermit | null = null;
for (const line of words.length > 0 ? words : TASKS) {
  if (/^[a-z]+:/u.test(line)) {
    const verdict = checkOpen({ url: line }, permit, 0);
    console.log(`    ${line}\n      ${verdict.ok ? `opens in ${verdict.app}` : verdict.text}`);
    continue;
  }
  permit = openPermit(line, { front });
  console.log(`\n${line}\n  ${permitLine(line, permit)}`);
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
