/**
 * NAME     focus: what has the keyboard, and what typing did there
 * PURPOSE  Keys act on the focused element. A field that is slow to show a text must not be typed into twice.
 * SCOPE    focusedFrom, fieldShows, selectsLarge; pure
 */
import { isSecureField, TEXT_ROLES } from "#main/agents/gates/element-roles.ts";
import { type AxTarget, READ_VALUE_MAX, type SceneRecord } from "#main/screen/ax/reader/types.ts";
import { gateSpec } from "../key-parser.ts";

export type FocusSummary =
  | { known: false }
  | ({ known: true } & Pick<AxTarget, "role" | "subrole" | "label" | "help" | "value">);

export function focusedFrom(
  scene: Pick<SceneRecord, "pid" | "granted" | "targets"> | null | undefined,
  pid: number,
): FocusSummary {
  const focused =
    scene?.granted && scene.pid === pid ? scene.targets.find((target) => target.focused) : null;
  if (!focused) return { known: false };
  const { role, subrole, label, help, value } = focused;
  return { known: true, role, subrole, label, help, value };
}

/** Looks for the last typed line only. Returns null if that cannot be told. */
export function fieldShows(focus: FocusSummary, typed: string): boolean | null {
  if (!focus.known || !TEXT_ROLES.has(focus.role) || isSecureField(focus)) return null;
  const line = typed.split("\n").map(normalize).findLast(Boolean);
  // The reader may have cut a value of this length.
  if (!line || focus.value.length >= READ_VALUE_MAX - 2) return null;
  return normalize(focus.value).includes(line);
}

/** Apps capitalize, and replace quotes and dashes while the user types. */
function normalize(text: string): string {
  return text
    .normalize("NFKC")
    .replace(/[‘’‚‛′]/gu, "'")
    .replace(/[“”„‟″«»]/gu, '"')
    .replace(/[‐-―−]+|--+/gu, "-")
    .replace(/\s+/gu, " ")
    .trim()
    .toLowerCase();
}

const FAR_WITH_COMMAND: ReadonlySet<string | undefined> = new Set(["up", "down", "home", "end"]);
const FAR: ReadonlySet<string | undefined> = new Set(["pageup", "pagedown"]);

/** True for keys that select far more than a word or a line. */
export function selectsLarge(keys: unknown): boolean {
  const spec = gateSpec(keys);
  if (spec === "cmd+a") return true;
  const parts = spec?.split("+") ?? [];
  if (!parts.includes("shift")) return false;
  const key = parts.at(-1);
  return FAR.has(key) || (parts.includes("cmd") && FAR_WITH_COMMAND.has(key));
}
