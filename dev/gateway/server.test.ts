import { createHash, randomUUID } from "node:crypto";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createTestClock, type TestClock } from "#dev/test-kit/clock.ts";
import { createGatewayClient } from "#main/services/gateway/client.ts";
import { actionFor, GatewayError } from "#main/services/gateway/errors.ts";
import { checkAvailability } from "#main/services/gateway/region.ts";
import { signedInEnv } from "./app-env.ts";
import { arrangeGateway } from "./arrange.ts";
import { Fields } from "./exchange.ts";
import type { Fault } from "./faults.ts";
import { REFUSAL_CODES } from "./refusals.ts";
import { startGateway, type Gateway } from "./server.ts";
import { signedIn } from "./signed-in.ts";

const MINUTE = 60_000;

let clock: TestClock;
let gateway: Gateway;
beforeEach(async () => {
  clock = createTestClock();
  gateway = await startGateway({ clock, paceMs: 0 });
});
afterEach(() => gateway.close());

const chat = (more: object = {}) => ({
  request_id: randomUUID(),
  feature: "ask",
  max_tokens: 400,
  turn_id: randomUUID(),
  messages: [{ role: "user", content: "Who are you?" }],
  ...more,
});

test("ten calls with an expired token renew it once, and all are answered", async () => {
  const { client, renewals } = await signedIn(gateway);
  await clock.advance(16 * MINUTE);
  const answers = await Promise.all(Array.from({ length: 10 }, () => client.get("/v1/usage")));
  expect(answers).toHaveLength(10);
  expect(renewals()).toBe(1);
});

test("every refusal can be triggered, with its own message and action", async () => {
  const { client } = await signedIn(gateway);
  for (const code of REFUSAL_CODES) {
    // A refused token is renewed first, so those two must be refused twice.
    gateway.faults.arrange({ route: "/v1/sessions", refuse: code, times: 2 });
    const failure = await client.post("/v1/sessions", {}).catch((error: unknown) => error);
    gateway.faults.clear();
    if (!(failure instanceof GatewayError)) throw new Error(`${code} was not refused`);
    expect(failure.code).toBe(code);
    expect(failure.action).toBe(actionFor({ status: 0, code }));
    expect(failure.message).toMatch(/^[A-Z].+[.!]$/);
  }
});

test("a one-time code works once, for its own verifier and port, for two minutes", async () => {
  const { accounts } = gateway;
  const account = accounts.accountOf("ada@ottervale.example");
  const challenge = createHash("sha256").update("verifier").digest("base64url");
  const grant = () => accounts.grantCode(account, challenge, 4000);
  expect(() => accounts.exchange(grant(), "another", 4000)).toThrow("Sign in again");
  expect(() => accounts.exchange(grant(), "verifier", 4001)).toThrow("Sign in again");
  const late = grant();
  await clock.advance(2 * MINUTE + 1);
  expect(() => accounts.exchange(late, "verifier", 4000)).toThrow("Sign in again");
  const code = grant();
  expect(accounts.exchange(code, "verifier", 4000).email).toBe("ada@ottervale.example");
  expect(() => accounts.exchange(code, "verifier", 4000)).toThrow("Sign in again");
});

test("a lost refresh can be retried; a stolen token ends the sign-in for both holders", async () => {
  const { accounts } = gateway;
  const challenge = createHash("sha256").update("v").digest("base64url");
  const code = accounts.grantCode(accounts.accountOf("ada@ottervale.example"), challenge, 4000);
  const first = accounts.exchange(code, "v", 4000).refresh_token;
  const second = accounts.refresh(first).refresh_token;
  expect(accounts.refresh(first).refresh_token).toBe(second);
  await clock.advance(MINUTE);
  expect(() => accounts.refresh(first)).toThrow("Your session has ended");
  expect(() => accounts.refresh(second)).toThrow("Sign in again");
});

test("a turn is charged as one message, however many calls it makes", async () => {
  const { client, accountId } = await signedIn(gateway);
  const body = chat();
  for (const request_id of [randomUUID(), randomUUID()]) {
    await (await client.stream("/v1/chat", { ...body, request_id })).text();
  }
  expect(gateway.ledger.charged(accountId)).toEqual({ [`turn:${body.turn_id}`]: 10_000 });
  gateway.faults.arrange({ route: "/v1/chat", refuse: "upstream_unavailable" });
  await expect(client.stream("/v1/chat", chat())).rejects.toThrow("busy");
  expect(await client.get("/v1/usage")).toMatchObject({
    credits: { used: 1, held: 0, left: 1999 },
  });
});

test("an idle session is settled once, up to its last activity", async () => {
  const { client, accountId } = await signedIn(gateway);
  const session_id = randomUUID();
  const ask = (op: string) => client.post("/v1/sessions", { op, session_id, kind: "meeting" });
  await ask("open");
  await clock.advance(MINUTE);
  expect(await ask("beat")).toEqual({ continue: true });
  await clock.advance(3 * MINUTE);
  expect(await ask("beat")).toEqual({ continue: false, code: "expired" });
  await ask("close");
  expect(gateway.ledger.charged(accountId)).toEqual({ [`session:${session_id}`]: 60 * 28 });
});

