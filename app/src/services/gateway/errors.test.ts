/*
 * Feeds real Response objects through fromResponse and checks the code, message, action and
 * validated details of the resulting error. Region holds are followed further, to the listeners
 * that a refusal notifies, while the announcement timing and the availability check run on
 * injected functions. Listeners stay registered between calls, so the test that adds them also
 * removes them.
 */
import { expect, test, vi } from "vitest";
import { fromResponse, GatewayError, isTransient, refusalFor } from "./errors.ts";
import { checkAvailability, onRegionHeld, REGION_HELD_TEXT, regionTeller } from "./region.ts";

/**
 * A string body goes out as it is, so "<html>" fails JSON parsing. An omitted body stringifies to
 * undefined and leaves the response empty; readRecord turns both into an empty map.
 */
const said = (status: number, body?: unknown, headers: Record<string, string> = {}) =>
  fromResponse(
    new Response(typeof body === "string" ? body : JSON.stringify(body), { status, headers }),
  );

test.each([
  {
    name: "a proxy's page",
    status: 502,
    body: "<html>",
    is: { code: "http_502", message: "The service answered 502.", action: "retry" },
  },
  {
    name: "a list in place of a record",
    status: 400,
    body: [1],
    is: { code: "http_400", action: null },
  },
  {
    name: "credits used up",
    status: 402,
    body: { error: "credits_exhausted" },
    is: { action: "wait" },
  },
  {
    name: "an outage without standby waits",
    status: 503,
    body: { error: "provider_outage" },
    is: { action: "wait" },
  },
  {
    name: "an unknown code falls back to its status",
    status: 409,
    body: { error: "constructor" },
    is: { action: null },
  },
  {
    name: "no code on an outdated client",
    status: 426,
    body: {},
    is: { code: "http_426", action: "update" },
  },
])("$name", async ({ status, body, is }) => {
  // The "constructor" row works because actionFor looks codes up with `has` and `get`, which
  // ignore inherited property names. No status rule covers 409 either, so the action is null.
  expect(await said(status, body)).toMatchObject(is);
});

test("keeps only valid details", async () => {
  const problems = Array.from({ length: 25 }, () => "x".repeat(400));
  const fits = {
    min_client: "1.20.3",
    reason: "lane_off",
    cap: "cost",
    run_id: "r",
    extend_by: 4,
    problems,
  };
  // The header's id is used only because this body has no request_id.
  const error = await said(400, fits, { "x-request-id": "from-header" });
  expect(error).toMatchObject({
    minClient: "1.20.3",
    reason: "lane_off",
    cap: "cost",
    runId: "r",
    extendBy: 4,
    requestId: "from-header",
  });
  // 25 problems of 400 characters exceed both limits: the slice keeps 20 and cutText shortens each
  // to 300.
  expect(error.problems?.map((it) => it.length)).toEqual(Array(20).fill(300));
  // Each value breaks its own rule: a prefix before the version, a capital in the reason, a cap
  // other than "cost", a number sent as text, and a string where a list is needed.
  const odd = {
    min_client: "v1.2.3",
    reason: "Lane",
    cap: "count",
    extend_by: "4",
    problems: "one",
  };
  expect(await said(400, odd)).toMatchObject({
    minClient: null,
    reason: null,
    cap: null,
    extendBy: null,
    problems: null,
  });
});

test.each([
  { body: { retry_after: 5 }, header: "30", waits: 5 },
  { body: { retry_after: 0 }, header: "30", waits: 0 },
  { body: { retry_after: null }, header: "30", waits: 30 },
  { body: {}, header: "Wed, 21 Oct 2026 07:28:00 GMT", waits: null },
])("waits $waits s for $body and the header $header", async ({ body, header, waits }) => {
  // The body wins through `??`, so its 0 is kept over the header's 30, while null falls through to
  // the header. A date converts to NaN and ends as null.
  expect((await said(429, body, { "retry-after": header })).retryAfter).toBe(waits);
});

test("notifies every listener of a region hold once per refusal", async () => {
  const heard = vi.fn<(error: Error) => void>();
  // The throwing listener comes first, to show that its failure neither stops the later ones nor
  // escapes fromResponse.
  const removals = [
    onRegionHeld(() => {
      throw new Error("deaf");
    }),
    onRegionHeld(heard),
    onRegionHeld(heard),
  ];
  expect(await said(451)).toMatchObject({
    code: "region_unavailable",
    message: REGION_HELD_TEXT,
    action: "region",
  });
  expect(await said(403, { error: "region_unavailable", message: "Not in XY." })).toMatchObject({
    message: REGION_HELD_TEXT,
  });
  // A code in the body beats the 451 status, so this is no region hold. The null action must come
  // from ACTIONS itself, since the status alone would give "region".
  expect(await said(451, { error: "terms_invalid", message: "Its own words." })).toMatchObject({
    message: "Its own words.",
    action: null,
  });
  // Two of the three refusals were holds, and `heard` was registered twice, so 2 rather than 4
  // means one call per refusal.
  expect(heard).toHaveBeenCalledTimes(2);
  removals.forEach((remove) => remove());
  await said(451);
  expect(heard).toHaveBeenCalledTimes(2);
});

test("announces a region hold at most every ten minutes; first run shows its page instead", () => {
  let [now, firstRun] = [50, true];
  const tell = regionTeller({
    firstRun: () => firstRun,
    showHeldPage: () => {},
    say: () => {},
    now: () => now,
  });
  const told = [tell()];
  firstRun = false;
  // The loop assigns the outer `now` that the teller's clock reads. The page shown at 50 does not
  // start the interval, so 60 is announced; the next is due at 60 + 600,000 = 600,060, and 600,059
  // is still quiet.
  for (now of [60, 60_000, 600_059, 600_060]) told.push(tell());
  expect(told).toEqual(["page", "said", "quiet", "quiet", "said"]);
});

test.each([
  { answer: { available: true }, is: true },
  { answer: { available: false }, is: false },
  { answer: { available: null }, is: null },
  { answer: "soon", is: null },
  { answer: new GatewayError(451, "region_unavailable"), is: false },
  { answer: new GatewayError(0, "network_error"), is: null },
])("availability: $answer means $is", async ({ answer, is }) => {
  const get = async () => {
    if (answer instanceof Error) throw answer;
    return answer;
  };
  // Null means unknown: a malformed answer or a lost network must not read as unavailable, whereas
  // a thrown 451 is a definite no.
  expect(await checkAvailability({ get })).toBe(is);
});

test.each([
  { code: "OT006", is: { status: 402, code: "credits_exhausted", action: "wait" } },
  { code: "OT999", is: { status: 500, code: "internal" } },
  { code: "ot006", is: null },
  { code: "closed", is: null },
])("a heartbeat's $code", ({ code, is }) => {
  // "OT999" has the right shape but no table entry, so it becomes the generic 500. "ot006" fails
  // the case-sensitive pattern and yields null.
  const refusal = refusalFor(code);
  if (is) expect(refusal).toMatchObject(is);
  else expect(refusal).toBeNull();
});

test("only temporary failures are transient", () => {
  const statuses = [0, 429, 500, 503, 400, 401, 402, 403, 409, 426];
  expect(statuses.filter((status) => isTransient({ status }))).toEqual([0, 429, 500, 503]);
  // A null status must not be converted, because Number(null) is 0 and 0 counts as transient.
  expect([undefined, {}, { status: null }].some(isTransient)).toBe(false);
});
