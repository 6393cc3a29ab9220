/**
 * NAME     form-fill: turns one spoken request into values for the fields of a form
 * PURPOSE  "Set the first name to Sam and set the last name to Brook" fills two fields, and never a secret one.
 * SCOPE    parseFormFill, resolveFormFields and buildFormFillPlan; pure. The plan goes to the plan runner.
 */
import type { AxFrontTarget } from "#main/screen/ax/reader/types.ts";
import type { PlanStep } from "./plan-step.ts";

/** A password field has another role. */
const EDITABLE_ROLES: ReadonlySet<string> = new Set([
  "AXTextField",
  "AXTextArea",
  "AXComboBox",
  "AXSearchField",
]);
const SENSITIVE =
  /pass\s?word|passcode|security code|social security|card\s?number|\b(?:secret|cvv|ssn|pin)\b/i;

export interface Assignment {
  field: string;
  value: string;
}

export type ResolvedField = Assignment &
  (
    | { grounded: true; target: string; role: string; match: "exact" | "fuzzy" }
    | { grounded: false; reason: "no-field" | "sensitive-field" | "field-not-found" }
  );

export interface FormFillPlan {
  steps: PlanStep[];
  filled: (Assignment & { target: string })[];
  refused: (Assignment & { reason: string })[];
}

// ---- the words ------------------------------------------------------------------------------------------------------

/** Not before "type" or "write", which stand within a request: "in the city field, type Paris". */
const SPLIT_RE =
  /\s*;\s*|\n|\s*,\s*(?=(?:and )?(?:set|fill|put|enter)\b)|\s+and\s+(?=(?:set|fill|put|enter)\b)/i;

const FORMS: readonly RegExp[] = [
  /^(?:set|fill|put|enter)\s+(?:the\s+)?(?<field>.+?)(?:\s+field)?\s+(?:to|with|as)\s+(?<value>.+)$/is,
  /^in(?:to)?\s+(?:the\s+)?(?<field>.+?)\s+field\s*,?\s*(?:type|enter|put|write)\s+(?<value>.+)$/is,
  /^(?:type|write|enter)\s+(?<value>.+?)\s+in(?:to)?\s+(?:the\s+)?(?<field>.+)\s+field$/is,
  /^(?<field>[^:]+?)\s*:\s*(?<value>.+)$/s,
];

export function parseFormFill(
  utterance: string,
): { ok: true; assignments: Assignment[] } | { ok: false; reason: "empty" | "no-assignments" } {
  const words = utterance.trim();
  if (!words) return { ok: false, reason: "empty" };
  const assignments = words.split(SPLIT_RE).flatMap((part) => {
    const segment = part.trim().replace(/^and\s+/i, "");
    const groups = FORMS.map((form) => form.exec(segment)?.groups).find(Boolean);
    const field = cleanField(groups?.["field"] ?? "");
    const value = (groups?.["value"] ?? "").trim();
    return field && value ? [{ field, value }] : [];
  });
  return assignments.length > 0
    ? { ok: true, assignments }
    : { ok: false, reason: "no-assignments" };
}

const cleanField = (name: string): string =>
  name
    .trim()
    .replace(/^["'`]|["'`]$/g, "")
    .replace(/\s+field$/i, "")
    .replace(/[.,;:]+$/, "")
    .trim();

// ---- the fields -----------------------------------------------------------------------------------------------------

type Target = Pick<AxFrontTarget, "label" | "role" | "bounds" | "enabled">;

export function resolveFormFields(
  assignments: readonly Assignment[],
  targets: readonly Target[],
): ResolvedField[] {
  const fields = targets.filter(
    ({ label, role, bounds, enabled }) =>
      bounds &&
      enabled &&
      EDITABLE_ROLES.has(role) &&
      label.trim() !== "" &&
      !SENSITIVE.test(label),
  );
  return assignments.map((assignment) => {
    const wanted = assignment.field.trim().toLowerCase();
    const no = (reason: "no-field" | "sensitive-field" | "field-not-found") =>
      ({ ...assignment, grounded: false, reason }) as const;
    if (!wanted) return no("no-field");
    if (SENSITIVE.test(wanted)) return no("sensitive-field");
    const named = (label: string) => label.trim().toLowerCase();
    const exact = fields.find(({ label }) => named(label) === wanted);
    const found =
      exact ??
      fields.find(({ label }) => named(label).includes(wanted) || wanted.includes(named(label)));
    if (!found) return no("field-not-found");
    const { label: target, role } = found;
    return { ...assignment, grounded: true, target, role, match: exact ? "exact" : "fuzzy" };
  });
}

export function buildFormFillPlan(resolved: readonly ResolvedField[]): FormFillPlan {
  const plan: FormFillPlan = { steps: [], filled: [], refused: [] };
  for (const one of resolved) {
    const { field, value } = one;
    if (!one.grounded) {
      plan.refused.push({ field, value, reason: one.reason });
      continue;
    }
    const { target, role: targetRole } = one;
    plan.steps.push(
      { verb: "click", target, targetRole, why: `focus ${field} field` },
      { verb: "type", text: value, target },
    );
    plan.filled.push({ field, target, value });
  }
  return plan;
}