test("a recording stops when the monthly limit is reached", async () => {
  const { client, accountId } = await signedIn(gateway);
  gateway.ledger.setLimit(accountId, 1);
  const session_id = randomUUID();
  const ask = (op: string) => client.post("/v1/sessions", { op, session_id, kind: "meeting" });
  await ask("open");
  const answers: unknown[] = [];
  for (let beat = 0; beat < 7; beat += 1) {
    await clock.advance(MINUTE);
    answers.push(await ask("beat"));
  }
  expect(answers.indexOf(answers.find((it) => JSON.stringify(it).includes("OT005")))).toBe(5);
  expect(answers.at(-1)).toEqual({ continue: false, code: "OT005" });
});

test("a run is charged by its steps, once, also when its settle never came", async () => {
  const { client, accountId } = await signedIn(gateway);
  const run = (body: object) => client.post("/v1/agent/runs", body);
  const settled = randomUUID();
  await run({ op: "open", run_id: settled, kind: "run", onboarding: false });
  await run({ op: "start", run_id: settled });
  expect(await client.get("/v1/usage")).toMatchObject({ credits: { held: 15, used: 0 } });
  const settle = { op: "settle", run_id: settled, outcome: "succeeded", steps: 13 };
  await run(settle);
  await run(settle);
  await expect(run({ ...settle, outcome: "failed" })).rejects.toMatchObject({
    code: "request_conflict",
  });

  const left = randomUUID();
  await run({ op: "open", run_id: left, kind: "run", onboarding: false });
  await run({ op: "start", run_id: left });
  await clock.advance(16 * MINUTE);
  await run({ op: "settle", run_id: left, outcome: "succeeded", steps: 40 });
  expect(gateway.ledger.charged(accountId)).toEqual({
    [`run:${settled}`]: 60_000,
    [`run:${left}`]: 30_000,
  });
  const other = await signedIn(gateway, "tom@ottervale.example");
  await expect(other.client.post("/v1/agent/runs", settle)).rejects.toMatchObject({
    code: "request_conflict",
  });
});

test("an unused voice token is refunded; an abandoned one is charged", async ({ skip }) => {
  skip(!gateway.speech.canHear, "pocketsphinx is not installed");
  const { client, accountId } = await signedIn(gateway);
  const voice = async (body: object) => new Fields(await client.post("/v1/voice-token", body));
  const mint = async (turn_id: string) =>
    (await voice({ op: "mint", purpose: "talk", turn_id, session_id: null })).text("token_id");
  const token_id = await mint(randomUUID());
  expect(await client.get("/v1/usage")).toMatchObject({ credits: { held: 1 } });
  expect((await voice({ op: "abort", token_id })).get("aborted")).toBe(true);
  expect(await client.get("/v1/usage")).toMatchObject({ credits: { held: 0, used: 0 } });

  const forgotten = randomUUID();
  const late = await mint(forgotten);
  await clock.advance(2 * MINUTE);
  const beat = { op: "heartbeat", token_id: late, turn_id: forgotten, stt_seconds: 4 };
  expect((await voice(beat)).get("code")).toBe("closed");
  expect(gateway.ledger.charged(accountId)).toEqual({ [`turn:${forgotten}`]: 10_000 });
});

test.each<{ how: Fault["how"]; ends: RegExp }>([
  { how: "cut", ends: /broken/ },
  { how: "half-line", ends: /"type":"token","te.*broken/s },
  { how: "no-end", ends: /"text":" Moxel."}\n\n$/ },
  { how: "error-frame", ends: /"type":"error","status":503,"error":"upstream_unavailable".*\n\n$/ },
])("an answer breaks after two pieces: $how", async ({ how = "cut", ends }) => {
  const { client } = await signedIn(gateway);
  gateway.faults.arrange({ route: "/v1/chat", after: 2, how });
  const body = chat({ messages: [{ role: "user", content: "Who are you?" }] });
  const answer = await client.stream("/v1/chat", body);
  const decoder = new TextDecoder();
  let received = "";
  try {
    for await (const chunk of answer.body ?? [])
      received += decoder.decode(chunk, { stream: true });
  } catch {
    received += "broken";
  }
  expect(received.match(/"type":"token","text"/g)).toHaveLength(2);
  expect(received).toMatch(ends);
});

test.each([
  { said: "no turn", body: { turn_id: undefined }, code: "turn_required" },
  { said: "a run's lane without its run", body: { feature: "agent-plan" }, code: "run_required" },
  {
    said: "a session's lane without its session",
    body: { feature: "cue" },
    code: "session_required",
  },
  {
    said: "an older prompt contract",
    body: { prompt: "talk.turn", input: {}, contract: 2 },
    code: "prompt_contract_required",
  },
  {
    said: "an unknown prompt",
    body: { prompt: "constructor", input: {}, contract: 3 },
    code: "prompt_unknown",
  },
  {
    said: "a picture that is none",
    body: { image: "data:image/bmp;base64,AAAA" },
    code: "invalid_image",
  },
])("chat refuses $said before it answers", async ({ body, code }) => {
  const { client } = await signedIn(gateway);
  await expect(client.stream("/v1/chat", chat(body))).rejects.toMatchObject({ code });
});

