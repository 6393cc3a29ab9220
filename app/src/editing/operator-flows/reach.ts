/**
 * NAME     reach: how a menu command of an editor is reached with the keyboard
 * PURPOSE  Only a command that the live menus have shown is ever pressed.
 */
import { menuSeenRecently } from "#main/editing/catalog/record/index.ts";
import { KEYSPEC_RE } from "#main/editing/catalog/record/key-chords.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import { HELP_SEARCH_KEYS, keyPressable, slashProven } from "./helper-keys.ts";
import {
  CTRL_RE,
  type FlowContext,
  type FlowRefusal,
  type FlowStep,
  press,
  refuse,
  type,
  wait,
} from "./steps.ts";

const SEARCH_SETTLE_MS = 800;

export function commandIn({ catalog }: FlowContext, id: string): UnknownRecord | null {
  const commands =
    isRecord(catalog) && Array.isArray(catalog["commands"]) ? catalog["commands"] : [];
  return (
    commands.find(
      (command): command is UnknownRecord => isRecord(command) && command["id"] === id,
    ) ?? null
  );
}

/** What to type into the Help menu's search, or null when the title can't be searched for. */
export function menuSearchText(leaf: unknown): string | null {
  if (typeof leaf !== "string") return null;
  const title = leaf
    .normalize("NFC")
    .replace(/(?:…|\.{3})\s*$/u, "")
    .replace(/\s+/gu, " ")
    .trim();
  return /^[\p{L}\p{N}][\p{L}\p{N} .'&-]{0,59}$/u.test(title) ? title : null;
}

export interface LiveCommand {
  menu: string[];
  search: string;
  keys: string | null;
}

const chordOf = (keys: unknown): string | null =>
  typeof keys === "string" && KEYSPEC_RE.test(keys) ? keys : null;
const textsIn = (path: unknown): string[] =>
  (Array.isArray(path) ? path : []).filter((part): part is string => typeof part === "string");

export function liveCommand(command: unknown): LiveCommand | null {
  if (!isRecord(command)) return null;
  const { verified, enabled, menu, keys } = command;
  const how = isRecord(verified) ? verified["how"] : verified;
  if (how !== "ax-menu" || enabled === false) return null;
  const path = textsIn(menu);
  const search = menuSearchText(path.at(-1));
  return path.length > 1 && search ? { menu: path, search, keys: chordOf(keys) } : null;
}

/** The stricter form: the menus must have been read within 30 days. */
export function seenCommand(
  command: unknown,
  now: number,
): { ok: true; menu: string[]; keys: string | null } | FlowRefusal {
  if (!isRecord(command)) return refuse("command-unverified");
  const { verified, enabled, menu, keys } = command;
  const isSeen =
    isRecord(verified) && verified["how"] === "ax-menu" && menuSeenRecently(verified["at"], now);
  if (!isSeen) return refuse("command-unverified");
  if (enabled === false) return refuse("command-disabled");
  const path = textsIn(menu).filter((part) => part && !CTRL_RE.test(part));
  return path.length > 1
    ? { ok: true, menu: path, keys: chordOf(keys) }
    : refuse("command-unverified");
}

/** By its own chord, else through the Help menu's search. Null when neither can be pressed. */
export function reach(
  { search, menu, keys }: LiveCommand,
  { caps }: FlowContext,
  { words, lands }: { words: string; lands?: string },
): { route: "own-key" | "help-search"; steps: FlowStep[] } | null {
  if (keyPressable(keys, caps)) return { route: "own-key", steps: [press(keys, words, lands)] };
  if (!slashProven(caps)) return null;
  return {
    route: "help-search",
    steps: [
      press(HELP_SEARCH_KEYS, "Open the Help menu and its search"),
      type(search, `Search the menus for ${menu.at(-1) ?? search}`),
      wait(SEARCH_SETTLE_MS, "Let the search find the menu item"),
      press("return", words, lands),
    ],
  };
}
