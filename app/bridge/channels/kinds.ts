/**
 * NAME     kinds: the three kinds of channel between a page and the main process
 * PURPOSE  One line of a table states a channel's kind, its bridge member, its types and who may
 *          use it.
 * SCOPE    request, message, toMain … toExport, for the tables beside this file
 * NOTES    The type parameters exist only at compile time; an entry holds only strings.
 */

/**
 * Which frames may send: the main window; `app`, the main window and the overlays; or one specific
 * window.
 */
export type Sender = "main" | "app" | "panel" | "studio";
/** Which page receives a push. */
export type PushTarget = "main" | "overlays" | "panel" | "studio" | "export";

/** A request from a page, with a response from the main process. */
export interface Request<Args extends unknown[], Answer> {
  readonly kind: "request";
  readonly member: string;
  readonly from: Sender;
  readonly types?: (...args: Args) => Answer;
}
/** A one-way message from a page. */
export interface Message<Args extends unknown[]> {
  readonly kind: "message";
  readonly member: string;
  readonly from: Sender;
  readonly types?: (...args: Args) => void;
}
/** A message from the main process to a page. */
export interface Push<Payload, To extends PushTarget = PushTarget> {
  readonly kind: "push";
  readonly member: string;
  readonly to: To;
  readonly types?: (payload: Payload) => void;
}

/* @__NO_SIDE_EFFECTS__ */
export function request<Args extends unknown[] = [], Answer = unknown>(
  member: string,
  from: Sender = "main",
): Request<Args, Answer> {
  return { kind: "request", member, from };
}

/* @__NO_SIDE_EFFECTS__ */
export function message<Args extends unknown[] = []>(
  member: string,
  from: Sender = "main",
): Message<Args> {
  return { kind: "message", member, from };
}

/** Without a type the payload is `unknown`; `toMain<void>()` carries none. */
/* @__NO_SIDE_EFFECTS__ */
export function toMain<Payload = unknown>(member = "ov.on"): Push<Payload, "main"> {
  return { kind: "push", member, to: "main" };
}
/* @__NO_SIDE_EFFECTS__ */
export function toOverlays<Payload = unknown>(): Push<Payload, "overlays"> {
  return { kind: "push", member: "ov.on", to: "overlays" };
}
/* @__NO_SIDE_EFFECTS__ */
export function toPanel<Payload = unknown>(member: string): Push<Payload, "panel"> {
  return { kind: "push", member, to: "panel" };
}
/* @__NO_SIDE_EFFECTS__ */
export function toStudio<Payload = unknown>(member: string): Push<Payload, "studio"> {
  return { kind: "push", member, to: "studio" };
}
/* @__NO_SIDE_EFFECTS__ */
export function toExport<Payload = unknown>(member: string): Push<Payload, "export"> {
  return { kind: "push", member, to: "export" };
}
