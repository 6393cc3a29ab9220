/**
 * NAME     paste: pasting, and dropping words onto a field, checked as typing them would be
 * PURPOSE  only what this run copied is pasted, and no secret among it
 * SCOPE    pasteDecision, dropOnField
 * NOTES    the clipboard's words are read for the check alone, and are in no verdict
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
  if (text === undefined) return confirm("paste", { app, field: focus?.label ?? "", ...how });
  const secret = contentSecret(text, [focus?.label, focus?.help, ctx.taskText]);
  if (secret.secret) return deny(secret.why, { app });
  if (!focus) return confirm("paste", { app, field: "", ...how });
  return /[\r\n]/u.test(text)
    ? confirm("type-newline", { app, text: "", bundle: ctx.target?.bundle ?? "" })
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

/** The same role in the same frame. */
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
