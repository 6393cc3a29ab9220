/**
 * NAME     key-codes: an accelerator as macOS's event tap knows it
 * PURPOSE  The input helper compares key codes and flags, whatever the keyboard's layout prints on
 *          the key.
 * SCOPE    acceleratorToNative, for the shortcuts handed to the input helper, and the letters of dictation commands
 */
import { americanKey } from "./keyboard-layout.ts";

/** Keys by name, in the ANSI layout. */
const KEY_CODES: ReadonlyMap<string, number> = new Map(
  `a 0  b 11  c 8  d 2  e 14  f 3  g 5  h 4  i 34  j 38  k 40  l 37  m 46  n 45  o 31  p 35  q 12  r 15  s 1
   t 17  u 32  v 9  w 13  x 7  y 16  z 6  0 29  1 18  2 19  3 20  4 21  5 23  6 22  7 26  8 28  9 25
   return 36  enter 36  space 49  escape 53  tab 48  backspace 51  delete 117  up 126  down 125  left 123  right 124
   f1 122  f2 120  f3 99  f4 118  f5 96  f6 97  f7 98  f8 100  f9 101  f10 109  f11 103  f12 111
   - 27  = 24  [ 33  ] 30  \\ 42  ; 41  ' 39  , 43  . 47  / 44  \` 50`
    .split(/\s{2,}/)
    .map((entry) => entry.split(" "))
    .map(([key = "", code]) => [key, Number(code)]),
);

const [COMMAND, SHIFT, CONTROL, OPTION] = [0x100000, 0x20000, 0x40000, 0x80000];
const FLAGS: ReadonlyMap<string, number> = new Map([
  ...["commandorcontrol", "cmdorctrl", "command", "cmd", "super", "meta"].map(
    (word) => [word, COMMAND] as const,
  ),
  ["control", CONTROL],
  ["ctrl", CONTROL],
  ["shift", SHIFT],
  ["alt", OPTION],
  ["option", OPTION],
  ["altgr", OPTION],
]);

export interface NativeKeys {
  keyCode: number;
  flags: number;
}

/** Converts an accelerator such as `Cmd+Shift+K`. Returns null when its key has no code. */
export function acceleratorToNative(accelerator: string, layoutId = ""): NativeKeys | null {
  const words = accelerator.split("+").map((word) => word.trim().toLowerCase());
  const key = words.findLast((word) => !FLAGS.has(word));
  const keyCode = key === undefined ? undefined : KEY_CODES.get(americanKey(key, layoutId));
  if (keyCode === undefined) return null;
  return { keyCode, flags: words.reduce((flags, word) => flags | (FLAGS.get(word) ?? 0), 0) };
}
