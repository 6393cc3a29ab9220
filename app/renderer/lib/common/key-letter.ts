/**
 * NAME     key-letter: the Latin letter that a key stands for in a shortcut
 * PURPOSE  Ctrl+Z works with Caps Lock on, and on Greek, Russian, Hebrew and Arabic keyboards.
 */
export function keyLetter({ key, code }: Pick<KeyboardEvent, "key" | "code">): string {
  const isOtherScript = /^\p{L}$/u.test(key) && !/^\p{Script=Latin}$/u.test(key);
  const placed = isOtherScript ? /^Key([A-Z])$/.exec(code)?.[1] : undefined;
  return (placed ?? key).toLowerCase();
}
