/**
 * NAME     audit-record: the fields that the screen-control log may hold
 * PURPOSE  A record is rebuilt from this list alone, so the log can never hold what the user or the screen said.
 * SCOPE    sanitizeRecord; pure
 * NOTES    A field that is missing or not of its form is left out.
 */
import { isNumber, isRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { typesCharacter } from "../key-parser.ts";
import { READ_SHAPES } from "../scene-evidence/index.ts";

type Form = (value: unknown) => string | number | boolean | object | undefined;

const text =
  (max: number): Form =>
  (value) =>
    typeof value === "string" && value !== ""
      ? cutText(value.replace(/[\p{Cc}\p{Cf}]/gu, " "), max)
      : undefined;
const whole: Form = (value) => (Number.isInteger(value) ? Number(value) : undefined);
const upTo =
  (max: number): Form =>
  (value) =>
    Number.isInteger(value) && Number(value) >= 0 && Number(value) <= max
      ? Number(value)
      : undefined;
const oneOf =
  (words: readonly string[]): Form =>
  (value) =>
    words.find((word) => word === value);
const yesOrNo: Form = (value) => (typeof value === "boolean" ? value : undefined);

/** Coordinates are rounded to hundredths. */
const point: Form = (value) => {
  if (typeof value !== "object" || value === null) return undefined;
  const read = (name: string) => {
    const coordinate: unknown = Reflect.get(value, name);
    return isNumber(coordinate) ? { [name]: Math.round(coordinate * 100) / 100 } : {};
  };
  return { ...read("x"), ...read("y") };
};

const TYPES = ["start", "model", "action", "end"] as const;

const keys: Form = (value) => {
  if (typeof value !== "string" || value === "") return undefined;
  return typesCharacter(value) ? "char" : text(40)(value);
};

const shape = oneOf([...READ_SHAPES, "unread"]);

/** In the order in which they are written. */
const FIELDS: readonly (readonly [name: string, form: Form])[] = [
  ["type", (value) => TYPES.find((type) => type === value) ?? "action"],
  ["at", text(40)],
  ["run", text(64)],
  ["app", text(60)],
  ["pid", whole],
  ["display", (value) => text(40)(toText(value))],
  ["model", text(40)],
  ["effort", text(12)],
  ["member", text(24)],
  ["verb", text(24)],
  ["point_img", point],
  ["point_dip", point],
  ["keys", keys],
  ["text_chars", whole],
  ["text_from_task", yesOrNo],
  ["read", shape],
  ["read_now", shape],
  ["kept", oneOf(["whole", "part", "none"])],
  ["kept_w", upTo(20_000)],
  ["kept_h", upTo(20_000)],
  ["kept_pct", upTo(100)],
  ["kept_others", upTo(100)],
  ["kept_ours", upTo(100)],
  ["kept_n", upTo(999)],
  ["through", oneOf(["notice"])],
  ["tier", text(12)],
  ["why", text(40)],
  ["decision", text(16)],
  ["result", text(40)],
  ["stop", text(24)],
  ["outcome", text(16)],
  ["reason", text(60)],
  ["images", whole],
  ["actions", whole],
  ["turns", whole],
  ["tokens_in", whole],
  ["tokens_out", whole],
  ["cache_read", whole],
  ["cache_write", whole],
  ["surface_owner", text(60)],
  ["surface_layer", whole],
  ["surface_w", whole],
  ["surface_h", whole],
];

export function sanitizeRecord(record: unknown): UnknownRecord {
  const given = isRecord(record) ? record : {};
  const fields = FIELDS.map(([name, form]) => [name, form(given[name])] as const);
  return Object.fromEntries(fields.filter(([, value]) => value !== undefined));
}
