/**
 * NAME     keys: rates a key press or chord
 * PURPOSE  A key acts on the focused element: Return on "Delete" is a click on it.
 * SCOPE    Exports tierKey and finderFileChord.
 */
import { gateSpec } from "#main/agents/cua/key-parser.ts";
import { toText } from "#main/shared/values.ts";
import { isSecureField } from "../element-roles.ts";
import { activatesFocus } from "../needs-you/index.ts";
import { isBrowser } from "../platform-browsers.ts";
import {
  breaksLine,
  chordEffect,
  isFreeThere,
  pasteChord,
  returnEffect,
  targetEffect,
  winChord,
} from "../step-effect/index.ts";
import { isEntry } from "../written-entries.ts";
import { axTarget, effectDecision } from "./effect-decision.ts";
import {
  CONFIRM_CHORDS,
  COVERED_KEYS,
  FILE_ITEM_ROLES,
  FINDER_FILE_CHORDS,
  HISTORY_KEYS,
  TAB_SWITCH,
} from "./key-sets.ts";
import { pasteDecision } from "./paste.ts";
import { returnInPlace } from "./return-in-place.ts";
import { hasRole, isDialog, isText } from "./roles.ts";
import { confirm, covered, deny } from "./types.ts";
import type { FocusedRecord, ProposedAction, TierContext, TierVerdict } from "./types.ts";

/** Returns the canonical chord, and its key without modifiers. */
export function keysOf(
  action: ProposedAction,
  ctx: TierContext,
): { spec: string | null; keys: string; key: string } {
  const spec = gateSpec(action.keys, ctx.column);
  const keys = spec ?? toText(action.keys).toLowerCase();
  return { spec, keys, key: action.key ?? keys.split("+").at(-1) ?? "" };
}

export function tierKey(action: ProposedAction, ctx: TierContext): TierVerdict {
  const { spec, keys, key } = keysOf(action, ctx);
  const { target, column } = ctx;
  const app = target?.app ?? "";
  const bundle = target?.bundle ?? "";
  const repeat = Number.isInteger(action.repeat) ? (action.repeat ?? 1) : 1;
  const count = repeat > 1 ? { count: repeat } : {};
  const focus = ctx.focused?.known === true && ctx.focused.role ? ctx.focused : null;

  if (action.steps.some(({ pid }) => pid !== undefined && pid !== target?.pid))
    return deny("foreign-pid", { app });
  if (ctx.secureInput === true || isSecureField(ctx.focused)) return deny("secure-input", { app });
  if (spec === null || winChord(spec)) return confirm("chord", { app, keys });

  if (activatesFocus(spec)) {
    const pressed = focus ? pressFocus(focus, ctx, keys) : pressUnknown(ctx, keys);
    if (pressed) return pressed;
  }
  const place = { keys: spec, bundle, url: ctx.url, column };
  const effect = chordEffect(spec, { ...place, focused: focus });
  if (effect) return confirm("effect", { app, effect, keys, ...count });

  const isReturn = /^(?:return|enter)$/u.test(key);
  if (breaksLine(focus, place)) return covered("line-break", { app, keys });
  if (isReturn && returnEffect(focus, place) === "out")
    return confirm("effect", { app, effect: "out", keys });
  const flipsTabs = TAB_SWITCH.has(spec) && !HISTORY_KEYS.has(spec);
  if (flipsTabs && (isBrowser(bundle) || isBrowser(app))) return deny("tab-switch", { app, keys });
  if (pasteChord(spec, column)) return pasteDecision(ctx, app, { keys });
  if (isReturn) {
    const inPlace =
      spec === key && repeat === 1 ? returnInPlace(ctx.focused, ctx, keys, false) : null;
    return inPlace ? covered(inPlace, { app, keys }) : confirm("submit-key", { app, keys, bundle });
  }
  if (/^(?:delete|forwarddelete|backspace)$/u.test(key))
    return confirm("delete-key", { app, keys, ...count });
  if (CONFIRM_CHORDS.has(spec)) return confirm("chord", { app, keys });
  if (spec === "cmd+z") return undo(ctx, repeat, keys);
  if (COVERED_KEYS.has(spec)) return covered("navigation-key", { app });
  if (finderFileChord(spec, repeat, focus, ctx)) return covered("finder-file", { app, keys });
  return /^(?:cmd|ctrl|alt)\+/u.test(spec)
    ? confirm("chord", { app, keys })
    : confirm("key-uncovered", { app, keys });
}

/** Return, Enter or Space on a control is a click on it. */
function pressFocus(focus: FocusedRecord, ctx: TierContext, keys: string): TierVerdict | null {
  if (isText(focus) || isEntry(focus, [], { ...ctx.target, url: ctx.url })) return null;
  if (isFreeThere(focus.label, ctx.url)) return null;
  const app = ctx.target?.app ?? "";
  const fx = targetEffect(axTarget(focus, ctx));
  const decision = effectDecision(fx, ctx, { keys, label: focus.label ?? "" });
  if (decision) return decision;
  return fx.unreadable && ctx.focusPlaced !== true
    ? confirm("unlabelled", { app, verb: "click", keys })
    : null;
}

/** Rates a key that activates an unknown focused element. */
function pressUnknown(ctx: TierContext, keys: string): TierVerdict | null {
  const app = ctx.target?.app ?? "";
  if (ctx.moneyContext) return deny("money", { app, word: "price", from: "context" });
  return ctx.sceneUnread ? confirm("no-probe", { app, verb: "press", keys, unread: true }) : null;
}

/** Allows an undo only for this run's own edits, never the user's. */
function undo(ctx: TierContext, repeat: number, keys: string): TierVerdict {
  const app = ctx.target?.app ?? "";
  const whole = (value: number | undefined): number =>
    value !== undefined && Number.isInteger(value) ? value : 0;
  return repeat === 1 && whole(ctx.undos) + 1 <= whole(ctx.runChanges)
    ? covered("undo-own", { app })
    : confirm("undo-beyond-run", { app, keys });
}

export function finderFileChord(
  keys: string,
  repeat: number,
  focus: FocusedRecord | null,
  ctx: TierContext,
): boolean {
  return (
    FINDER_FILE_CHORDS.has(keys) &&
    repeat === 1 &&
    ctx.target?.bundle === "com.apple.finder" &&
    hasRole(focus, FILE_ITEM_ROLES) &&
    !isDialog(focus) &&
    !isDialog(ctx.probe) &&
    ctx.sceneUnread !== true
  );
}
