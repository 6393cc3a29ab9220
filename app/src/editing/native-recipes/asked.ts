/**
 * NAME     asked: the features of Final Cut Pro's own that an edit's plan names
 */
import type { NotDone } from "#main/jobs/video-options/types.ts";
import { isRecord } from "#main/shared/values.ts";
import { askOf } from "./offerable.ts";
import { RECIPES } from "./table.ts";

const MAX_ASKED = 8;

/** In the plan's own order. */
export function nativeOf(plan: unknown): string[] {
  const asked = isRecord(plan) && Array.isArray(plan["native"]) ? plan["native"] : [];
  const recipes = asked.slice(0, MAX_ASKED).flatMap((one) => {
    const recipe = isRecord(one) ? one["recipe"] : null;
    return typeof recipe === "string" && RECIPES.has(recipe) ? [recipe] : [];
  });
  return [...new Set(recipes)];
}

/** The plan card's rows for features that can't run on this edit. */
export function blockedNative(recipes: readonly string[], why: string, byHand = false): NotDone[] {
  return recipes.flatMap((recipe) => {
    const row = RECIPES.get(recipe);
    return row ? [{ kind: "native", ask: askOf(row, byHand), why }] : [];
  });
}

/** As the cards name them. */
export function namesOf(recipes: readonly string[] = []): string[] {
  return recipes.flatMap((recipe) => RECIPES.get(recipe)?.name ?? []);
}
