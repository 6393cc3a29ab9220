/**
 * NAME     lesson-split: whether a lesson or a guide is planned before it is drawn
 * PURPOSE  Two calls pay off only where the plan and the drawing run on different models.
 * SCOPE    teachSplitEnabled and guideSplitEnabled; pure
 */

export interface SplitFacts {
  provider: string | null | undefined;
  packaged: boolean;
  env: Readonly<Record<string, string | undefined>>;
}

const SPLIT_PROVIDERS = new Set(["claude-code", "anthropic", "managed"]);

export function teachSplitEnabled(facts: SplitFacts): boolean {
  return splitEnabled(facts, "OTTERVALE_TEACH_SPLIT");
}

export function guideSplitEnabled(facts: SplitFacts): boolean {
  return splitEnabled(facts, "OTTERVALE_GUIDE_SPLIT");
}

/** Only a development run can turn a split off. */
function splitEnabled({ provider, packaged, env }: SplitFacts, variable: string): boolean {
  return SPLIT_PROVIDERS.has(provider ?? "") && (packaged || env[variable] !== "0");
}
