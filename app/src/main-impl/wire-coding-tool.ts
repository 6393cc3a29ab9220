/**
 * NAME     wire-coding-tool: the developer's coding tool, where it answers in the gateway's place
 * PURPOSE  the next typed question finds a session that already knows what the user keeps here
 * SCOPE    services.codingTool and warmProvider; nothing in an installed build
 * NOTES    whoever changes what is told about the user (knowledge, persona, the meeting) calls `services.warmProvider`
 */
import { ASK_EFFORT, warmTargetFor } from "#main/answer/gates/warm-target.ts";
import { answerPrompt } from "#main/answer/prompt.ts";
import { settingsRewarm } from "#main/app/gates/settings-rewarm.ts";
import { type ClaudeCode, createClaudeCode } from "#main/providers/claude-code/index.ts";
import { type ChildProxy, startChildProxy } from "#main/services/security/child-proxy.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { Root } from "./root.ts";
import type {} from "./wire-answers.ts";
import type {} from "./wire-models.ts";
import type {} from "./wire-settings.ts";

declare module "./state.ts" {
  interface Services {
    codingTool: ClaudeCode;
    /** Does nothing while another provider answers. */
    warmProvider: () => void;
  }
}

let proxy: ChildProxy | null = null;

export function onLoad(root: Root): void {
  if (isRealPackaged()) return;
  const { services, clock } = root;
  const codingTool = createClaudeCode({
    clock,
    log: (line) => console.log(line),
    envForChild: () => proxy?.envForChild() ?? {},
  });
  services.codingTool = codingTool;
  services.warmProvider = () => warm(services);
  root.onQuit("coding-tool", () => {
    codingTool.shutdown();
    codingTool.killAllOneShots();
    proxy?.close();
  });
}

export async function onReady({ services }: Root): Promise<void> {
  if (isRealPackaged()) return;
  services.liveSettings?.onSaved(({ keys, before, after }) => {
    const verdict = settingsRewarm(before, after, keys);
    if (verdict === "respawn") services.codingTool?.shutdown();
    if (verdict) services.warmProvider?.();
  });
  proxy = await startChildProxy();
}

export function onHome({ services }: Root): void {
  services.warmProvider?.();
}

/** Asks for exactly the session that a typed question will want, before there are any words. */
function warm({ settings, createProvider, typedParts }: Root["services"]): void {
  const now = settings?.getSettings();
  if (!now || !createProvider) return;
  const material = typedParts?.account?.() ?? {};
  const prompt = answerPrompt("ask", { ...material, settings: now }, material);
  createProvider(now).warmSession({ ...warmTargetFor({ askEffort: ASK_EFFORT }), prompt });
}
