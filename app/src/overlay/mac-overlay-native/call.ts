/**
 * NAME     call: wraps calls into the native overlay addon
 * PURPOSE  The addon silently coerces its arguments, so they are validated here. Its exceptions are caught.
 * SCOPE    Exports askAddon and passOn for drawing, askPanel, tellPanel and readPanel for the panels, and shared
 *          checks.
 */
import { errorMessage } from "#main/shared/errors.ts";
import { isNumber, isRecord } from "#main/shared/values.ts";

export interface Addon {
  isMac: boolean;
  /** Null when it did not load. */
  addon: object | null;
}
/** `error` is one of our codes, one of the addon's, or the message of what it threw. */
export type Drawn<Fields extends object = object> =
  | ({ ok: true } & Partial<Fields>)
  | { ok: false; error?: string };
/** A condition and its error code. The first one that fails is returned. */
export type Check = readonly [holds: boolean, error: string];

/** `mayLack`: an older addon does not have this operation. */
export function askAddon<Fields extends object>(
  { isMac, addon }: Addon,
  operation: string,
  call: {
    checks?: readonly Check[];
    args?: readonly unknown[];
    fallback: string;
    mayLack?: boolean;
  },
): Drawn<Fields> {
  if (!isMac) return { ok: false, error: "not-macos" };
  const failed = call.checks?.find(([holds]) => !holds);
  if (failed) return { ok: false, error: failed[1] };
  if (!addon || (call.mayLack && !has(addon, operation))) return { ok: false, error: "no-addon" };
  try {
    const answer = run(addon, operation, call.args);
    return isDrawn<Fields>(answer) ? answer : { ok: Boolean(answer) };
  } catch (error) {
    return { ok: false, error: errorMessage(error) || call.fallback };
  }
}

interface PanelCall {
  checks?: readonly Check[];
  args?: readonly unknown[];
}

/** For panels and their controls: a missing addon is reported before an invalid argument. */
export function askPanel<Fields extends object>(
  addon: Addon,
  operation: string,
  call: PanelCall & { fallback: string },
): Drawn<Fields> {
  const isThere = addon.addon !== null && has(addon.addon, operation);
  if (addon.isMac && !isThere) return { ok: false, error: "no-addon" };
  return askAddon<Fields>(addon, operation, call);
}

/** Returns success or failure. Without the addon there is nothing to destroy, which counts as success. */
export function tellPanel(
  { isMac, addon }: Addon,
  operation: string,
  { checks = [], args, takesDown = false }: PanelCall & { takesDown?: boolean } = {},
): boolean {
  if (!isMac || !addon || !has(addon, operation)) return takesDown;
  if (!checks.every(([holds]) => holds)) return false;
  try {
    return Boolean(run(addon, operation, args));
  } catch {
    return false;
  }
}

/** Reads the value of a field or control. Anything but a record is a failure. */
export function readPanel<Fields extends object>(
  { isMac, addon }: Addon,
  operation: string,
  { checks = [], args }: PanelCall = {},
): Drawn<Fields> {
  if (!isMac || !addon || !has(addon, operation)) return { ok: false, error: "no-addon" };
  const failed = checks.find(([holds]) => !holds);
  if (failed) return { ok: false, error: failed[1] };
  try {
    const answer = run(addon, operation, args);
    return isDrawn<Fields>(answer) ? answer : { ok: false, error: "get-failed" };
  } catch (error) {
    return { ok: false, error: errorMessage(error) || "get-failed" };
  }
}

/** Returns the addon's result unchecked. */
export function passOn(
  { addon }: Addon,
  operation: string,
  args: readonly unknown[],
  { missing, failed }: { missing: unknown; failed: unknown },
): unknown {
  if (!addon) return missing;
  try {
    return run(addon, operation, args);
  } catch {
    return failed;
  }
}

/** Omits a missing argument rather than passing it: older addons expect a fixed argument count. */
export function optional(value: unknown): readonly unknown[] {
  return value === undefined || value === null ? [] : [value];
}
export const isSize = (value: unknown): boolean => isNumber(value) && value > 0;
export const isFlag = (value: unknown): value is boolean => typeof value === "boolean";
export const isText = (value: unknown): value is string => typeof value === "string";
export const isId = (value: unknown): boolean => isText(value) && value !== "";

/** Red, green, blue and alpha, each from 0 to 255. */
export function isColor(value: unknown): boolean {
  return (
    Array.isArray(value) &&
    value.length === 4 &&
    value.every((part) => isNumber(part) && part >= 0 && part <= 255)
  );
}

function has(addon: object, operation: string): boolean {
  return typeof Reflect.get(addon, operation) === "function";
}

function run(addon: object, operation: string, args: readonly unknown[] = []): unknown {
  const call: unknown = Reflect.get(addon, operation);
  if (typeof call !== "function") throw new Error(`the addon has no ${operation}`);
  return Reflect.apply(call, addon, args);
}

function isDrawn<Fields extends object>(answer: unknown): answer is Drawn<Fields> {
  return isRecord(answer);
}
