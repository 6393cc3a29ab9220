/**
 * NAME     wire: sets up access to language models
 * PURPOSE  Every feature calls models through one provider factory.
 * SCOPE    wireModels, part of Core; the channel of the model picker.
 */
import { pathToFileURL } from "node:url";
import { specOf } from "#main/agents/cua/screen-control/said.ts";
import { createScreenControl } from "#main/providers/computer-use/index.ts";
import type { DevPrompts } from "#main/providers/dev-assembly.ts";
import { createProviders, type ModelAccount } from "#main/providers/index.ts";
import { registerModelsIpc } from "#main/providers/ipc/models.ts";
import { createRouterModel } from "#main/providers/ixo/index.ts";
import { catalogue } from "#main/providers/models/index.ts";
import { onComputerLanePaused } from "#main/services/gateway/lanes.ts";
import { createGuardedFetch } from "#main/services/security/guarded-fetch.ts";
import { logDebugLine } from "#main/shared/log.ts";
import { inApp } from "#main/shared/paths.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { RootWith } from "../core/contract.ts";
import { createEvent } from "../core/events.ts";
import { createParts } from "../core/parts.ts";
import type { ModelParts, Models } from "./contract.ts";

export function wireModels(root: RootWith<"account">): Models {
  const { channels, fromTrustedFrame, clock } = root;
  const { auth } = root.account;
  const parts = createParts<ModelParts>("models", {});
  const account: ModelAccount = { status: () => auth.status(), gateway: () => auth.gateway() };
  const woke = createEvent("woke");
  root.shell.powerMonitor.on("resume", woke.emit);
  const createProvider = createProviders({
    account,
    onWake: woke.on,
    fetch: createGuardedFetch(),
    screenControl: createScreenControl({
      said: () => specOf,
      onPaused: onComputerLanePaused,
      clock,
    }),
    codingTool: () => parts.codingTool,
    ...(!isRealPackaged() && { devPromptsLoader }),
    log: logDebugLine,
  });
  registerModelsIpc({ channels, fromTrustedFrame, catalogue });
  return { createProvider, routerModel: createRouterModel({ account, clock }), account, parts };
}

/** Loads the gateway's prompts, which exist only in a development checkout. */
async function devPromptsLoader(): Promise<Partial<DevPrompts>> {
  const file = inApp("dev", "gateway", "dev-prompts.js");
  return import(pathToFileURL(file).href).catch(() => ({}));
}
