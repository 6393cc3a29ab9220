/**
 * NAME     raises: steps that ask for what their surroundings make of them
 * PURPOSE  "Join" beside an invitation accepts it, "Restart" in the Start menu restarts the computer
 * SCOPE    inviteRaise, powerRaise, applied after the rules of clicks and keys. They never lower
 */
import { acceptWord, powerItem } from "../step-effect/index.ts";
import { confirm } from "./types.ts";
import type { TierContext, TierDetail, TierVerdict } from "./types.ts";

export function inviteRaise(
  verdict: TierVerdict,
  ctx: TierContext,
  label: string,
  extra: TierDetail,
): TierVerdict {
  if (verdict.tier !== "covered" || ctx.inviteNear !== true || !acceptWord(label)) return verdict;
  const app = ctx.target?.app ?? "";
  return confirm("effect", { app, effect: "agree", word: label, from: "invite", ...extra });
}

export function powerRaise(
  verdict: TierVerdict,
  ctx: TierContext,
  label: string,
  extra: TierDetail,
): TierVerdict {
  if (verdict.tier !== "covered" && verdict.tier !== "confirm") return verdict;
  const item = powerItem(label, ctx.target ?? {});
  return item
    ? confirm("power-item", { app: ctx.target?.app ?? "", item, label, ...extra })
    : verdict;
}
