import { beforeAll, expect, test } from "vitest";
import type { Gateway } from "#dev/gateway/server.ts";
import type * as People from "#dev/driver/person.ts";
import { extractBeats } from "#page/lib/moxel/script/beats/index.ts";
import { bootHere } from "./app-here.ts";
import { signedIn, startGateway } from "./journey.ts";

// The app runs in this process, so that the test can sign somebody in.
let gateway: Gateway;
let person: People.Person;

beforeAll(async () => {
  gateway = await startGateway({ paceMs: 40 });
  const { client } = await signedIn(gateway);
  const booted = await bootHere();
  await booted.home;
  Object.assign(booted.core.models.account, {
    status: () => ({ signedIn: true }),
    gateway: () => client,
  });
  person = booted.person;
  await person.evaluate(
    "index.html",
    `window.heard = [];
    window.stopAtFirstWord = false;
    for (const name of ["start", "token", "done", "error"]) {
      ov.on("answer:" + name, (payload) => {
        heard.push([name, payload]);
        if (name === "token" && stopAtFirstWord) ov.cancel();
      });
    }`,
  );
  return async () => {
    await booted.end();
    await gateway.close();
  };
});

type Heard = [name: string, payload: { text?: string; message?: string; aborted?: boolean }][];

/** Returns every push that the page receives for one answer. */
async function ask(text: string, { stop = false, feature = "ask" } = {}): Promise<Heard> {
  const question = JSON.stringify({ feature, text });
  const code = `heard.length = 0, stopAtFirstWord = ${stop}, ov.answerAsk(${question})`;
  await person.evaluate("index.html", code);
  const ended = "heard.some(([name]) => name === 'done' || name === 'error') && heard";
  return (await person.waitFor("index.html", ended)) as Heard;
}

test.each([
  { provider: "the gateway", env: "", says: "Air scatters blue light far more than red" },
  { provider: "the offline mock", env: "1", says: "This is the offline answer" },
])("a typed question is answered piece by piece by $provider", async ({ env, says }) => {
  process.env["QRX_MOCK_PROVIDER"] = env;
  const heard = await ask("Why is the sky blue?");
  const pieces = heard.flatMap(([name, { text }]) => (name === "token" ? [text] : []));
  const [last, { text: whole }] = heard.at(-1) ?? ["", {}];
  expect(heard[0]).toMatchObject(["start", { userMoxel: "Why is the sky blue?" }]);
  expect(pieces.length).toBeGreaterThan(1);
  expect(last).toBe("done");
  expect(whole).toContain(says);
  expect(whole?.startsWith(pieces.join(""))).toBe(true);
});

test("Stop keeps the partial answer, a refusal is reported, and the next question is answered", async () => {
  process.env["QRX_MOCK_PROVIDER"] = "";
  gateway.faults.arrange({ route: "/v1/chat", after: 8, how: "stall" });
  const stopped = await ask("Why is the sky blue?", { stop: true });
  expect(stopped.at(-1)).toEqual(["done", { text: expect.stringMatching(/^Air/), aborted: true }]);

  gateway.faults.arrange({ route: "/v1/chat", refuse: "upstream_busy" });
  expect(await ask("And at sunset?")).toMatchObject([
    ["start", {}],
    ["error", { message: "The service is busy. Try again in a moment.", action: "retry" }],
  ]);

  expect((await ask("Who are you?")).at(-1)).toMatchObject([
    "done",
    { text: expect.stringContaining("Moxel") },
  ]);
});

test("a question to Moxel is answered with a drawing script", async () => {
  const heard = await ask("Explain Pythagoras", { feature: "moxel" });
  const last = heard.at(-1);
  expect(last).toMatchObject(["done", { text: expect.any(String) }]);
  const { beats, rest } = extractBeats(last?.[1].text);
  expect(beats.map(({ kind }) => kind)).toContain("shape");
  expect(rest).toMatch(/square/i);
});
