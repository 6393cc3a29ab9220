/**
 * NAME     helpers: what the section pages share
 */
import { valueAt } from "#page/lib/common/records.ts";
import type { EditorId } from "#page/lib/video-lane/edit-rules.ts";
import type { Held, Option, Spec, StudioContext } from "./contract.ts";

export const SUMMARY_MAX = 40;
export const NOT_HERE = "not in this version";

/** A row whose field the spec doesn't have yet is left out. */
export const hasField = (spec: Spec, path: string): boolean => valueAt(spec, path) !== undefined;

export const isOn = (spec: Spec, path: string): boolean => valueAt(spec, path) === true;

export function textAt(spec: Spec, path: string): string | null {
  const value = valueAt(spec, path);
  return typeof value === "string" ? value : null;
}

export const numberAt = (spec: Spec, path: string): number => Number(valueAt(spec, path)) || 0;

export function listAt(spec: Spec, path: string): unknown[] {
  const value = valueAt(spec, path);
  return Array.isArray(value) ? value : [];
}

export const isCaptionsOnly = (spec: Spec): boolean =>
  textAt(spec, "cut.scope") === "captions-only";

export function editorOf(spec: Spec, { editor }: StudioContext = {}): EditorId {
  const said = editor ?? textAt(spec, "editor");
  return said === "resolve" || said === "premiere" ? said : "finalcut";
}

export const computerOf = ({ editorOnly }: StudioContext): string =>
  editorOnly ? "this PC" : "this Mac";

/** No reason, nothing held. */
export function heldFor(why: string | null | undefined | false): Held | undefined {
  return why ? { why } : undefined;
}

/** The choices of a row, in order. */
export function choices(table: readonly (readonly [value: unknown, label: string])[]): Option[] {
  return table.map(([value, label]) => Object.freeze({ value, label }));
}

export const hasList = (spec: Spec, path: string): boolean => Array.isArray(valueAt(spec, path));

export function labelOf(options: readonly Option[], value: unknown): string | undefined {
  return options.find((option) => option.value === value)?.label;
}

/** Holds each choice that has a reason. */
export function holding(
  options: readonly Option[],
  whyNot: (value: unknown) => string | null | undefined | false,
): Option[] {
  return options.map((option) => ({ ...option, held: heldFor(whyNot(option.value)) }));
}

/** The names that the main process's file panel took. */
export function namesOf(names: readonly unknown[] | undefined): string[] {
  return (names ?? []).filter((name): name is string => typeof name === "string" && name !== "");
}
