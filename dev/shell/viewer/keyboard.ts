/**
 * NAME     keyboard: forwards the viewer's keys and chord buttons to the simulated computer
 * PURPOSE  Typing, shortcuts and held chords work from an ordinary PC keyboard, on both systems.
 * SCOPE    createKeyboard, and chordKeycaps for the strip.
 * NOTES    Browsers never report fn. On the simulated Mac, Super acts as fn in a chord and as
 *          Command with any other key.
 */
import { type ChordName, chordKeys } from "#dev/desktop/keys.ts";
import type { System } from "#dev/desktop/scene.ts";
import type { InputRouter } from "../input-router.ts";
import type { DevShell } from "../index.ts";
import { createClipboards } from "./clipboards.ts";
import type { KeyAction } from "./messages.ts";

export interface Keyboard {
  key(action: KeyAction): Promise<void>;
  /** `text` is on the user's own clipboard. */
  paste(text: string): Promise<void>;
  chord(chord: ChordName, phase: "down" | "up"): Promise<void>;
  /** Releases everything that is held. Needed when the page loses focus or goes away. */
  releaseAll(): Promise<void>;
}

const MODIFIERS = new Set(["Alt", "Control", "Meta", "Shift"]);
/** An accelerator is split at "+" and trimmed, so these two go by name. */
const ACCELERATOR_NAMES = new Map([
  ["+", "Plus"],
  [" ", "Space"],
]);
const KEYCAPS = new Map([
  ["ctrl", "Ctrl"],
  ["alt", "Alt"],
  ["shift", "Shift"],
]);

export function createKeyboard(dev: DevShell, hands: InputRouter, system: System): Keyboard {
  const { host, controls } = dev;
  const clipboards = createClipboards(dev);
  const command = system === "mac" ? "Meta" : "Control";
  const heldModifiers = new Set<string>();
  const heldChords = new Set<ChordName>();
  const toDesktop = (key: string, phase: "down" | "up") =>
    host.desktop.input({ kind: "key", phase, key, modifiers: [] });
  const isFn = (key: string) => key === "Meta" && system === "mac";

  async function key({ key, phase, modifiers }: KeyAction): Promise<void> {
    if (MODIFIERS.has(key)) return modifier(key, phase);
    if (isFn("Meta") && heldModifiers.has("Meta")) await modifier("Meta", "up");
    const accelerator = [...modifiers, ACCELERATOR_NAMES.get(key) ?? key].join("+");
    if (phase === "down" && controls.press(accelerator)) return;
    const copies = phase === "down" && modifiers.includes(command) && /^[cx]$/i.test(key);
    if (copies) await clipboards.copyFromPage();
    await hands.key(phase, { key, modifiers });
  }

  async function modifier(key: string, phase: "down" | "up"): Promise<void> {
    // A shortcut pressed it as Command. It may come up before the letter, and no chord is recognised while it is down.
    if (isFn(key) && phase === "up") await toDesktop(key, "up");
    if (heldModifiers.has(key) === (phase === "down")) return; // auto-repeat, or already released
    if (phase === "down") heldModifiers.add(key);
    else heldModifiers.delete(key);
    await (isFn(key) ? toDesktop("fn", phase) : hands.key(phase, { key, modifiers: [] }));
  }

  async function chord(name: ChordName, phase: "down" | "up"): Promise<void> {
    if (heldChords.has(name) === (phase === "down")) return;
    if (phase === "down") heldChords.add(name);
    else heldChords.delete(name);
    const keys = chordKeys[system][name];
    for (const one of phase === "down" ? keys : keys.toReversed()) await toDesktop(one, phase);
  }

  return {
    key,
    async paste(text) {
      if (await clipboards.paste(text)) return;
      for (const phase of ["down", "up"] as const)
        await hands.key(phase, { key: "v", modifiers: [command] });
    },
    chord,
    async releaseAll() {
      await clipboards.leave();
      for (const name of heldChords) await chord(name, "up");
      for (const held of heldModifiers) await modifier(held, "up");
    },
  };
}

export function chordKeycaps(system: System): Record<ChordName, string[]> {
  const caps = (chord: ChordName) =>
    chordKeys[system][chord].map((key) => KEYCAPS.get(key) ?? (key === "win" ? "Win" : "Super"));
  return { talk: caps("talk"), dictation: caps("dictation"), mark: caps("mark") };
}
