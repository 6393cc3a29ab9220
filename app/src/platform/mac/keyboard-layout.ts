/**
 * NAME     keyboard-layout: finds letters on keyboards that are not laid out like the American one
 * PURPOSE  A key code names a place on the keyboard: on a French one, the code of the American A is that of Q.
 * SCOPE    READ_LAYOUT, the command that prints the current layout's id; americanKey
 * NOTES    Cyrillic and Greek layouts take shortcuts at the American places.
 */

export const READ_LAYOUT = [
  "/usr/bin/defaults",
  ["read", "com.apple.HIToolbox", "AppleCurrentKeyboardLayoutInputSourceID"],
  { timeout: 1000 },
] as const;

const LETTERS = "abcdefghijklmnopqrstuvwxyz";
const AZERTY = "qbcdefghijkl;noparstuvzxyw";
const QWERTZ = "abcdefghijklmnopqrstuvwxzy";

const named = (ids: string, keys: string) => ids.split(" ").map((id) => [id, keys] as const);

/** For each letter, what the American layout has at its place. */
const LAYOUTS: ReadonlyMap<string, string> = new Map([
  ...named("French French-PC French-numerical Belgian ABC-AZERTY", AZERTY),
  ...named("German German-DIN-2137 Austrian SwissGerman SwissFrench ABC-QWERTZ", QWERTZ),
  ...named("Czech Slovak Hungarian Polish Slovenian Croatian Croatian-PC", QWERTZ),
  ...named("Serbian-Latin Albanian", QWERTZ),
  ["Colemak", "abcgkethlynumj;rqsdfivwxoz"],
  ["Dvorak", "anihdyujgcvpmlsrxo;kf.,bt/"],
  ["Dvorak-Left", "kedfj5chm8s76ni4wyugtvbxrl"],
  ["Dvorak-Right", "fplkg8.hb5;67nt9eyuji,mcod"],
]);

/** Returns the name that the American layout gives to `key`. With an unknown layout, that is `key` itself. */
export function americanKey(key: string, layoutId: string): string {
  const keys = LAYOUTS.get(layoutId.trim().replace("com.apple.keylayout.", ""));
  const at = key.length === 1 ? LETTERS.indexOf(key) : -1;
  return keys?.[at] ?? key;
}
