import { expect, test, vi } from "vitest";
import { testModelSettings as settings } from "#dev/fixtures/model-settings.ts";
import { createProviders, type ProviderHandle, type StreamParams } from "./index.ts";
import { buildFailoverChain, isRecoverable, withFailover } from "./provider-failover.ts";

type Leg = (params: StreamParams) => Promise<string>;

const template = createProviders({
  account: { status: () => ({ signedIn: true }), gateway: () => null },
  fetch,
  env: {},
})(settings());

function failing(status: number, message = `Failed with ${status}.`): Leg {
  return () => Promise.reject(Object.assign(new Error(message), { status }));
}

const answers: Leg = async ({ onToken }) => {
  onToken?.("Here.");
  return "Here.";
};

test.each<{ said: string; first: Leg; standby: Leg; result: string; asked: boolean }>([
  {
    said: "a standby answers for a provider that is down",
    first: failing(503),
    standby: answers,
    result: "Here.",
    asked: true,
  },
  {
    said: "a rejected key is left for the user to fix",
    first: failing(401),
    standby: answers,
    result: "Failed with 401.",
    asked: false,
  },
  {
    said: "no failover in the middle of an answer",
    first: async ({ onToken }) => {
      onToken?.("He");
      return failing(429)({});
    },
    standby: answers,
    result: "Failed with 429.",
    asked: false,
  },
  {
    said: "when all fail, reports the error of the chosen provider",
    first: failing(503),
    standby: failing(500),
    result: "Failed with 503.",
    asked: true,
  },
])("$said", async ({ first, standby, result, asked }) => {
  const second = vi.fn(standby);
  const handle = withFailover(
    ({ provider }): ProviderHandle => ({
      ...template,
      provider,
      ready: true,
      stream: provider === "anthropic" ? first : second,
    }),
    settings({ provider: "anthropic" }),
  );
  const onToken = vi.fn<(text: string) => void>();
  const told = await handle.stream({ onToken }).catch((error: Error) => error.message);
  expect(told).toBe(result);
  expect(second).toHaveBeenCalledTimes(asked ? 1 : 0);
  if (result === "Here.") expect(onToken).toHaveBeenCalledWith("Here.");
});

test("falls back only to vendors, and never from the gateway or in a packaged build", () => {
  const failoverChain = ["managed", "mock", "claude-code", "anthropic"];
  expect(buildFailoverChain("claude-code", { failoverChain })).toEqual(["anthropic"]);
  const create = vi.fn(() => template);
  expect(withFailover(create, settings({ failoverChain }))).toBe(template);
  const packaged = { packaged: true };
  expect(withFailover(create, settings({ provider: "anthropic" }), packaged)).toBe(template);
  expect(create).toHaveBeenCalledTimes(2);
});

test("classifies a failure without a status by its message", () => {
  const unreachable = "Couldn't reach Anthropic. Check your connection.";
  expect(isRecoverable(new Error(unreachable))).toBe(true);
  expect(isRecoverable(Object.assign(new Error("bad"), { statusCode: 502 }))).toBe(true);
  expect(isRecoverable(Object.assign(new Error("bad"), { status: 400 }))).toBe(false);
});
