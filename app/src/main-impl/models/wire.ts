/**
 * NAME     wire: the way to language models
 * PURPOSE  every domain asks models through one door, for the settings and the account of that moment
 * SCOPE    services.createProvider and services.routerModel; the channel of the model picker
 * NOTES    whoever holds the account sets `services.modelAccount`; without it the gateway counts as signed out
 */
import { pathToFileURL } from "node:url";
import { createScreenControl } from "#main/providers/computer-use/index.ts";
import type { SaidSpec } from "#main/providers/computer-use/named-parts.ts";
import type { DevPrompts } from "#main/providers/dev-assembly.ts";
import { createProviders, type CreateProvider, type ModelAccount } from "#main/providers/index.ts";
import { registerModelsIpc } from "#main/providers/ipc/models.ts";
import { createRouterModel, type RouterModel } from "#main/providers/ixo/index.ts";
import { catalogue } from "#main/providers/models/index.ts";
import { onComputerLanePaused } from "#main/services/gateway/lanes.ts";
import { createGuardedFetch } from "#main/services/security/guarded-fetch.ts";
import { inApp } from "#main/shared/paths.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { Root } from "../root.ts";
import type {} from "./wire-coding-tool.ts";

declare module "../state.ts" {
  interface Services {
    /** Take a fresh handle for every call or turn: `createProvider(settings.getSettings())`. */
    createProvider: CreateProvider;
    /** Bounded questions about where a turn belongs; its answers are hints. */
    routerModel: RouterModel;
    modelAccount: ModelAccount;
    /** Knows the texts that a screen-control run wrote itself; the gateway writes those again by their spec. */
    saidSpec: SaidSpec;
  }
}

export function onLoad({ services, clock }: Root): void {
  const account: ModelAccount = {
    status: () => services.modelAccount?.status() ?? { signedIn: false },
    gateway: () => services.modelAccount?.gateway() ?? null,
  };
  services.createProvider = createProviders({
    account,
    fetch: createGuardedFetch(),
    screenControl: createScreenControl({
      said: () => services.saidSpec,
      onPaused: onComputerLanePaused,
      clock,
    }),
    codingTool: () => services.codingTool,
    ...(!isRealPackaged() && { devPromptsLoader }),
    log: (line) => console.log(line),
  });
  services.routerModel = createRouterModel({ account, clock });
}

export function onReady({ channels, fromTrustedFrame }: Root): void {
  registerModelsIpc({ channels, fromTrustedFrame, catalogue });
}

/** The gateway's own words, which only a development checkout has. */
async function devPromptsLoader(): Promise<Partial<DevPrompts>> {
  const file = inApp("dev", "gateway", "dev-prompts.js");
  return import(pathToFileURL(file).href).catch(() => ({}));
}
