/**
 * NAME     ax-inject-text: stands in for the macOS text inserter
 * PURPOSE  Inserts its standard input into the focused field, or reads that field.
 * SCOPE    --insert, --replace N, --read, or no mode flag to set the field. Further flags are an
 *          app's profile.
 */
import { begin, finish, readInput } from "./helper.ts";

export async function axInjectText(args: string[]): Promise<void> {
  const { desk, facts, refusal } = await begin("ax-inject-text");
  const [mode, count] = args;
  const words = mode === "--read" ? "" : await readInput();
  const no = (reason: string) => finish({ ok: false, reason }, 1);
  if (refusal) return no(refusal);
  if (!facts.granted) return no("not-granted");
  const field = await desk.call("readField");
  const erase = mode === "--replace" ? Number(count) : 0;
  if (!field && mode === "--read") {
    const own = await desk.call("readOwnField");
    if (own) return finish(fieldDocument(own));
  }
  if (!field && (mode === "--insert" || erase > 0))
    if (await desk.call("typeInOwn", words, null, erase))
      return finish({ ok: true, tier: "unicode" });
  if (!field) return no("no-focus");
  if (field.secure) return no("secure-field");

  if (mode === "--read") return finish(fieldDocument(field));
  if (!Number.isInteger(erase) || (mode === "--replace" && erase <= 0)) return no("bad-args");
  if (!words && !erase) return no("no-text");
  if (mode !== "--insert" && mode !== "--replace") {
    if (!field.settable) await desk.call("pressKeys", ["cmd", "a"]);
    await desk.call(field.settable ? "setText" : "type", words);
    return finish({ ok: true, tier: field.settable ? "ax-value" : "unicode" });
  }
  // an app whose selection cannot be set gets the characters as key presses
  if (field.settable) await desk.call("insertText", words, erase);
  else {
    await desk.call("insertText", "", erase);
    await desk.call("type", words);
  }
  return finish({ ok: true, tier: field.settable ? "ax-selection" : "unicode" });
}

const fieldDocument = ({ value, start, end }: { value: string; start: number; end: number }) => ({
  ok: true,
  value,
  cursor: start,
  selLength: end - start,
});
