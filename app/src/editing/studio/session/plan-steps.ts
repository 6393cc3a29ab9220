/**
 * NAME     plan-steps: what every change of an open plan shares
 */
import type { EditSpec } from "#main/jobs/edit-spec/index.ts";
import { CLOSED, type OpenEdit, refused, type Studio } from "./types.ts";

/** An edit that was made is changed in words or on its timeline. */
const MADE = refused("made-edit");

/** Runs a step on the open plan. */
export function onPlan<T>(studio: Studio, step: (edit: OpenEdit) => T): T | typeof CLOSED {
  const { open } = studio;
  if (!open) return CLOSED;
  return open.made ? MADE : step(open);
}

export function keepSpec(studio: Studio, edit: OpenEdit, spec: EditSpec): void {
  edit.spec = spec;
  noteChange(studio, edit);
}

/** The plan's card would start the edit without the change, so it leaves until there is a new price. */
export function noteChange({ deps }: Studio, edit: OpenEdit): void {
  edit.seq += 1;
  deps.lane.setAside(edit.runId);
  if (edit.price.state === "priced") edit.price = { ...edit.price, state: "stale" };
}
