/**
 * NAME     contract: the developer's coding tool as a model provider
 * PURPOSE  Lets features restart the tool when its settings change.
 * SCOPE    Types only. The feature is off in an installed build.
 */
import type { ClaudeCode } from "#main/providers/claude-code/index.ts";

export type CodingTool = Pick<ClaudeCode, "shutdown">;
