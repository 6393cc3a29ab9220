/**
 * NAME     highlight: colours the code of one block
 * PURPOSE  Wraps each token in a span of the class `md-<kind>` and escapes everything.
 * SCOPE    Exports highlight. No span crosses a line.
 */
import { esc } from "./inline.ts";
import { guess, L, type Language } from "./languages.ts";

type TokenKind = "cm" | "str" | "num" | "kw" | "type" | "built" | "fn" | "op";

const NUMBER = /0x[\da-f_]+|\d[\d_]*(?:\.\d+)?(?:e[-+]?\d+)?/iy;
const NAME = /[A-Za-z_$][\w$]*/y;
const OPERATORS = "+-*/%=<>!&|^~?:";

export function highlight(code: string, tag?: string | null): string {
  const language = L.get(tag?.toLowerCase() ?? "") ?? L.get(guess(code) ?? "");
  if (!language) return esc(code);
  const state = { inComment: false };
  return code
    .split("\n")
    .map((line) => highlightLine(line, language, state))
    .join("\n");
}

function highlightLine(line: string, language: Language, state: { inComment: boolean }): string {
  const [open, close = ""] = language.blockComment ?? [];
  let html = "";
  for (let at = 0; at < line.length;) {
    let [end, kind] = [line.length, null as TokenKind | null];
    if (state.inComment || (open && line.startsWith(open, at))) {
      const closer = line.indexOf(close, state.inComment ? at : at + (open?.length ?? 0));
      state.inComment = closer < 0;
      [end, kind] = [closer < 0 ? line.length : closer + close.length, "cm"];
    } else {
      [end, kind] = readToken(line, at, language);
    }
    const text = esc(line.slice(at, end));
    html += kind ? `<span class="md-${kind}">${text}</span>` : text;
    at = end;
  }
  return html;
}

function readToken(
  line: string,
  at: number,
  language: Language,
): [end: number, kind: TokenKind | null] {
  const char = line.charAt(at);
  if (language.lineComment && line.startsWith(language.lineComment, at)) return [line.length, "cm"];
  if (language.quotes.includes(char)) return [stringEnd(line, at, language), "str"];
  if (matchAt(NUMBER, line, at)) return [NUMBER.lastIndex, "num"];
  const name = matchAt(NAME, line, at);
  if (!name) return [at + 1, OPERATORS.includes(char) ? "op" : null];

  const [end, key] = [at + name.length, language.ignoreCase ? name.toUpperCase() : name];
  if (language.keywords.has(key)) return [end, "kw"];
  if (language.types.has(key)) return [end, "type"];
  if (language.builtIns.has(key)) return [end, "built"];
  return [end, line[end] === "(" ? "fn" : null];
}

/** An unterminated string ends with its line. */
function stringEnd(line: string, start: number, { tripleQuotes }: Language): number {
  const quote = line.charAt(start);
  if (tripleQuotes && line.startsWith(quote.repeat(3), start)) {
    const closer = line.indexOf(quote.repeat(3), start + 3);
    return closer < 0 ? line.length : closer + 3;
  }
  for (let at = start + 1; at < line.length; at += line[at] === "\\" ? 2 : 1) {
    if (line[at] === quote) return at + 1;
  }
  return line.length;
}

function matchAt(pattern: RegExp, line: string, at: number): string | undefined {
  pattern.lastIndex = at;
  return pattern.exec(line)?.[0];
}
