/**
 * NAME     wire: sets up the developer's coding tool as a model provider
 * PURPOSE  A developer can talk to Moxel without an account.
 * SCOPE    The `codingTool` feature. It is off in an installed build.
 * NOTES    The `knowledge` feature warms its sessions.
 */
import { createClaudeCode } from "#main/providers/claude-code/index.ts";
import { type ChildProxy, startChildProxy } from "#main/services/security/child-proxy.ts";
import { logDebugLine } from "#main/shared/log.ts";
import type { Core } from "../core/contract.ts";
import type { CodingTool } from "./contract.ts";

export function wire(core: Core): CodingTool {
  let proxy: ChildProxy | null = null;
  const codingTool = createClaudeCode({
    clock: core.clock,
    log: logDebugLine,
    envForChild: () => proxy?.envForChild() ?? {},
  });
  core.models.parts.contribute({ codingTool });
  core.onStartup("wired", async () => {
    proxy = await startChildProxy();
  });
  core.onQuit("coding-tool", () => {
    codingTool.shutdown();
    codingTool.killAllOneShots();
    proxy?.close();
  });
  return codingTool;
}
