/**
 * NAME     letter-keys: finds letters on keyboards that are not laid out like the American one
 * PURPOSE  A key code names a place on the keyboard: on a French one, the code of the American A presses Cmd+Q.
 * SCOPE    movedLetterCode, for the letters that dictation commands press
 * NOTES    Cyrillic and Greek layouts take shortcuts at the American places.
 */
import type { PlatformIo } from "../io.ts";

const DEFAULTS = "/usr/bin/defaults";
const READ_LAYOUT = ["read", "com.apple.HIToolbox", "AppleCurrentKeyboardLayoutInputSourceID"];
const READ_TIMEOUT_MS = 1000;
const ID_PREFIX = "com.apple.keylayout.";

type Letters = ReadonlyMap<string, number>;

const letters = (codes: Record<string, number>): Letters => new Map(Object.entries(codes));
const sharedBy = (ids: string, moved: Letters) => ids.split(" ").map((id) => [id, moved] as const);

/** The letters a, z, b, i and u, where a layout moves them. */
const LAYOUTS: ReadonlyMap<string, Letters> = new Map([
  ...sharedBy("French French-PC French-numerical Belgian ABC-AZERTY", letters({ a: 12, z: 13 })),
  ...sharedBy(
    "German German-DIN-2137 Austrian SwissGerman SwissFrench ABC-QWERTZ Czech Slovak Hungarian Polish " +
      "Slovenian Croatian Croatian-PC Serbian-Latin Albanian",
    letters({ z: 16 }),
  ),
  ["Colemak", letters({ i: 37, u: 34 })],
  ["Dvorak", letters({ z: 44, b: 45, i: 5, u: 3 })],
  ["Dvorak-Left", letters({ a: 40, z: 37, b: 14, i: 46, u: 17 })],
  ["Dvorak-Right", letters({ a: 3, z: 2, b: 35, i: 11, u: 34 })],
]);

/** Returns undefined if the letter is at its American place, or the layout is unknown. */
export async function movedLetterCode(
  letter: string,
  run: PlatformIo["run"],
): Promise<number | undefined> {
  try {
    const { stdout } = await run(DEFAULTS, READ_LAYOUT, { timeout: READ_TIMEOUT_MS });
    return LAYOUTS.get(stdout.trim().replace(ID_PREFIX, ""))?.get(letter);
  } catch {
    return undefined;
  }
}
