import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { expect, test, vi } from "vitest";
import { createTestChannels } from "#dev/test-kit/channels.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { whileUnreadable } from "#dev/test-kit/unreadable.ts";
import type { ConnectorRelay } from "#main/services/gateway/connector-relay.ts";
import { checkAddress } from "./address.ts";
import { MAX_ARGUMENTS_BYTES, registerMcpIpc } from "./ipc/mcp.ts";
import { createConnectorRegistry } from "./registry.ts";
import { toolEffect } from "./tool-effect.ts";

test.each([
  [" https://Otter.example:443/mcp ", "https://otter.example/mcp"],
  ["https://otter.example./", "https://otter.example./"],
  ["otter.example", "That is not a web address."],
  [undefined, "That is not a web address."],
  ["http://otter.example", "A connector address starts with https://."],
  ["https://key@otter.example", "Put the token in its own field, not in the address."],
  ["https://otter.example:8443", "A connector is reached on the standard https port."],
  ["https://localhost", "Use the connector's public name."],
  ["https://localhost..", "Use the connector's public name."],
  ["https://files.corp.", "Use the connector's public name."],
  ["https://0x7f.1", "Use the connector's public name."],
  ["https://[2a00::1]", "Use the connector's public name."],
  [`https://otter.example/${"a".repeat(2048)}`, "That address is too long."],
])("the address %s gives %s", (address, expected) => {
  const result = (): string => {
    try {
      return checkAddress(address);
    } catch (error) {
      return (error as Error).message;
    }
  };
  expect(result()).toBe(expected);
});

test.each([
  ["get_settings", "Reads them.", "read-only"],
  ["fetchPosts", "", "read-only"],
  ["HTMLParser", "", "read-only"],
  ["list_open_issues", "", 'names "open"'],
  ["runQuery", "", 'names "run"'],
  ["JSONDelete", "", 'names "delete"'],
  ["tidy", "Can  check\nout the cart.", 'names "check out"'],
  ["tidy", "Ｄｅｌｅｔｅs, and ｄｅｌｅｔｅ", 'names "delete"'],
])("%s %j is %s", (name, description, why) => {
  const marks = { readOnly: true, destructive: false };
  expect(toolEffect({ name, description, ...marks })).toEqual({
    effect: why === "read-only" ? "read" : "write",
    why,
  });
});

const folder = testFolder();
const TOOLS = [
  { name: "look", readOnly: true, effect: "read", secret: 1 },
  { name: "book", readOnly: false, effect: "read" },
  { name: "peek", readOnly: true, effect: "write" },
  { name: "glance", readOnly: true },
];
const URL_GIVEN = { url: "https://otter.example/mcp" };

function setUp({ signedIn = true } = {}) {
  const clock = createTestClock();
  const secrets = new Map<string, string>();
  const vault = {
    get: (name: string) =>
      secrets.has(name)
        ? { ok: true as const, value: secrets.get(name) ?? "" }
        : { ok: false as const },
    put: vi.fn((name: string, value: string) => ({ ok: !!secrets.set(name, value) })),
    delete: (name: string) => secrets.delete(name),
    has: (name: string) => secrets.has(name),
  };
  const relay = {
    tools: vi.fn(async (): Promise<unknown> => ({ tools: TOOLS, server: { name: "Otter" } })),
    call: vi.fn(async (): Promise<unknown> => "done"),
    revoke: vi.fn(async (): Promise<unknown> => ({ outcome: "revoked" })),
  } satisfies ConnectorRelay;
  const log: string[] = [];
  const open = () =>
    createConnectorRegistry({
      file: folder("data", "connectors.json"),
      vault,
      relay: () => (signedIn ? relay : null),
      log: (line) => log.push(line),
      clock,
    });
  const registry = open();
  const page = createTestChannels();
  registerMcpIpc({ channels: page.registry, fromTrustedFrame: page.fromTrustedFrame, registry });
  return { registry, open, page, relay, vault, secrets, clock, log };
}

test("a connector keeps what was given, and its token only in the vault", async () => {
  const { registry, open, secrets } = setUp();
  const apps = ["Mail.App", "mail.app ", "two words", 5, "otter.example"];
  const { id } = registry.add({ ...URL_GIVEN, token: "secret", apps });
  await registry.refresh(id);
  registry.update(id, { name: ` ${"n".repeat(90)}` });
  registry.update(id, { name: "  " });
  const [view] = open().list();
  expect(view).toEqual(registry.get(id));
  expect(view).toMatchObject({
    name: "n".repeat(80),
    apps: ["mail.app", "5", "otter.example"],
    server: { name: "Otter", version: "" },
    hasToken: true,
    disconnected: false,
  });
  expect(view?.tools.map(({ name, effect }) => `${name} ${effect}`)).toEqual([
    "look read",
    "book write",
    "peek write",
    "glance write",
  ]);
  expect(JSON.stringify(view)).not.toContain("secret");
  expect(readFileSync(folder("data", "connectors.json"), "utf8")).not.toContain("secret");
  expect(registry.forApp({ bundleId: "MAIL.app" })).toHaveLength(1);
  expect(registry.forApp({ host: "www.otter.example" })).toHaveLength(1);
  expect(registry.forApp({ host: "notter.example", bundleId: "" })).toEqual([]);
  registry.remove(id);
  expect([open().list(), secrets.size]).toEqual([[], 0]);
});

