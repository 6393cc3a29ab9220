/**
 * NAME     shortcut-rows: the rows of the Shortcuts page
 * PURPOSE  Turns the live key bindings and hold switches into key caps and states.
 * SCOPE    Pure: shortcutRows, and the caps and `aria-keyshortcuts` value of an accelerator.
 */
import type { StoredSettings } from "#bridge/types/settings.ts";
import { type Face, PlatformFace } from "../../words/platform-face.ts";

/**
 * Partial, and shortcutRows also takes null, so the rows can be built before anything is stored:
 * holds then read as off, keys as unbound.
 */
type ShortcutSettings = Partial<
  Pick<StoredSettings, "keybindings" | "talk" | "markHold" | "dictationHold">
>;
type Accelerator = string | null | undefined;

/**
 * Either a key, looked up in keybindings, or a hold with its own isOn test. toRow and the filter
 * in shortcutRows tell them apart by the presence of hold, so a key row must not carry that field.
 */
type RowSpec = { id: string; label: string; desc?: string } & (
  | { key: string }
  | { hold: readonly string[]; isOn: (settings: ShortcutSettings) => boolean }
);

export interface ShortcutRow {
  id: string;
  label: string;
  desc: string;
  hold: boolean;
  tap: boolean;
  caps: string[];
  /**
   * Hold rows are on or off, key rows on or unbound.
   */
  state: "on" | "off" | "unbound";
}

/**
 * Groups and rows keep this order in the result. shortcutRows puts its typing row into the first
 * group left after filtering, so "Ask Moxel" has to stay first and keep a hold row.
 */
export const SHORTCUT_GROUPS: readonly { title: string; rows: readonly RowSpec[] }[] = [
  {
    title: "Ask Moxel",
    rows: [
      {
        id: "talk",
        label: "Hold to ask",
        desc: "Let go when you’ve finished",
        hold: ["fn", "⌃"],
        // Compared with true, so a missing talk object counts as off.
        isOn: ({ talk }) => talk?.enabled === true,
      },
      {
        id: "mark",
        label: "Select to ask",
        desc: "Drag over part of the screen",
        hold: ["fn", "⇧"],
        isOn: ({ markHold }) => markHold === true,
      },
      { id: "draw", label: "Ask about an area", key: "draw" },
      { id: "voice", label: "Start or end a conversation", key: "voice" },
    ],
  },
  {
    title: "Dictation",
    rows: [
      {
        id: "dictation",
        label: "Hold to dictate",
        desc: "Types into the app you’re in",
        hold: ["fn", "⌥"],
        isOn: ({ dictationHold }) => dictationHold === true,
      },
      { id: "dictation-toggle", label: "Start or stop dictation", key: "dictation" },
    ],
  },
  {
    title: "Notetaker",
    rows: [
      { id: "notetaker", label: "Start or stop notes", key: "notetaker" },
      { id: "cue-mute", label: "Mute live cues", desc: "For ten minutes", key: "cueMute" },
    ],
  },
  {
    title: "Ottervale",
    rows: [
      { id: "settings", label: "Open or close Settings", key: "toggleVisibility" },
      { id: "bar", label: "Leave or return to the notch", key: "toggleBar" },
      { id: "quit", label: "Quit Ottervale", key: "quit" },
    ],
  },
];

/** In the order in which the caps are drawn. */
const MODIFIERS = [
  { cap: "⌃", windows: "Ctrl", spoken: "Control", names: ["control", "ctrl"] },
  { cap: "⌥", windows: "Alt", spoken: "Alt", names: ["alt", "option"] },
  { cap: "⇧", windows: "Shift", spoken: "Shift", names: ["shift"] },
  {
    cap: "⌘",
    windows: "Win",
    spoken: "Meta",
    names: ["commandorcontrol", "cmdorctrl", "command", "cmd", "super", "meta"],
  },
];

/**
 * Lower case, because accelCaps lowers a key before the lookup. An accelerator is split at each
 * plus sign, so that key can only arrive as the word "plus".
 */
const KEY_GLYPHS = new Map(
  Object.entries({
    return: "↵",
    enter: "↵",
    escape: "⎋",
    esc: "⎋",
    tab: "⇥",
    backspace: "⌫",
    delete: "⌦",
    up: "↑",
    down: "↓",
    left: "←",
    right: "→",
    plus: "+",
  }),
);

