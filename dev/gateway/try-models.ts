/**
 * NAME     try-models: makes model calls as the app does and prints the results
 * PURPOSE  Shows a streaming answer, the message for each kind of refusal, and the time that a decision adds to
 *          a turn.
 * SCOPE    `node dist/dev/gateway/try-models.js ["a question"]`, after a build. Needs no account and no
 *          network.
 */
import { createProviders, type ModelAccount } from "#main/providers/index.ts";
import { choice, createRouterModel, pick, settleWithin } from "#main/providers/ixo/index.ts";
import { CHAT_ROUTE, DECISION_ROUTE } from "#main/services/gateway/wire.ts";
import { DEFAULTS } from "#main/services/settings/defaults.ts";
import { systemClock } from "#main/shared/clock.ts";
import type { Fault } from "./faults.ts";
import { startGateway } from "./server.ts";
import { signedIn } from "./signed-in.ts";

const question = process.argv[2] ?? "Why is the sky blue?";
const BUDGET_MS = 350;

const gateway = await startGateway({ paceMs: 40 });
const { client } = await signedIn(gateway);
const account: ModelAccount = {
  status: () => ({ signedIn: true }),
  gateway: () => client,
};
const provider = createProviders({ account, fetch, env: {} })({ ...DEFAULTS, apiKeys: {} });

const ask = (onToken: (text: string) => void): Promise<string> =>
  provider.stream({
    feature: "ask",
    prompt: { id: "answer.ask", input: { request: question } },
    onToken,
  });

console.log(`> ${question}`);
await ask((piece) => process.stdout.write(piece));

console.log("\n\nRefused or broken off:");
const faults: (Omit<Fault, "route"> & { name: string })[] = [
  { name: "signed out", refuse: "auth_required" },
  { name: "busy", refuse: "upstream_busy" },
  { name: "too old", refuse: "client_update_required" },
  { name: "not offered here", refuse: "region_unavailable" },
  { name: "down", refuse: "upstream_unavailable", times: 2 },
  { name: "connection cut", after: 3, how: "cut" },
  { name: "half a line", after: 3, how: "half-line" },
  { name: "no end", after: 3, how: "no-end" },
  { name: "failed midway", after: 3, how: "error-frame" },
];
for (const { name, ...fault } of faults) {
  gateway.faults.arrange({ route: CHAT_ROUTE, ...fault });
  const sentence = await ask(() => {}).catch((error: Error) => error.message);
  gateway.faults.clear();
  console.log(`  ${name.padEnd(18)}${sentence}`);
}

console.log(`\nA decision within ${BUDGET_MS} ms:`);
const router = createRouterModel({ account, clock: systemClock });
for (const delayMs of [0, 1_000]) {
  gateway.faults.arrange({ route: DECISION_ROUTE, delayMs });
  const started = performance.now();
  const decision = await settleWithin(
    router.decideSafe({
      state: { words: "circle the send button" },
      questions: {
        lane: choice("Which lane?", { point: "circle or mark a button", chat: "small talk" }),
      },
      timeoutMs: BUDGET_MS,
    }),
    BUDGET_MS,
  );
  const took = Math.round(performance.now() - started);
  console.log(`  gateway takes ${delayMs} ms: ${pick(decision?.answers, "lane")} after ${took} ms`);
}
await gateway.close();
