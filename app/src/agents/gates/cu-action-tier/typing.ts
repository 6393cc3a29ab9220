/**
 * NAME     typing: rates typed text
 * PURPOSE  Text is sent as key presses, so it is judged by the field that receives it and by any control it could
 *          press.
 * SCOPE    Exports tierType and fromTask.
 */
import { toText } from "#main/shared/values.ts";
import { isSecureField } from "../element-roles.ts";
import { typingNeedsYou } from "../needs-you/index.ts";
import { fold } from "../step-effect/fold.ts";
import {
  chordEffect,
  contentSecret,
  fieldSecret,
  returnEffect,
  targetEffect,
} from "../step-effect/index.ts";
import { axTarget, effectDecision } from "./effect-decision.ts";
import type { Effect } from "../step-effect/index.ts";
import { returnInPlace } from "./return-in-place.ts";
import { hasRole, isText, PRESSED_ROLES } from "./roles.ts";
import { confirm, covered, deny } from "./types.ts";
import type { FocusedRecord, ProposedAction, TierContext, TierVerdict } from "./types.ts";

export function tierType(action: ProposedAction, ctx: TierContext): TierVerdict {
  const app = ctx.target?.app ?? "";
  const text = toText(action.text).replace(/\r\n?/gu, "\n");
  const focus = ctx.focused?.known === true ? ctx.focused : null;
  if (isSecureField(ctx.focused)) return deny("secure-field", { app });
  if (ctx.secureInput === true) return deny("secure-input", { app });
  const secret = secretTyping(text, focus, ctx, app);
  if (secret) return secret;

  const shortcut = shortcutEffect(text, focus, ctx);
  if (!focus) {
    if (ctx.moneyContext) return deny("money", { app, word: "price", from: "context" });
    if (shortcut) return confirm("effect", { app, effect: shortcut, verb: "type" });
    const bundle = ctx.target?.bundle ?? "";
    return confirm("focus-unknown", {
      app,
      text,
      bundle,
      ...(ctx.sceneUnread && { unread: true }),
    });
  }
  if (hasRole(focus, PRESSED_ROLES)) {
    // a space in the text presses the control
    const fx = targetEffect(axTarget(focus, ctx));
    const named = { label: focus.label ?? "", verb: "type", presses: true } as const;
    return (
      effectDecision(fx, ctx, named) ?? confirm("type-uncovered", { app, text, nowhere: true })
    );
  }
  if (shortcut) return confirm("effect", { app, effect: shortcut, verb: "type" });
  if (text.includes("\n")) return typeLines(text, focus, ctx, app);
  return isText(focus) && fromTask(text, ctx.taskText)
    ? covered("task-words", { app })
    : confirm("type-uncovered", { app, text });
}

/**
 * Outside a text field, a typed sign is the page's shortcut: "#" deletes the open mail. When the focus is unknown, only a
 * sign by itself counts, since most texts go into a field.
 */
function shortcutEffect(
  text: string,
  focused: FocusedRecord | null,
  { target, url, column }: TierContext,
): Effect | null {
  const typed = text.trim();
  if (isText(focused) || (!focused && typed.length > 1)) return null;
  const signs = new Set(typed.match(/[^\p{L}\p{M}\p{N}\s]/gu));
  const place = { bundle: target?.bundle, url, column, focused };
  return [...signs].map((sign) => chordEffect(sign, place)).find((effect) => effect) ?? null;
}

function secretTyping(
  text: string,
  focus: FocusedRecord | null,
  ctx: TierContext,
  app: string,
): TierVerdict | null {
  const words = [ctx.taskText, ctx.turnNotes];
  const yours = typingNeedsYou({
    text,
    field: focus,
    context: words,
    fromScreen: ctx.typesSecret,
  });
  if (yours.needsYou) {
    const { word, kind } = yours.detail;
    return deny(yours.why, {
      app,
      ...(word !== undefined && { word }),
      ...(kind !== undefined && { kind }),
    });
  }
  const field = fieldSecret(focus);
  if (field.secret) return deny(field.why, { app, word: field.word });
  const content = contentSecret(text, [focus?.label, focus?.help, ctx.taskText]);
  return content.secret ? deny(content.why, { app }) : null;
}

/** A line break acts as Return. */
function typeLines(text: string, focus: FocusedRecord, ctx: TierContext, app: string): TierVerdict {
  const bundle = ctx.target?.bundle ?? "";
  const place = { keys: "return", bundle, url: ctx.url, column: ctx.column };
  if (returnEffect(focus, place) === "out")
    return confirm("effect", { app, effect: "out", word: "return", verb: "type" });
  const isOneLine = text.indexOf("\n") === text.length - 1;
  const inPlace = isOneLine ? returnInPlace(focus, ctx, "return", true) : null;
  return inPlace ? covered(inPlace, { app }) : confirm("type-newline", { app, text, bundle });
}

/** True when the text is at least three characters and appears in the task as whole words. */
export function fromTask(text: unknown, task: unknown): boolean {
  const words = fold(text);
  const said = fold(task);
  if (words.length < 3) return false;
  for (let at = said.indexOf(words); at >= 0; at = said.indexOf(words, at + 1)) {
    const before = said.slice(Math.max(0, at - 2), at);
    const after = said.slice(at + words.length);
    if (!/[\p{L}\p{N}\p{M}]$/u.test(before) && !/^[\p{L}\p{N}\p{M}]/u.test(after)) return true;
  }
  return false;
}
