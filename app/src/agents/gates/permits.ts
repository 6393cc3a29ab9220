/**
 * NAME     permits: the permission checkboxes on a long job's card
 */
export const PERMITS = ["type", "submit", "send", "delete"] as const;
export type Permit = (typeof PERMITS)[number];

export const PERMIT_LABELS: Readonly<Record<Permit, string>> = {
  type: "Type what it reads",
  submit: "Submit forms",
  send: "Send and post",
  delete: "Delete",
};