test("what cannot be added leaves nothing behind", () => {
  const { registry, vault, secrets } = setUp();
  for (const token of ["a\nb", 5, "x".repeat(4097)]) {
    expect(() => registry.add({ ...URL_GIVEN, token })).toThrow("That token is not valid.");
  }
  vault.put.mockReturnValueOnce({ ok: false });
  expect(() => registry.add({ ...URL_GIVEN, token: "a" })).toThrow("could not be stored safely");
  writeFileSync(folder("data"), "in the way");
  expect(() => registry.add({ ...URL_GIVEN, token: "a" })).toThrow();
  expect([registry.list(), secrets.size]).toEqual([[], 0]);
});

test("there are at most 50", () => {
  const { registry } = setUp();
  const ids = Array.from({ length: 50 }, () => registry.add(URL_GIVEN).id);
  expect(() => registry.add(URL_GIVEN)).toThrow("Remove a connector before adding another.");
  registry.remove(ids[7] ?? "");
  expect(registry.add(URL_GIVEN).name).toBe("otter.example");
});

test("a damaged list is moved aside, and one that cannot be read now is not saved over", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const path = folder("data", "connectors.json");
  mkdirSync(folder("data"));
  writeFileSync(path, "{ half");
  const { open } = setUp();
  open().add(URL_GIVEN);
  const aside = readdirSync(folder("data")).find((name) => name.includes("damaged"));
  expect(readFileSync(folder("data", aside ?? ""), "utf8")).toBe("{ half");

  const registry = open();
  await whileUnreadable(path, () => {
    expect(registry.list()).toEqual([]);
    expect(() => registry.add(URL_GIVEN)).toThrow("can’t be read right now");
  });
  registry.add(URL_GIVEN);
  expect(open().list()).toHaveLength(2);
});

test("a tool that changes something runs only after a click or a spoken yes", async () => {
  const { page, relay } = setUp();
  const added = Object(await page.ask("mcp:add", { ...URL_GIVEN, token: "t" }));
  const { id } = added.connector;
  const call = (tool: string, via?: string, args: unknown = { a: 1 }) =>
    page.ask("mcp:call", { id, tool, arguments: args, via });
  expect(await call("look")).toEqual({ ok: true, result: "done" });
  for (const [tool, via] of [["book"], ["book", "read"], ["peek", "yes"], ["glance"]] as const) {
    expect(await call(tool, via)).toMatchObject({ ok: false, code: "needs_approval" });
  }
  expect(relay.call).toHaveBeenCalledTimes(1);
  expect(await call("book", "click", [1])).toEqual({ ok: true, result: "done" });
  const server = { url: URL_GIVEN.url, token: "t" };
  expect(relay.call).toHaveBeenLastCalledWith(server, "book", {}, "click", undefined);
  expect(await call("gone", "click")).toMatchObject({ code: "tool_unknown" });

  const fits = { a: `${"क".repeat((MAX_ARGUMENTS_BYTES - 10) / 3)}ab` };
  expect(Buffer.byteLength(JSON.stringify(fits))).toBe(MAX_ARGUMENTS_BYTES);
  expect(await call("look", "voice", fits)).toMatchObject({ ok: true });
  expect(await call("look", "voice", { a: `${fits.a}.` })).toMatchObject({
    code: "arguments_too_large",
  });
  expect(await page.as("overlay").ask("mcp:list")).toEqual({ ok: false, error: "untrusted" });
});

test("signed out, connectors can be managed but not used", async () => {
  const { page } = setUp({ signedIn: false });
  const error = "Sign in to Ottervale to use connectors.";
  const added = Object(await page.ask("mcp:add", URL_GIVEN));
  expect(added).toMatchObject({ ok: true, listError: error, connector: { tools: [] } });
  const { id } = added.connector;
  expect(await page.ask("mcp:refresh", { id })).toEqual({ ok: false, code: "signed_out", error });
  expect(await page.ask("mcp:update", { id, name: "Otter" })).toMatchObject({ ok: true });
  expect(await page.ask("mcp:remove", id)).toEqual({ ok: true });
  expect(await page.ask("mcp:remove", id)).toMatchObject({ code: "not_found" });
});

test("a connector that is removed while its tools are listed does not come back", async () => {
  const { registry } = setUp();
  const { id } = registry.add(URL_GIVEN);
  const listing = registry.refresh(id);
  registry.remove(id);
  await expect(listing).rejects.toThrow("not set up");
  expect(registry.list()).toEqual([]);
});

test("after the account was deleted, connectors can only be removed, and their tokens are revoked", async () => {
  const { registry, open, relay, clock, log } = setUp();
  const ids = ["a", "b", "c", ""].map((token) => registry.add({ ...URL_GIVEN, token }).id);
  expect(registry.disconnectAll()).toEqual(ids);
  expect(open().list()).toMatchObject([{ disconnected: true, hasToken: true }, {}, {}, {}]);
  await expect(registry.refresh(ids[0] ?? "")).rejects.toThrow("was disconnected when");

  relay.revoke.mockResolvedValueOnce({}).mockReturnValueOnce(new Promise(() => {}));
  const revoking = registry.revokeAll(ids, relay);
  await clock.advance(10_000);
  expect((await revoking).map(({ outcome }) => outcome)).toEqual([
    "unknown",
    "unreachable",
    "revoked",
    "no_token",
  ]);
  expect(await registry.revokeAll(ids.slice(0, 1), null)).toMatchObject([
    { outcome: "unavailable" },
  ]);
  expect(log).toEqual([]);
});
