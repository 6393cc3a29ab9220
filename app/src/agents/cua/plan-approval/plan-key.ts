/**
 * NAME     plan-key: identifies a task together with its exact plan
 * PURPOSE  An approval holds for the plan that the user read, and for no other.
 * SCOPE    planKey
 */
import { isRecord, sha256 } from "#main/shared/values.ts";

export function planKey(task: unknown, plan: unknown): string {
  const words = typeof task === "string" ? task.trim() : "";
  return sha256(`${words}\n${canonical(Array.isArray(plan) ? plan : [])}`);
}

/** JSON in which a record's fields have no order, and a null one is absent, as after a page has read the plan. */
function canonical(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonical).join(",")}]`;
  if (!isRecord(value)) return JSON.stringify(value) ?? "null";
  const fields = Object.keys(value)
    .filter((name) => (value[name] ?? null) !== null)
    .sort()
    .map((name) => `${JSON.stringify(name)}:${canonical(value[name])}`);
  return `{${fields.join(",")}}`;
}
