/**
 * NAME     coerce: coerces page arguments to the shapes that may cross the bridge
 * PURPOSE  Consent must be exactly true, strings are capped, and records keep only their named
 *          fields.
 * SCOPE    one function for each shape, used by every bridge member; none throws
 * NOTES    The main process validates everything again.
 */
export type Coerce<T> = (value: unknown) => T;

const ID_MAX = 512;
const LINE_MAX = 4_096;
/** The clipboard's limit, far above anything typed by hand. */
const TEXT_MAX = 4_194_304;
const LIST_MAX = 10_000;

export const asIs: Coerce<unknown> = (value) => value;

/** Only exactly `true` counts as consent. */
export const yes: Coerce<boolean> = (value) => value === true;

/** Always returns a string; empty for invalid input. */
export function text(max: number): Coerce<string> {
  return (value) => (typeof value === "string" ? value : plain(value)).slice(0, max);
}
export const id = text(ID_MAX);
export const line = text(LINE_MAX);
export const longText = text(TEXT_MAX);

/** Returns a capped string, or undefined. */
export function maybeText(max = LINE_MAX): Coerce<string | undefined> {
  return (value) => (typeof value === "string" ? value.slice(0, max) : undefined);
}

export const idOrNull: Coerce<string | null> = (value) =>
  typeof value === "string" ? value.slice(0, ID_MAX) : null;

/** Returns NaN for invalid input. */
export const number: Coerce<number> = (value) =>
  typeof value === "number" || typeof value === "string" ? Number(value) : Number.NaN;
export const numberOrZero: Coerce<number> = (value) => number(value) || 0;
export const maybeNumber: Coerce<number | undefined> = (value) =>
  typeof value === "number" && Number.isFinite(value) ? value : undefined;
export const maybeWhole: Coerce<number | undefined> = (value) =>
  typeof value === "number" && Number.isInteger(value) ? value : undefined;

export const texts: Coerce<string[]> = (value) =>
  Array.isArray(value) ? value.slice(0, LIST_MAX).map(line) : [];
export const maybeTexts: Coerce<string[] | undefined> = (value) =>
  Array.isArray(value) ? texts(value) : undefined;
export const maybeList: Coerce<unknown[] | undefined> = (value) =>
  Array.isArray(value) ? value : undefined;

/** Copies a record's own fields. An array or any other value gives an empty record. */
export const anyRecord: Coerce<Record<string, unknown>> = (value) =>
  isRecord(value) ? { ...value } : {};

/** Keeps only the named fields, omitting those that coerce to undefined. */
export function record<F extends Fields>(fields: F): Coerce<Built<F>>;
export function record(fields: Fields): Coerce<object> {
  const each = Object.entries(fields);
  return (value) => {
    const from = isRecord(value) ? value : {};
    return Object.fromEntries(
      each
        .map(([name, check]) => [name, check(Object.hasOwn(from, name) ? from[name] : undefined)])
        .filter(([, checked]) => checked !== undefined),
    );
  };
}
type Fields = Record<string, Coerce<unknown>>;
type MayBeAbsent<T> = unknown extends T ? false : undefined extends T ? true : false;
type Built<F extends Fields> = {
  [K in keyof F as MayBeAbsent<ReturnType<F[K]>> extends true ? never : K]: ReturnType<F[K]>;
} & {
  [K in keyof F as MayBeAbsent<ReturnType<F[K]>> extends true ? K : never]?: Exclude<
    ReturnType<F[K]>,
    undefined
  >;
};

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

function plain(value: unknown): string {
  return typeof value === "number" ? String(value) : "";
}
