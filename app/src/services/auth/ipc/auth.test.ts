/*
 * Exercises the account channels through a test page, against a stub session and stub hooks. The
 * stubs append to shared lists: steps records the order of side effects, and typed records the
 * text that reached the session. Each test asks a channel as the page would, then compares the
 * answer with those lists, so both a wrong order and an unwanted call show up.
 */
import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import type { AccountSession } from "../session.ts";
import { type AuthIpcDeps, profileName, registerAuthIpc } from "./auth.ts";

/**
 * Everything except signedIn replaces a dependency of the same name, because the overrides are
 * spread last. Each call makes its own lists, so two setups in one test do not mix.
 */
function setUp({ signedIn = true, ...over }: Partial<AuthIpcDeps> & { signedIn?: boolean } = {}) {
  const page = createTestChannels();
  const steps: string[] = [];
  const typed: string[][] = [];
  const auth: AccountSession = {
    isUnread: () => false,
    isSigningIn: () => false,
    status: () => ({ signedIn, email: signedIn ? "ada@ottervale.example" : null }),
    epoch: () => 1,
    getAccessToken: async () => null,
    accountId: async () => null,
    gateway: () => null,
    gatewayHeld: async () => null,
    availability: async () => ({ available: true }),
    getUsage: async () => ({ ok: true, credits: {} }),
    onUsage: () => () => {},
    async signIn(onPending) {
      onPending?.({ confirmCode: "K7PX" });
      return { ok: true, email: "ada@ottervale.example" };
    },
    cancelSignIn: () => {},
    async emailStart(address) {
      typed.push([address]);
      return { ok: true };
    },
    // Always refuses, which sends the answer down the onRefused path.
    async emailVerify(address, code) {
      typed.push([address, code]);
      return { ok: false, error: "invalid_code" };
    },
    async signOut() {
      steps.push("signed out");
      return { ok: true };
    },
    setUpdateEmails: async () => ({ ok: true }),
    deleteAccount: async () => ({ ok: true }),
    close: () => {},
  };
  registerAuthIpc({
    channels: page.registry,
    fromTrustedFrame: page.fromTrustedFrame,
    auth,
    profile: () => ({ account: { firstName: " Ada ", lastName: "" }, userName: "al" }),
    // The await before the push shows whether the channel waits for the hook; the throw after it
    // shows that a failing hook leaves the answer unchanged.
    async onSignedIn() {
      await Promise.resolve();
      steps.push("settings adopted");
      throw new Error("and then something broke");
    },
    onRefused: ({ error }) => steps.push(`refused: ${error}`),
    async onSignedOut() {
      await Promise.resolve();
      steps.push("settings sent");
    },
    canSignOut: () => ({ ok: true }),
    deleteOffered: () => true,
    deleteAccount: () => ({ ok: true, started: true }),
    updateEmails: { choose: async (on) => ({ ok: true, sent: !on }) },
    ...over,
  });
  vi.spyOn(console, "error").mockImplementation(() => {});
  return { page, steps, typed };
}

test("sends the code to the page that signs in, and responds once the account's settings are loaded", async () => {
  const { page, steps } = setUp();
  const answer = await page.ask("auth:sign-in");
  // Added only once the answer is here, so it would come first if the channel did not wait for the
  // hook.
  steps.push("answered");
  expect(answer).toEqual({ ok: true, email: "ada@ottervale.example" });
  expect(page.heard).toEqual([{ channel: "auth:pending", payload: { confirmCode: "K7PX" } }]);
  expect(steps).toEqual(["settings adopted", "answered"]);
});

test("truncates typed input and reports a refusal", async () => {
  const { page, steps, typed } = setUp();
  await page.ask("auth:email-start", "a".repeat(400));
  // An object is not converted through its toString but becomes an empty string. The code is cut
  // from 23 characters to 16, which leaves a trailing space.
  await page.ask("auth:email-verify", { toString: () => "x" }, "1 2 3 4 5 6 7 8 9 0 1 2");
  expect(typed).toEqual([["a".repeat(320)], ["", "1 2 3 4 5 6 7 8 "]]);
  // Only the verify step passes its answer to the hooks; emailStart returns directly and adds no
  // step.
  expect(steps).toEqual(["refused: invalid_code"]);
});

test("uploads pending changes before signing out, and refuses while notes are being taken", async () => {
  const free = setUp();
  expect(await free.page.ask("auth:sign-out")).toEqual({ ok: true });
  // The hook needs a session that is still valid, so it must finish before signOut runs.
  expect(free.steps).toEqual(["settings sent", "signed out"]);
  const busy = setUp({ canSignOut: () => ({ ok: false, error: "notes_running" }) });
  expect(await busy.page.ask("auth:sign-out")).toEqual({ ok: false, error: "notes_running" });
  // The check comes first, so a refusal neither runs the hook nor ends the session.
  expect(busy.steps).toEqual([]);
});

test("gives another frame the signed-out response and changes nothing", async () => {
  const { page, steps } = setUp();
  const overlay = page.as("overlay");
  // Channels registered with a fallback answer give it to other frames; those without one give the
  // untrusted-frame refusal expected in the loop below.
  expect(await overlay.ask("auth:status")).toEqual({ signedIn: false });
  expect(await overlay.ask("auth:availability")).toEqual({ available: null });
  expect(await overlay.ask("auth:usage")).toEqual({ ok: false });
  for (const channel of ["auth:sign-in", "auth:sign-out", "auth:delete-account"] as const) {
    expect(await overlay.ask(channel)).toEqual({ ok: false, reason: "untrusted-frame" });
  }
  expect([overlay.heard, steps]).toEqual([[], []]);
});

test("signed out, the status has no name and there is nothing to delete", async () => {
  const { page } = setUp({ signedIn: false });
  // A signed-out status is returned before the profile is read, so it carries neither name nor
  // canDelete.
  expect(await page.ask("auth:status")).toEqual({ signedIn: false, email: null });
  // Deletion is offered in this setup, so the refusal comes from the sign-in check that follows
  // the offer check.
  expect(await page.ask("auth:delete-account")).toEqual({ ok: false, reason: "signed-out" });
  expect(await page.ask("auth:update-emails", false)).toMatchObject({ error: "signed_out" });
  // The stub profile holds " Ada " and an empty last name: the first is trimmed, the second
  // dropped, so no stray space remains.
  expect(await setUp().page.ask("auth:status")).toMatchObject({ name: "Ada", canDelete: true });
});

// The user name counts only when both name parts are blank or absent, and with nothing at all the
// result is an empty string.
test.each([
  { profile: { account: { firstName: "Ada", lastName: " Lovelace" } }, name: "Ada Lovelace" },
  { profile: { account: {}, userName: " al " }, name: "al" },
  { profile: {}, name: "" },
])("$profile is called “$name”", ({ profile, name }) => {
  expect(profileName(profile)).toBe(name);
});