test("preferences merge by field, and one broken character refuses the upload", async () => {
  const { client } = await signedIn(gateway);
  const patch = (preferences: object) =>
    client.send("/v1/me/preferences", { method: "PATCH", json: () => ({ preferences }) });
  await patch({ account: { firstName: "Ada", role: "gardener" }, vocabulary: ["Moxel"] });
  await patch({ account: { role: "editor" }, vocabulary: [] });
  await expect(patch({ userName: "\ud83d" })).rejects.toMatchObject({ code: "invalid_request" });
  expect(await client.get("/v1/me/preferences")).toEqual({
    preferences: { account: { firstName: "Ada", role: "editor" }, vocabulary: [] },
  });
});

test("a deleted account is closed at once, and its address can sign up again", async () => {
  const { client, accountId } = await signedIn(gateway);
  expect(await client.post("/v1/me/delete", {})).toEqual({ requested: true });
  await expect(client.get("/v1/usage")).rejects.toMatchObject({ code: "account_closed" });
  expect(gateway.accounts.accountOf("ada@ottervale.example").id).not.toBe(accountId);
});

test("in an unavailable region, the gateway says so and refuses sign-in", async () => {
  const { client } = await signedIn(gateway);
  expect(await checkAvailability(client)).toBe(true);
  gateway.setOffered(false);
  expect(await checkAvailability(client)).toBe(false);
  const start = client.post("/v1/auth/email/start", { email: "a@b.example" }, { auth: false });
  await expect(start).rejects.toMatchObject({ status: 451, action: "region" });
});

test("an e-mailed code signs in without a browser, but not after five wrong tries", async () => {
  const stranger = createGatewayClient({
    config: { apiOrigin: gateway.origin, stagingGate: null, clientVersion: "1", platform: null },
    getAccessToken: async () => null,
    fetch,
  });
  const ask = (path: string, body: object) => stranger.post(path, body, { auth: false });
  const email = "Tom@Ottervale.example ";
  const verify = (otp: string | undefined) =>
    ask("/v1/auth/email/verify", { email, otp, challenge: "c", port: 5000, terms_version: "1" });
  expect(await ask("/v1/auth/email/start", { email })).toBeNull();
  await expect(ask("/v1/auth/email/start", { email })).rejects.toMatchObject({ retryAfter: 20 });
  const mail = gateway.accounts.mails.at(-1);
  const wrong = mail?.code === "000000" ? "000001" : "000000";
  await expect(verify(wrong)).rejects.toMatchObject({ code: "invalid_code" });
  expect(await verify(mail?.code)).toEqual({ code: expect.stringMatching(/^[\w-]{43}$/) });
  await clock.advance(MINUTE);
  await ask("/v1/auth/email/start", { email });
  for (let tries = 0; tries < 5; tries += 1) await verify(wrong).catch(() => {});
  await expect(verify(gateway.accounts.mails.at(-1)?.code)).rejects.toMatchObject({
    code: "too_many_attempts",
  });
});

test("a code that a launch takes along neither waits for the last e-mail nor delays the next", () => {
  const { accounts } = gateway;
  const email = "ada@ottervale.example";
  // An app that is still signed in leaves its code unused.
  for (let launches = 0; launches < 2; launches += 1) signedInEnv(gateway, email);
  accounts.mailCode(email);
  const [, code = ""] = signedInEnv(gateway, email)["OTTERVALE_SIGN_IN"]?.split(" ") ?? [];
  expect(accounts.checkMailedCode(email, code)).toBe(accounts.accountOf(email));
});

test("a recording says what the gateway was told last, not what it was told to forget", async () => {
  for (const told of [{ text: "Where is it?" }, { forget: true }, { text: "What is it?" }])
    await arrangeGateway(gateway.origin, "heard", told);
  const { signal } = new AbortController();
  expect(await gateway.speech.hear(Buffer.alloc(0), signal)).toBe("What is it?");
});

test("concurrent speech requests all arrive complete", async ({ skip }) => {
  skip(!gateway.speech.canSpeak, "espeak-ng is not installed");
  const { client } = await signedIn(gateway);
  const speak = async () => {
    const body = { request_id: randomUUID(), turn_id: randomUUID(), feature: "talk-tts" };
    const line = await client.stream("/v1/tts", { ...body, text: "Press Share to send this." });
    return (await line.arrayBuffer()).byteLength;
  };
  const lengths = new Set(await Promise.all(Array.from({ length: 12 }, speak)));
  expect([...lengths]).toEqual([expect.any(Number)]);
});
