/**
 * NAME     texts: prints what a screen-control run says, to the model and to the user, and sends one plan request
 * PURPOSE  For reviewing the wording and the metering without running a task.
 * SCOPE    node dist/dev/previews/agent/texts.js ["a task"], after a build. Needs no account and no network.
 */
import { createPlanAsk } from "#main/agents/cua/plans/plan-ask.ts";
import { createRunMeter } from "#main/agents/cua/run-meter.ts";
import {
  actionButtons,
  actionCardText,
  endSpeech,
  limitSpeech,
  notInstalledSpeech,
  offerCardText,
  pauseCardText,
  type StepAsk,
  unseenSpeech,
} from "#main/agents/cua/screen-control/computer-cards.ts";
import { prompt, specOf, text } from "#main/agents/cua/screen-control/said.ts";
import { createProviders, type ModelAccount } from "#main/providers/index.ts";
import { createAgentRuns } from "#main/services/gateway/agent-runs.ts";
import { DEFAULTS } from "#main/services/settings/defaults.ts";
import { startGateway } from "../../gateway/server.ts";
import { signedIn } from "../../gateway/signed-in.ts";

const task = process.argv[2] ?? "save this note";
const app = "com.apple.Notes";

const title = (words: string): void => console.log(`\n==== ${words}`);
const print = (said: string): void =>
  console.log(`${said}\n     ${JSON.stringify(specOf(said)) ?? "sent as it is"}\n`);

title("the first turn, and each text's spec");
const open = prompt.openBlock({ app: "Notes", needsOpen: true });
const skill = prompt.guideBlock("Notes are listed on the left.\nCommand-N makes a new one.");
const pillPx = { x: 1168, y: 894, w: 320, h: 64 };
for (const said of [
  open,
  skill,
  prompt.firstTurn({ task, app: "Notes", width: 1512, height: 982, pillPx, open, skill }),
  text.done([text.clickedNote("left_click", { role: "AXButton", label: "New Note" })]),
  text.RUN.notInFront,
])
  print(said);

title("the cards");
const send: StepAsk = {
  tier: "confirm",
  why: "effect",
  detail: { app: "com.apple.mail", effect: "out", word: "send", label: "Send" },
  recipients: "Ada",
};
const key: StepAsk = { tier: "confirm", why: "submit-key", detail: { app, keys: "return" } };
for (const card of [actionCardText(send), actionCardText(key)]) {
  if (!card) continue;
  const { approve, deny } = actionButtons(card);
  console.log(`${card.text}\n     [${approve}] [${deny}]\n`);
}
console.log(`${pauseCardText(app)}\n\n${offerCardText({ app })}`);

title("the end");
for (const outcome of ["succeeded", "stopped", "needs-you", "time-limit", "cost-limit", "failed"])
  console.log(endSpeech(outcome, app));
for (const line of [unseenSpeech, notInstalledSpeech, limitSpeech]) console.log(line(app));

title(`one metered plan for "${task}"`);
const gateway = await startGateway({ paceMs: 0 });
const { client, accountId } = await signedIn(gateway);
const account: ModelAccount = { status: () => ({ signedIn: true }), gateway: () => client };
const provider = createProviders({ account, fetch, env: {} })({ ...DEFAULTS, apiKeys: {} });
const meter = createRunMeter(createAgentRuns({ gateway: client }), { kind: "run" });
const runId = await meter.runId();
const plan = createPlanAsk(provider, { feature: "agent-plan", runId });
const targets = ["Save", "Cancel"].map((label, at) => ({
  label,
  bounds: { x: 90 * at, y: 40, w: 80, h: 24 },
}));
console.log(`run ${runId}\n${await plan({ task, observation: { targets } })}`);
console.log(`started: ${await meter.started()}`);
await meter.settle("succeeded", 1);
console.log(`charged: ${JSON.stringify(gateway.ledger.charged(accountId))} micro-dollars`);
await gateway.close();
