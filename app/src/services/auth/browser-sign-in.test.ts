/*
 * Drives the desktop sign-in over real loopback HTTP, with a stub browser that only captures the
 * address it is given. The state in that address lets the first test build a valid callback, sent
 * after a series of bad ones to the same listener. The second test covers the endings that reject
 * the result.
 */
import { createHash } from "node:crypto";
import { request } from "node:http";
import { expect, test } from "vitest";
import { confirmationCode, startDesktopSignIn } from "./browser-sign-in.ts";

const CODE = "c".repeat(43);

async function start(options: { platform?: "win32"; timeoutMs?: number } = {}) {
  let opened = new URL("about:blank");
  const flow = await startDesktopSignIn({
    siteOrigin: "https://site.example",
    openExternal: (address) => void (opened = new URL(address)),
    ...options,
  });
  // The flow opens the address from a promise callback, so this extra turn lets it run before
  // opened is read.
  await Promise.resolve();
  return { flow, query: opened.searchParams, page: opened };
}

function ask(
  port: number,
  path: string,
  { method = "GET", host = `127.0.0.1:${port}` } = {},
): Promise<number> {
  return new Promise((resolve, reject) => {
    const asked = request(
      { host: "127.0.0.1", port, path, method, headers: { host } },
      (answer) => {
        answer.resume();
        resolve(answer.statusCode ?? 0);
      },
    );
    asked.on("error", reject).end();
  });
}

test("refuses invalid requests and keeps waiting for the valid callback", async () => {
  const { flow, query, page } = await start({ platform: "win32" });
  const state = query.get("state") ?? "";
  const good = `/callback?${new URLSearchParams({ code: CODE, state })}`;
  // Two codes have the wrong length; the third has 43 characters, but a slash is outside the
  // accepted alphabet.
  const codes = ["c".repeat(42), "c".repeat(44), `${"c".repeat(42)}/`];
  // The added x makes one state 44 characters long, so it fails on length; the 43 s characters
  // match in length and reach the byte comparison.
  const wrong: [status: number, path: string, how?: { method?: string; host?: string }][] = [
    [404, good, { method: "POST" }],
    [404, "/"],
    [400, good, { host: `localhost:${flow.port}` }],
    [400, good.replace("state=", "state=x")],
    [400, `/callback?code=${CODE}&state=${"s".repeat(43)}`],
    ...codes.map((code): [number, string] => [
      400,
      `/callback?${new URLSearchParams({ code, state })}`,
    ]),
  ];
  for (const [status, path, how] of wrong)
    expect([path, await ask(flow.port, path, how)]).toEqual([path, status]);

  expect(await ask(flow.port, good)).toBe(200);
  const { code, verifier, port } = await flow.result;
  expect({ code, port }).toEqual({ code: CODE, port: flow.port });
  expect(createHash("sha256").update(verifier).digest("base64url")).toBe(query.get("challenge"));
  expect(page.href).toMatch(/^https:\/\/site\.example\/desktop\/sign-in\?/);
  expect([query.get("port"), query.get("platform")]).toEqual([String(port), "win32"]);
  expect(flow.confirmCode).toBe(confirmationCode(query.get("challenge") ?? ""));
  // Accepting a callback closes the listener, so a replay cannot connect.
  await expect(ask(flow.port, good)).rejects.toThrow("ECONNREFUSED");
});

test("a flow ends on cancel, on timeout, or when no browser opens", async () => {
  const cancelled = await start();
  cancelled.flow.cancel();
  await expect(cancelled.flow.result).rejects.toMatchObject({ code: "sign_in_cancelled" });
  expect(cancelled.query.has("platform")).toBe(false);
  const late = await start({ timeoutMs: 1 });
  await expect(late.flow.result).rejects.toMatchObject({ code: "sign_in_timeout" });
  const blind = await startDesktopSignIn({
    siteOrigin: "https://site.example",
    openExternal: async () => {
      throw new Error("no browser");
    },
  });
  // The code is derived from the challenge, so it exists even when no browser opens. Its alphabet
  // leaves out I, O, 0 and 1.
  expect(blind.confirmCode).toMatch(/^[A-HJ-NP-Z2-9]{4}$/);
  await expect(blind.result).rejects.toMatchObject({ code: "browser_unavailable" });
});