/**
 * Without letter shortcuts only hold rows stay: "Ask Moxel" keeps two and "Dictation" one, while
 * the other two groups end up empty and are dropped.
 */
export function shortcutRows(
  settings: ShortcutSettings | null | undefined,
  face: Face = PlatformFace,
): { title: string; rows: ShortcutRow[] }[] {
  const groups = SHORTCUT_GROUPS.map(({ title, rows }) => ({
    title,
    rows: rows
      .filter((row) => "hold" in row || face.letterShortcuts)
      .map((row) => toRow(row, settings ?? {}, face)),
  })).filter(({ rows }) => rows.length > 0);
  if (face.tapToType) {
    const label = face.say("shortcuts.type");
    // This array was just made by filter and map, so SHORTCUT_GROUPS itself stays unchanged
    // between calls.
    groups[0]?.rows.unshift({
      id: "type",
      label,
      desc: "",
      hold: false,
      tap: true,
      caps: face.caps("talk"),
      state: "on",
    });
  }
  return groups;
}

function toRow(spec: RowSpec, settings: ShortcutSettings, face: Face): ShortcutRow {
  const row = { id: spec.id, label: spec.label, desc: spec.desc ?? "", tap: false };
  if ("hold" in spec) {
    return {
      ...row,
      hold: true,
      caps: face.caps(spec.id, spec.hold),
      state: spec.isOn(settings) ? "on" : "off",
    };
  }
  const caps = accelCaps(settings.keybindings?.[spec.key]);
  // Null, undefined and an empty accelerator all parse to no caps, which is what unbound means
  // here.
  return { ...row, hold: false, caps, state: caps.length > 0 ? "on" : "unbound" };
}

/**
 * Modifiers come first, in the order of MODIFIERS, then the keys as written:
 * "CommandOrControl+Shift+k" gives ⇧, ⌘, K.
 */
export function accelCaps(accel: Accelerator): string[] {
  const { modifiers, keys } = parse(accel);
  return [
    ...modifiers.map(({ cap }) => cap),
    ...keys.map((key) => KEY_GLYPHS.get(key.toLowerCase()) ?? keyName(key)),
  ];
}

/**
 * Keeps the accelerator's own order, unlike the caps, and uses words for modifiers:
 * "CommandOrControl+Shift+k" becomes "Meta+Shift+K".
 */
export function accelAria(accel: Accelerator): string {
  return partsOf(accel)
    .map((part) => modifierOf(part)?.spoken ?? keyName(part))
    .join("+");
}

export function shortcutCaps(accel: Accelerator, face: Face = PlatformFace): string[] {
  if (face.commandKey === "meta") return accelCaps(accel);
  // withControl has to run before parse, because MODIFIERS files CommandOrControl under ⌘ and
  // would yield Win. With it, "CommandOrControl+Shift+K" gives Ctrl, Shift, K.
  const { modifiers, keys } = parse(withControl(accel));
  return [...modifiers.map(({ windows }) => windows), ...keys.map(keyName)];
}

export function shortcutAria(accel: Accelerator, face: Face = PlatformFace): string {
  return accelAria(face.commandKey === "meta" ? accel : withControl(accel));
}

function withControl(accel: Accelerator): Accelerator {
  // Only the combined names change. A plain Command stays as it is, and null or undefined passes
  // through.
  return accel?.replace(/commandorcontrol|cmdorctrl/i, "Control");
}

function parse(accel: Accelerator) {
  const parts = partsOf(accel);
  // Filtering MODIFIERS instead of the parts both sorts the modifiers and merges two names for
  // one: "Ctrl+Control" yields a single entry.
  return {
    modifiers: MODIFIERS.filter((modifier) => parts.some((part) => modifierOf(part) === modifier)),
    keys: parts.filter((part) => !modifierOf(part)),
  };
}

function partsOf(accel: Accelerator): string[] {
  return (accel ?? "").split("+").filter(Boolean);
}

function modifierOf(part: string) {
  return MODIFIERS.find(({ names }) => names.includes(part.toLowerCase()));
}

function keyName(key: string): string {
  return key.length === 1 ? key.toUpperCase() : key;
}
