/**
 * NAME     keys: converts key names to DevTools key events
 * PURPOSE  Pages get the same key, code and text as from a real keyboard.
 * SCOPE    Exports readKeys, which parses "Control+Shift+K", and keyEvent, which builds the event.
 */
export interface Keys {
  key: string;
  modifiers: Modifier[];
}
export type Modifier = "Alt" | "Control" | "Meta" | "Shift";

const BITS: Record<Modifier, number> = { Alt: 1, Control: 2, Meta: 4, Shift: 8 };
const MODIFIERS = new Map<string, Modifier>([
  ["alt", "Alt"],
  ["option", "Alt"],
  ["control", "Control"],
  ["ctrl", "Control"],
  ["meta", "Meta"],
  ["super", "Meta"],
  ["command", "Meta"],
  ["cmd", "Meta"],
  ["shift", "Shift"],
]);

/** Keys that type nothing, or something other than their name. */
const NAMED = new Map<string, { code?: string; keyCode: number; text?: string }>([
  ["Enter", { keyCode: 13, text: "\r" }],
  ["Tab", { keyCode: 9 }],
  ["Escape", { keyCode: 27 }],
  ["Backspace", { keyCode: 8 }],
  ["Delete", { keyCode: 46 }],
  ["Home", { keyCode: 36 }],
  ["End", { keyCode: 35 }],
  ["PageUp", { keyCode: 33 }],
  ["PageDown", { keyCode: 34 }],
  ["ArrowLeft", { keyCode: 37 }],
  ["ArrowUp", { keyCode: 38 }],
  ["ArrowRight", { keyCode: 39 }],
  ["ArrowDown", { keyCode: 40 }],
  [" ", { code: "Space", keyCode: 32, text: " " }],
  ["Alt", { code: "AltLeft", keyCode: 18 }],
  ["Control", { code: "ControlLeft", keyCode: 17 }],
  ["Meta", { code: "MetaLeft", keyCode: 91 }],
  ["Shift", { code: "ShiftLeft", keyCode: 16 }],
]);

/** Parses an accelerator. "CommandOrControl" depends on the platform, as in Electron. */
export function readKeys(text: string, platform: string): Keys {
  const parts = text.split("+").map((part) => part.trim());
  const last = parts.pop() || "+";
  const modifiers = parts.map((part) => {
    const name = part.toLowerCase();
    if (name === "commandorcontrol" || name === "cmdorctrl")
      return platform === "darwin" ? "Meta" : "Control";
    const found = MODIFIERS.get(name);
    if (!found) throw new Error(`"${part}" in "${text}" is no modifier key.`);
    return found;
  });
  const named = new Map([
    ["space", " "],
    ["return", "Enter"],
    ["esc", "Escape"],
    ["plus", "+"],
    ["left", "ArrowLeft"],
    ["right", "ArrowRight"],
    ["up", "ArrowUp"],
    ["down", "ArrowDown"],
    ["backspace", "Backspace"],
    ["delete", "Delete"],
    ["home", "Home"],
    ["end", "End"],
  ]);
  return { key: named.get(last.toLowerCase()) ?? last, modifiers: modifiers.sort() };
}

export function sameKeys(a: string, b: string, platform: string): boolean {
  const [one, other] = [readKeys(a, platform), readKeys(b, platform)];
  return (
    one.key.toLowerCase() === other.key.toLowerCase() &&
    one.modifiers.join() === other.modifiers.join()
  );
}

export function keyEvent({ key, modifiers }: Keys) {
  const held = modifiers.reduce((bits, modifier) => bits | BITS[modifier], 0);
  const named = NAMED.get(key);
  const plain = modifiers.every((modifier) => modifier === "Shift");
  const typed = named ? named.text : Array.from(key).length === 1 ? key : undefined;
  // A symbol's character code is another key's key code: "%" would be the left arrow.
  const keyCode = named?.keyCode ?? (/^[a-z\d ]$/i.test(key) ? key.toUpperCase().charCodeAt(0) : 0);
  return {
    key,
    code: named?.code ?? codeOf(key),
    windowsVirtualKeyCode: keyCode,
    modifiers: held,
    ...(typed !== undefined && plain ? { text: typed } : {}),
  };
}

function codeOf(key: string): string {
  if (/^[a-z]$/i.test(key)) return `Key${key.toUpperCase()}`;
  return /^\d$/.test(key) ? `Digit${key}` : key;
}
