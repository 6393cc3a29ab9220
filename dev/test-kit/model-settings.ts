/**
 * NAME     model-settings: the settings that model calls read
 * PURPOSE  a test names only what it is about
 * SCOPE    testModelSettings
 */
import type { ModelSettings } from "#main/providers/types.ts";

export function testModelSettings(over: Partial<ModelSettings> = {}): ModelSettings {
  return {
    provider: "managed",
    smart: false,
    models: {},
    apiKeys: {},
    claudeCliPath: "",
    webSearch: true,
    ...over,
  };
}
