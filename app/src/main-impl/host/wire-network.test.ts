import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import type { Core } from "../core/contract.ts";
import { warnOfProxies } from "./wire-network.ts";

test("warns once about a corporate proxy and never gives it credentials", () => {
  const app = new EventEmitter();
  const told: unknown[] = [];
  const lines: string[] = [];
  warnOfProxies({
    shell: { app },
    settings: { getSettings: () => ({}) },
    panicLog: (line: string) => void lines.push(line),
    send: (...push: unknown[]) => void told.push(push),
  } as unknown as Core);
  const answers: unknown[] = [];
  const asks = (scheme: string) =>
    app.emit(
      "login",
      {},
      null,
      { url: "" },
      { isProxy: true, scheme, host: "proxy", port: 80 },
      () => answers.push("answered"),
    );
  asks("basic");
  asks("negotiate");
  asks("ntlm");
  const message = "Corporate proxy detected — some features may be unavailable";
  expect(told).toEqual([["notice", { message, kind: "warning" }]]);
  expect(lines).toEqual(['reliability.reliability: corporate-proxy {"kind":"ntlm"}']);
  expect(answers).toEqual([]);
});
