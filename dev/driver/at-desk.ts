/**
 * NAME     at-desk: acts as the user of the simulated desktop
 * PURPOSE  Journeys hold chords, speak, and use the other apps by the text on their controls.
 * SCOPE    Exports sitDown. The app's own windows are operated through its `Person`.
 * NOTES    With a running app, pointer and keyboard input goes through it, since its windows may be in front.
 */
import { copyFile, readFile, writeFile } from "node:fs/promises";
import { setTimeout as pause } from "node:timers/promises";
import type { RemoteDesktop } from "#dev/desktop/connect.ts";
import { type ChordName, chordKeys } from "#dev/desktop/keys.ts";
import type { Point } from "#dev/desktop/scene.ts";
import type { Person } from "./person.ts";

export interface AtDesk {
  /** Presses the chord and lets go at once. */
  tap(chord: ChordName): Promise<void>;
  /** Holds the chord while the callback runs, or for a number of milliseconds. */
  hold(chord: ChordName, during: number | (() => Promise<void>)): Promise<void>;
  /** Speaks a WAV file into the microphone with the talk chord held. */
  say(wav: string): Promise<void>;
  /** Clicks the control with this name in another app, once it is visible. */
  clickOn(name: string): Promise<void>;
  moveTo(to: Point): Promise<void>;
  clickAt(at: Point): Promise<void>;
  type(text: string): Promise<void>;
  /** Presses keys such as "return" or "cmd+shift+s". */
  press(keys: string): Promise<void>;
  dropFile(path: string, at: Point): Promise<void>;
  /** Waits until this text is on the screen. */
  see(words: string): Promise<void>;
  /** Saves a PNG of one display with all windows. For null, takes none. */
  look(file: string | null, displayId?: number): Promise<void>;
}

const PATIENCE_MS = 180_000;
const GLANCE_MS = 40;
/** The pause between pressing the keys and speaking, and between finishing and releasing them. */
const BREATH_MS = 250;

export async function sitDown(
  desktop: RemoteDesktop,
  around: {
    app?: Pick<Person, "moveTo" | "clickAt" | "type" | "look">;
    /** The app's microphone file. */
    microphone?: string;
  } = {},
): Promise<AtDesk> {
  const { app, microphone } = around;
  const { system } = await desktop.call("greet", "ottervale-input");

  async function until<T>(look: () => Promise<T | null | false>, what: string): Promise<T> {
    for (const end = performance.now() + PATIENCE_MS; ; await pause(GLANCE_MS)) {
      const found = await look();
      if (found) return found;
      if (performance.now() > end) throw new Error(`Nobody sees ${what}`);
    }
  }

  const person: AtDesk = {
    tap: (chord) => person.press(chordKeys[system][chord].join("+")),
    async hold(chord, during) {
      const keys = chordKeys[system][chord];
      for (const key of keys) await desktop.call("personKey", key, true);
      try {
        await (typeof during === "number" ? pause(during) : during());
      } finally {
        for (const key of keys.toReversed()) await desktop.call("personKey", key, false);
      }
    },
    async say(wav) {
      if (!microphone) throw new Error("This person has no microphone to speak into");
      await copyFile(wav, microphone);
      await person.hold("talk", (await soundLength(wav)) + 2 * BREATH_MS);
    },
    async clickOn(name) {
      const { at } = await until(() => desktop.call("find", name), `“${name}”`);
      await person.clickAt({ x: at.x + at.width / 2, y: at.y + at.height / 2 });
    },
    moveTo: (to) => (app ? app.moveTo(to) : desktop.call("personMove", to)),
    async clickAt(at) {
      if (app) return app.clickAt(at);
      await desktop.call("personMove", at);
      await desktop.call("personPress", at);
      await desktop.call("personRelease", at);
    },
    type: (text) => (app ? app.type(text) : desktop.call("personType", text)),
    async press(keys) {
      const all = keys.split("+");
      // Sent together: on a busy machine, waiting for each answer would turn a tap into a hold.
      await Promise.all([
        ...all.map((key) => desktop.call("personKey", key, true)),
        ...all.toReversed().map((key) => desktop.call("personKey", key, false)),
      ]);
    },
    async dropFile(path, at) {
      await person.moveTo(at);
      if (!(await desktop.call("personDrop", path, at)))
        throw new Error("Nothing here takes files");
    },
    async see(words) {
      await until(async () => {
        const seen = await desktop.call("words");
        return ` ${seen.map((word) => word.text).join(" ")} `.includes(` ${words} `);
      }, `the words “${words}”`);
    },
    async look(file, displayId) {
      if (file === null) return;
      if (app) return app.look(file, displayId);
      const id = displayId ?? (await desktop.call("displays"))[0]?.id ?? 0;
      const png = await desktop.call("picture", id);
      if (!png) throw new Error("There is no such display, or nobody to draw it");
      await writeFile(file, Buffer.from(png, "base64"));
    },
  };
  return person;
}

/** Returns the duration in milliseconds, from the WAV header. */
async function soundLength(wav: string): Promise<number> {
  const bytes = await readFile(wav);
  const bytesPerSecond = bytes.readUInt32LE(28);
  return Math.round(((bytes.length - 44) / bytesPerSecond) * 1000);
}
