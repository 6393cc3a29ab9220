/**
 * NAME     asked-once: checks whether a step is the one that the user approved
 * PURPOSE  The user is not asked twice about one step, and one approval never covers two sends.
 * SCOPE    Exports askedOnce and stepGroup. The run loop consumes the approval; this module only compares.
 */
import type { KeyColumn } from "#main/agents/cua/key-table.ts";
import { lowered } from "../cu-action-tier/types.ts";
import type { TierVerdict } from "../cu-action-tier/types.ts";
import { canonicalKeys, deletesForGood } from "../step-effect/index.ts";
import { groupOf, groupOfEffect } from "./groups.ts";
import type { EffectGroup } from "./groups.ts";

/** What an approval covers. A bare set of groups covers one item at a time. */
export interface Approved {
  readonly effects: ReadonlySet<EffectGroup>;
  /** how many things at once; 1 when absent */
  readonly count?: number | undefined;
  /** the window the yes was given in */
  readonly windowId?: number | null | undefined;
  /** the draft as it stood then: its recipients and attachments */
  readonly fingerprint?: string | null | undefined;
  /** The approval is spent, except for the app's own confirmation dialog for that step. */
  readonly followOnly?: boolean | undefined;
}

export interface AskedOnceContext {
  readonly focused?: { readonly label?: unknown } | null | undefined;
  readonly windowId?: number | null | undefined;
  readonly windowUnknown?: boolean | undefined;
  /** in a dialog over the approved window */
  readonly inDialog?: boolean | undefined;
  readonly fingerprint?: string | null | undefined;
  readonly column?: KeyColumn | undefined;
}

export function askedOnce(
  decision: TierVerdict,
  yes: Approved | ReadonlySet<EffectGroup> | null | undefined,
  ctx: AskedOnceContext = {},
): TierVerdict {
  if (decision.tier !== "confirm" || !yes) return decision;
  const approved: Approved = "effects" in yes ? yes : { effects: yes };
  const group = stepGroup(decision, ctx);
  if (group === null || !approved.effects.has(group)) return decision;

  if (ctx.inDialog !== true) {
    if (approved.followOnly) return decision;
    const here = Number.isInteger(ctx.windowId);
    const there = Number.isInteger(approved.windowId);
    if (ctx.windowUnknown && there) return decision;
    if (here && there && ctx.windowId !== approved.windowId) return decision;
  }
  const draftWas = approved.fingerprint;
  const draftIs = ctx.fingerprint;
  const isChanged =
    typeof draftWas === "string" && typeof draftIs === "string" && draftWas !== draftIs;
  if (group === "out" && isChanged) return decision;
  if ((decision.detail.count ?? 1) > (approved.count ?? 1)) return decision;
  return lowered(decision, "asked-once", { how: group });
}

/** Returns the effect group of a step that needs confirmation. */
export function stepGroup(decision: TierVerdict, ctx: AskedOnceContext = {}): EffectGroup | null {
  if (decision.tier !== "confirm") return null;
  const { word, label, keys, effect } = decision.detail;
  const chord = canonicalKeys(keys, ctx.column);
  switch (decision.why) {
    case "effect":
      // A yes to the terms says nothing of a price.
      return word === "price" ? null : groupOfEffect(effect);
    case "consequential-label":
    case "consequential-notes":
      return groupOf(word) ?? groupOf(label);
    case "dialog":
      return groupOf(label);
    case "submit-key":
    case "type-newline":
      return "out";
    case "chord":
      if (/\+(?:return|enter)$/u.test(chord)) return "out";
      if (deletesForGood(chord, ctx.column)) return "del-forever";
      return chord.endsWith("+delete") ? "del" : null;
    case "delete-key":
      return deletesForGood(chord, ctx.column) ? "del-forever" : "del";
    case "key-uncovered":
      return groupOf(ctx.focused?.label);
    case "no-point":
    case "no-probe":
    case "frame-unverified":
    case "paste":
    case "modifier-click":
    case "power-item":
    case "focus-unknown":
    case "type-uncovered":
    case "unlabelled":
    case "undo-beyond-run":
      return null;
  }
}
