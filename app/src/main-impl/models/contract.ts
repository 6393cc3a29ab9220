/**
 * NAME     contract: access to language models
 * PURPOSE  Every model call uses the settings and the account of that moment.
 * SCOPE    Types only; `core.models`.
 */
import type { ClaudeCode } from "#main/providers/claude-code/index.ts";
import type { CreateProvider, ModelAccount } from "#main/providers/index.ts";
import type { RouterModel } from "#main/providers/ixo/index.ts";
import type { Parts } from "../core/parts.ts";

export interface Models {
  /** Take a new handle for every call or turn: `createProvider(settings.getSettings())`. */
  readonly createProvider: CreateProvider;
  /** Answers small routing questions about a turn. Its answers are hints. */
  readonly routerModel: RouterModel;
  /** The account as the providers and the voice see it. */
  readonly account: ModelAccount;
  readonly parts: Parts<ModelParts>;
}

export interface ModelParts {
  /** Development runs only. */
  codingTool?: ClaudeCode;
}
