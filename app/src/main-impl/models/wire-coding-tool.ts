/**
 * NAME     wire-coding-tool: the developer's coding tool, where it answers in the gateway's place
 * PURPOSE  a developer without an account talks to him all the same
 * SCOPE    services.codingTool; nothing in an installed build
 * NOTES    `services.context` warms its sessions, so that the next typed question finds one that knows the user's documents
 */
import { type ClaudeCode, createClaudeCode } from "#main/providers/claude-code/index.ts";
import { type ChildProxy, startChildProxy } from "#main/services/security/child-proxy.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { Root } from "../root.ts";

declare module "../state.ts" {
  interface Services {
    codingTool: ClaudeCode;
  }
}

let proxy: ChildProxy | null = null;

export function onLoad(root: Root): void {
  if (isRealPackaged()) return;
  const codingTool = createClaudeCode({
    clock: root.clock,
    log: (line) => console.log(line),
    envForChild: () => proxy?.envForChild() ?? {},
  });
  root.services.codingTool = codingTool;
  root.onQuit("coding-tool", () => {
    codingTool.shutdown();
    codingTool.killAllOneShots();
    proxy?.close();
  });
}

export async function onReady(): Promise<void> {
  if (!isRealPackaged()) proxy = await startChildProxy();
}
