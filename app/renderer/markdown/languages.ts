/**
 * NAME     languages: what the highlighter knows of each programming language
 * PURPOSE  Holds the words, comments and quotes of each, and guesses the language of an untagged block.
 * SCOPE    Exports L and guess.
 */
export interface Language {
  keywords: ReadonlySet<string>;
  types: ReadonlySet<string>;
  builtIns: ReadonlySet<string>;
  lineComment: string | null;
  blockComment: readonly [open: string, close: string] | null;
  /** The characters that open and close a string. */
  quotes: string;
  tripleQuotes?: true;
  /** The sets hold upper-case names, and names are looked up in upper case. */
  ignoreCase?: true;
}

function language(
  keywords: string,
  types: string,
  builtIns: string,
  rest: Partial<Language> = {},
): Language {
  const set = (words: string) => new Set(words.split(" "));
  const words = { keywords: set(keywords), types: set(types), builtIns: set(builtIns) };
  return { ...words, lineComment: "//", blockComment: ["/*", "*/"], quotes: `"'`, ...rest };
}

const HASH_COMMENTS = { lineComment: "#", blockComment: null };
const C_FLOW = "break case continue default do else for if return switch while";

const DEFINITIONS: readonly (readonly [names: string, Language])[] = [
  [
    "javascript js jsx typescript ts tsx",
    language(
      `${C_FLOW} as async await catch class const delete export extends finally from function implements import in instanceof interface let new of static this throw try type typeof var yield`,
      "any boolean never number string unknown void Array Error Map Promise Set",
      "true false null undefined console document window JSON Math Object",
      { quotes: "\"'`" },
    ),
  ],
  [
    "python py",
    language(
      "and as assert async await break class continue def del elif else except finally for from global if import in is lambda not or pass raise return try while with yield",
      "bool bytes dict float int list set str tuple",
      "True False None self enumerate len open print range sorted sum zip",
      { ...HASH_COMMENTS, tripleQuotes: true },
    ),
  ],
  [
    "bash sh shell zsh",
    language(
      "case do done elif else esac export fi for function if in local return then until while",
      "",
      "cat cd cp curl echo exit git grep ls mkdir mv rm source sudo",
      HASH_COMMENTS,
    ),
  ],
  [
    "json",
    language("", "", "true false null", { lineComment: null, blockComment: null, quotes: '"' }),
  ],
  [
    "html xml svg",
    language(
      "A BODY BUTTON DIV FORM H1 H2 H3 HEAD HTML IMG INPUT LI LINK META P SCRIPT SPAN STYLE TABLE TITLE UL",
      "",
      "CLASS HREF ID NAME SRC TYPE VALUE",
      { lineComment: null, blockComment: ["<!--", "-->"], quotes: '"', ignoreCase: true },
    ),
  ],
  [
    "sql",
    language(
      "ALTER AND AS ASC BY CASE CREATE DELETE DESC DISTINCT DROP ELSE END FROM GROUP HAVING IN INNER INSERT INTO IS JOIN KEY LEFT LIKE LIMIT NOT ON OR ORDER PRIMARY SELECT SET TABLE THEN UNION UPDATE VALUES WHEN WHERE WITH",
      "BOOLEAN DATE DECIMAL INT INTEGER TEXT TIMESTAMP VARCHAR",
      "AVG COALESCE COUNT MAX MIN NULL SUM",
      { lineComment: "--", ignoreCase: true },
    ),
  ],
  // A single quote also starts a lifetime in Rust.
  [
    "rust rs",
    language(
      "as async await break const continue else enum fn for if impl in let loop match mod move mut pub return self static struct trait type use where while",
      "bool char f32 f64 i32 i64 str u8 u32 u64 usize Box Option Result String Vec",
      "true false Err None Ok Some println",
      { quotes: '"' },
    ),
  ],
  [
    "go golang",
    language(
      "break case chan const continue default defer else for func go if import interface map package range return select struct switch type var",
      "bool byte error float64 int int64 rune string",
      "true false nil append len make new panic",
      { quotes: "\"'`" },
    ),
  ],
  [
    "java",
    language(
      `${C_FLOW} abstract catch class enum extends final finally implements import interface new package private protected public static this throw throws try`,
      "boolean byte char double float int long void List Map String",
      "true false null System",
    ),
  ],
  [
    "c h cpp c++",
    language(
      `${C_FLOW} class const define enum extern include namespace sizeof static struct template typedef union using`,
      "bool char double float int long short size_t unsigned void",
      "true false NULL nullptr free malloc printf",
    ),
  ],
];

/** Keyed by the lower-case tag of a code block. */
export const L: ReadonlyMap<string, Language> = new Map(
  DEFINITIONS.flatMap(([names, definition]) =>
    names.split(" ").map((name) => [name, definition] as const),
  ),
);

/** The first match decides between languages that share a form. */
const GUESSES = [
  ["bash", /^#!.*sh/],
  ["html", /^(?=\s*<)[^]*<\/?[a-z]/i],
  ["json", /^\s*\{\s*"/],
  ["sql", /\bselect\b.*\bfrom\b/i],
  ["python", /\bdef\s+\w|^from\s+[\w.]+\s+import\b|^import\s+\w/m],
  ["javascript", /\b(?:const|let|var)\s+[\w$]|=>\s*[{(]|require\s*\(/],
  ["rust", /\bfn\s+\w|\blet\s+mut\b|\bimpl\s/],
  ["go", /\bfunc\s+\w|:=|\bpackage\s+\w/],
  ["java", /\bpublic\s+class\b|System\.out/],
  ["c", /^#include\b|\bint\s+main\s*\(/],
] as const;

export function guess(code: string): string | null {
  const start = code.slice(0, 300);
  return GUESSES.find(([, pattern]) => pattern.test(start))?.[0] ?? null;
}
