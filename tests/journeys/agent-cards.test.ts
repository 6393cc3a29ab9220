import { beforeAll, expect, test } from "vitest";
import { planKey } from "#main/agents/cua/plan-approval/index.ts";
import { SPOKEN_YES_MS } from "#main/agents/cua/consent/spoken-consent.ts";
import { startHere } from "./app-here.ts";
import { cardSeen, pressAsMeant } from "./at-card.ts";
import { hear } from "./hear.ts";
import { picture } from "./journey.ts";

// The main window asks for an approval, and the user gives it beside Moxel.
const PATIENT = { timeout: 60_000 };
const TASK = "put my name on the card form";
const STEPS = [
  { verb: "click", target: "Name" },
  { verb: "type", text: "Ada Lovelace", target: "Name" },
  { verb: "press", keys: "cmd+s" },
  { verb: "click", target: "Send" },
];
const app = startHere("mac", undefined, "evening");

beforeAll(async () => {
  const { core, person } = app();
  core.overlays.fleet.startResident();
  await person.waitFor("overlay.html", "document.querySelector('.moxel-resident') !== null");
  await person.evaluate(
    "index.html",
    "window.told = []; void ov.on('agent:card-action', ({ id }) => told.push(id))",
  );
});

const told = () => app().person.evaluate("index.html", "told.splice(0)");
const ask = (kind: string) =>
  app().person.evaluate(
    "index.html",
    `ov.agentNotchCard(${JSON.stringify({
      plan: { kind, task: TASK, steps: STEPS },
      actions: [
        { id: "agent-approve", label: "Approve & run" },
        { id: "agent-cancel", label: "Cancel" },
      ],
    })})`,
  );

test("a plan is approved by a press, and for one run", async () => {
  const { features, person } = app();
  const { approvals } = features.agent.cards;
  expect(await ask("review")).toEqual({ ok: true, countdown: false });
  await cardSeen(app());
  await person.look(picture("agent-plan"));
  expect(approvals.consume(planKey(TASK, STEPS))).toBe(false);
  await pressAsMeant(app(), '[data-action="agent-approve"]');
  await expect.poll(told, PATIENT).toEqual(["agent-approve"]);
  expect([1, 2].map(() => approvals.consume(planKey(TASK, STEPS)))).toEqual([true, false]);
});

test("a plan is approved by a spoken yes, once the user could read it", async () => {
  const { core, features, skipTime } = app();
  const { cards } = features.agent;
  await ask("restaged");
  await expect.poll(() => cards.pending()?.kind, PATIENT).toBe("agent-card");
  await skipTime(SPOKEN_YES_MS);
  await hear(app(), "Yes, go ahead.");
  expect(await told()).toEqual(["agent-approve"]);
  expect(core.cards.state().card).toBeNull();
  expect(cards.approvals.consume(planKey(TASK, STEPS))).toBe(true);
});

test("a run shows its steps, and its Stop also withdraws its question", async () => {
  const { features, person } = app();
  const { sessions, tape, cards } = features.agent;
  const labels = ["Click Name", "Type “Ada Lovelace” in Name", "Press ⌘S", "Click Send"];
  const answers: boolean[] = [];
  const session = sessions.startSession(
    [],
    labels.map((label) => ({ label })),
    async (_plan, { onStep, signal }) => {
      for (const at of [0, 1, 2]) onStep(at, "done");
      onStep(3, "running");
      const question = "Want me to send it?\nIn Accounts";
      answers.push(await cards.askAgentCard(question, 60_000, { approve: "Yes" }));
      return { ok: !signal.aborted };
    },
    {},
  );
  if (!session) expect.fail("The input is busy.");
  tape.followSession(session, () => ({ title: TASK }));
  await cardSeen(app());
  await person.waitFor("overlay.html", "document.querySelector('.moxel-tape-stop') !== null");
  await person.look(picture("agent-tape"));
  await person.evaluate("overlay.html", "document.querySelector('.moxel-tape-stop').click()");
  await expect.poll(() => session.status, PATIENT).toBe("vetoed");
  await session.done();
  expect(answers).toEqual([false]);
  await person.waitFor("overlay.html", "!document.querySelector('.moxel-tape, .say-card')");
  expect(tape.isUp()).toBe(false);
});
