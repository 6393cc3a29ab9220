/**
 * NAME     paste: checks pastes and text drops by the rules for typing
 * PURPOSE  A run pastes only what it copied itself, and never a secret.
 * SCOPE    Exports pasteDecision and dropOnField.
 * NOTES    The clipboard text is read for the check only and appears in no verdict.
 */
import { isSecureField } from "../element-roles.ts";
import { contentSecret, fieldSecret } from "../step-effect/index.ts";
import { isText } from "./roles.ts";
import { confirm, covered, deny } from "./types.ts";
import type { AxElement, TierContext, TierDetail, TierVerdict } from "./types.ts";

export function pasteDecision(
  ctx: TierContext,
  app: string,
  how: Pick<TierDetail, "verb" | "label" | "keys">,
): TierVerdict {
  if (ctx.clipboardOwned !== true) return deny("foreign-paste", { app });
  const focus = ctx.focused?.known === true ? ctx.focused : null;
  const field = fieldSecret(focus);
  if (field.secret) return deny(field.why, { app, word: field.word });
  const text = ctx.pasteText;
  const bundle = ctx.target?.bundle ?? "";
  const asked = { app, bundle, field: focus?.label ?? "", ...how };
  if (text === undefined) return confirm("paste", asked);
  const secret = contentSecret(text, [focus?.label, focus?.help, ctx.taskText]);
  if (secret.secret) return deny(secret.why, { app });
  if (!focus) return confirm("paste", asked);
  return /[\r\n]/u.test(text)
    ? confirm("type-newline", { app, text: "", bundle })
    : covered("paste-draft", { app });
}

export function dropOnField(
  to: AxElement | null | undefined,
  from: AxElement | null | undefined,
  ctx: TierContext,
  app: string,
): TierVerdict | null {
  if (!to || !(isText(to) || isSecureField(to))) return null;
  const field = fieldSecret(to);
  if (field.secret) return deny(field.why, { app, word: field.word });
  if (from && isSameElement(to, from)) return null;
  if (ctx.frameFresh === false) return deny("stale-frame", { app });
  const label = to.label ?? "";
  return confirm("paste", { app, verb: "drag", label, field: label });
}

/** True when both elements have the same role and frame. */
export function isSameElement(a: AxElement, b: AxElement): boolean {
  const [one, other] = [a.bounds, b.bounds];
  return (
    a.role === b.role &&
    !!one &&
    !!other &&
    one.x === other.x &&
    one.y === other.y &&
    one.w === other.w &&
    one.h === other.h
  );
}
