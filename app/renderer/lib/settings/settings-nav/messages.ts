/**
 * NAME     messages: decides where the Settings window shows a message
 * PURPOSE  A short message fades in the header; one that needs reading or an action stays in the notice row.
 * SCOPE    Pure: statusRoute and statusTargetId.
 */
export const STATUS_LINE_MAX = 60;

export interface StatusMessage {
  message?: string;
  tone?: string | null;
  sticky?: boolean;
  action?: unknown;
}

export function statusTargetId(doc: Pick<Document, "getElementById">): "set-status" | "status" {
  return doc.getElementById("set-status") ? "set-status" : "status";
}

export function statusRoute({ message = "", tone, sticky, action }: StatusMessage = {}):
  | "notice"
  | "line" {
  const mustStay = tone === "error" || (tone === "warning" && sticky) || Boolean(action);
  return mustStay || message.length > STATUS_LINE_MAX ? "notice" : "line";
}
