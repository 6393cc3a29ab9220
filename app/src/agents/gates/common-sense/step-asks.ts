/**
 * NAME     step-asks: decides whether a step of an approved plan needs its own confirmation
 * PURPOSE  Approving a plan covers its clicks and drafts. A step that sends, deletes or agrees asks when it is reached.
 * SCOPE    Exports stepAsks, called before every step of the accessibility lane.
 */
import { gateSpec } from "#main/agents/cua/key-parser.ts";
import { toText } from "#main/shared/values.ts";
import { consequentialControl } from "../consequential-control.ts";
import { consequentialLabel } from "../consequential-label/index.ts";
import { confirm } from "../cu-action-tier/types.ts";
import type { AskVerdict } from "../cu-action-tier/types.ts";
import { placedReadings } from "../needs-you/index.ts";
import type { ElementRecord, PlanStep } from "../needs-you/index.ts";
import { knownApp } from "../open-target/known-app.ts";
import { isBrowser } from "../platform-browsers.ts";
import { opensProgram } from "../programs.ts";
import { fold } from "../step-effect/fold.ts";
import {
  asksAccountAccess,
  isFormButton,
  isGeneric,
  isReplyLabel,
  canonicalKeys,
  chordEffect,
  pasteChord,
  powerItem,
  targetEffect,
  winChord,
} from "../step-effect/index.ts";
import { namesEntry } from "../written-entries.ts";
import { groupOfEffect } from "./groups.ts";
import { routineChord } from "./lower-confirm.ts";
import { returnIsRoutine } from "./routine-return.ts";
import type { ReturnField, StepPlace } from "./routine-return.ts";

export interface PlannedStepContext extends StepPlace {
  /** the step before this one */
  prev?: PlanStep | null | undefined;
  /** the read the plan was grounded on */
  observation?: { targets?: readonly ElementRecord[] | null } | null | undefined;
}

export function stepAsks(
  step: PlanStep | null | undefined,
  given: PlannedStepContext = {},
): AskVerdict | null {
  const known = knownApp(given.app);
  const ctx: Place = {
    ...given,
    app: known?.name ?? toText(given.app),
    bundle: given.bundle || known?.bundle,
  };
  switch (step?.verb) {
    case "click":
      return clickAsks(step, ctx);
    case "type":
      return typeAsks(step, ctx);
    case "press":
      return pressAsks(step, ctx);
    default:
      return null;
  }
}

type Place = PlannedStepContext & { app: string };

function clickAsks({ target, why }: PlanStep, ctx: Place): AskVerdict | null {
  const { app } = ctx;
  const label = toText(target);
  const role = roleOf(label, ctx);
  const item = powerItem(label, ctx);
  if (item) return confirm("power-item", { app, label, item, verb: "click" });
  // What names a payment gets this far only as an entry: the to-do "Buy milk".
  const isEntry =
    targetEffect({ label }).effect === "money" &&
    namesEntry(label, ctx.observation?.targets ?? [], ctx.bundle);
  const { effect: own, byName } = targetEffect({ label, role });
  if (own && byName)
    return confirm("effect", { app, label, effect: own, from: "dialog", verb: "click" });
  const control = consequentialControl(label, role);
  if (!isEntry && control.match && control.word !== null)
    return confirm("consequential-label", { app, label, word: control.word, verb: "click" });
  const note = consequentialLabel(why);
  if (note.match) return confirm("consequential-notes", { app, word: note.word, verb: "click" });
  if (isEntry) return null;
  const shown = ctx.observation?.targets ?? [];
  const files = shown.map((one) => toText(one.label));
  if (opensProgram({ label, place: ctx, isDouble: false, files }))
    return confirm("effect", { app, label, effect: "install", word: label, verb: "click" });
  if (isGeneric(label) && asksAccountAccess(ctx.url, shown))
    return confirm("effect", { app, label, effect: "grant", word: "access", verb: "click" });
  const placed = placedReadings(label, shown, ctx);
  const fx = placed.find(({ effect }) => groupOfEffect(effect)) ?? targetEffect({ label, role });
  const sendsAnswer = ctx.prev?.verb === "type" && isReplyLabel(label);
  const effect = sendsAnswer ? "out" : groupOfEffect(fx.effect);
  // On a page in which nothing was written, "Register" only opens a form.
  if (!effect && ctx.prev?.verb === "type" && isBrowser(ctx.bundle) && isFormButton(label))
    return confirm("effect", { app, label, effect: "out", word: "submit", verb: "click" });
  const said = { word: fx.word ?? "", ...(fx.byName && { from: "dialog" }) };
  return effect && confirm("effect", { app, label, effect, ...said, verb: "click" });
}

function typeAsks({ target, text }: PlanStep, ctx: Place): AskVerdict | null {
  const typed = toText(text);
  if (!/[\r\n]/u.test(typed)) return null;
  return returnIsRoutine(fieldOf(target, ctx), ctx.app, ctx)
    ? null
    : confirm("type-newline", { app: ctx.app, text: typed });
}

function pressAsks({ keys: raw }: PlanStep, ctx: Place): AskVerdict | null {
  const { app, prev, column } = ctx;
  const keys = gateSpec(raw, column);
  if (keys === null || winChord(keys)) return confirm("chord", { app, keys: keys ?? toText(raw) });

  const field = prev?.verb === "type" ? fieldOf(prev.target, ctx) : null;
  const key = canonicalKeys(keys, column).split("+").at(-1) ?? "";
  if (/^(?:return|enter)$/u.test(key)) {
    return keys === key && returnIsRoutine(field, app, ctx)
      ? null
      : confirm("submit-key", { app, keys, text: prev?.verb === "type" ? toText(prev.text) : "" });
  }
  const effect = groupOfEffect(chordEffect(keys, { ...ctx, focused: field }));
  if (key === "delete") {
    if (field && /^(?:alt\+)?delete$/u.test(canonicalKeys(keys, column))) return null;
    return effect ? confirm("effect", { app, keys, effect }) : confirm("delete-key", { app, keys });
  }
  // Space presses the focused element, which a plan cannot know.
  if (/^(?:shift\+)?space$/u.test(keys)) return confirm("key-uncovered", { app, keys: "space" });
  if (effect) return confirm("effect", { app, keys, effect });
  if (pasteChord(keys, column)) return confirm("chord", { app, keys });
  return /^(?:cmd|ctrl|alt)\+/u.test(keys) && !routineChord(keys, app)
    ? confirm("chord", { app, keys })
    : null;
}

/** Looks up the field that a step types into. Returns null when the step names none. */
function fieldOf(target: unknown, ctx: Place): ReturnField | null {
  const label = toText(target);
  if (label === "") return null;
  return { label, role: roleOf(label, ctx), bounds: elementOf(label, ctx)?.bounds };
}

const roleOf = (label: string, ctx: Place): string => toText(elementOf(label, ctx)?.role);

function elementOf(label: string, { observation }: Place): ElementRecord | undefined {
  const wanted = fold(label);
  return observation?.targets?.find((one) => fold(one.label) === wanted);
}
