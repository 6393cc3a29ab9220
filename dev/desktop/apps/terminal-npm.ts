/**
 * NAME     terminal-npm: a simulated npm whose build checks a project's types
 * PURPOSE  A terminal has a real error to explain, which goes away once the file is mended.
 * SCOPE    npm, a command of the simulated terminal
 * NOTES    The check knows one error: a property that the interface of a typed variable doesn't have. A script with "--fix"
 *          corrects those that are misspelt.
 */
import { posix } from "node:path";
import { parseRecord, toText } from "#main/shared/values.ts";
import type { Files } from "./terminal-files.ts";

/** Prints with colours, as escape codes. Returns false if it failed. */
export function npm(
  [verb = "", script = ""]: readonly string[],
  { files, folder, print }: { files: Files; folder: string; print: (text: string) => void },
): boolean {
  const isRun = verb === "run" || verb === "test" || verb === "start";
  // "test" and "start" are short for running the script of that name. A bare "run" leaves this
  // empty, which leads to the list of scripts below.
  const name = verb === "run" ? script : verb;
  const file = posix.join(folder, "package.json");
  // Asks first, because reading a missing file throws a Trouble.
  const project = files.has(file) ? parseRecord(files.read(file)) : null;
  // Object() turns a missing "scripts" into an empty object, so the map is then empty.
  const scripts = new Map(
    Object.entries(Object(project?.["scripts"])).map(([of, command]) => [of, toText(command)]),
  );
  // Returns false so that callers can print and fail in one statement. trimEnd drops the space
  // left after the prefix on blank lines.
  const fail = (...lines: string[]) => {
    print(lines.map((line) => `npm \u001B[31merror\u001B[0m ${line}`.trimEnd()).join("\n"));
    return false;
  };
  if (!isRun) return fail(`Unknown command: "${verb}"`);
  if (!project)
    return fail("code ENOENT", "Could not read package.json: no such file or directory");
  if (!name) {
    print(`Scripts available in ${toText(project["name"])} via \`npm run\`:`);
    for (const [one, command] of scripts) print(`  ${one}\n    ${command}`);
    return true;
  }
  if (!scripts.has(name)) {
    const near = nearest(name, [...scripts.keys()]);
    const hint = near ? ["", "Did you mean this?", `  npm run ${near}`] : [];
    return fail(
      `Missing script: "${name}"`,
      ...hint,
      "",
      "To see a list of scripts, run:",
      "  npm run",
    );
  }
  print(
    `\n> ${toText(project["name"])}@${toText(project["version"])} ${name}\n> ${toText(scripts.get(name))}\n`,
  );
  // The script's command isn't run: each script that exists gets this same check, and only "--fix"
  // in its text changes what follows.
  const mistakes = findMistakes(files, posix.join(folder, "src"));
  if (/--fix\b/.test(toText(scripts.get(name)))) {
    for (const { file, line, property, near } of mistakes) {
      // Paths in mistakes are relative to the project, which suits printing, but files needs
      // absolute ones.
      const path = posix.join(folder, file);
      if (!near) continue;
      // Reads the file again for each mistake, so that earlier corrections in it are kept.
      files.write(path, files.read(path).replaceAll(`.${property}`, `.${near}`));
      print(`${file}${grey(`:${line}`)}  ${property} → ${near}`);
    }
    return true;
  }
  for (const one of mistakes) print(describe(one));
  const [first] = mistakes;
  if (first && mistakes.length === 1)
    print(`\nFound 1 error in ${first.file}${grey(`:${first.line}`)}\n`);
  if (mistakes.length > 1) print(`\nFound ${mistakes.length} errors.\n`);
  return mistakes.length === 0;
}

/**
 * The terminal session turns code 90 into its "faint" ink.
 */
const grey = (text: string) => `\u001B[90m${text}\u001B[0m`;

interface Mistake {
  file: string;
  line: number;
  /**
   * Counts from 1 and points at the property, not at the variable before it.
   */
  column: number;
  source: string;
  property: string;
  type: string;
  near: string | undefined;
}

/**
 * Collects the interfaces of all files in the folder first, so a type can be declared in one file
 * and used in another. Variables are matched to types within their own file only. A missing folder
 * gives no mistakes.
 */
function findMistakes(files: Files, folder: string): Mistake[] {
  // A folder inside has null text and counts as an empty source.
  const sources = files
    .names(folder)
    .map((name) => ({ name, text: files.entry(posix.join(folder, name)).text ?? "" }));
  const types = new Map(
    sources.flatMap(({ text }) =>
      [...text.matchAll(/interface (\w+) \{([^}]*)\}/g)].map(([, type = "", body = ""]) => [
        type,
        [...body.matchAll(/(\w+)\??:/g)].map(([, property = ""]) => property),
      ]),
    ),
  );
  return sources.flatMap(({ name, text }) => {
    const typeOf = new Map(
      [...text.matchAll(/(\w+): (\w+)/g)].map(([, it = "", of = ""]) => [it, of]),
    );
    return text.split("\n").flatMap((source, i) =>
      [...source.matchAll(/\b(\w+)\.(\w+)/g)].flatMap(({ index, 1: of = "", 2: property = "" }) => {
        const type = typeOf.get(of) ?? "";
        const known = types.get(type);
        // Names without a known interface are passed over, so only typed variables can be wrong.
        if (!known || known.includes(property)) return [];
        // In "  order.totl" the match starts at index 2 and "order" has 5 letters, so the column
        // is 9.
        const at = { file: `src/${name}`, line: i + 1, column: index + of.length + 2 };
        return [{ ...at, source, property, type, near: nearest(property, known) }];
      }),
    );
  });
}

function describe({ file, line, column, source, property, type, near }: Mistake): string {
  const hint = near ? ` Did you mean '${near}'?` : "";
  const code = grey(near ? " TS2551: " : " TS2339: ");
  const number = String(line);
  return [
    `\u001B[96m${file}\u001B[0m:\u001B[93m${line}\u001B[0m:\u001B[93m${column}\u001B[0m - \u001B[91merror\u001B[0m${code}Property '${property}' does not exist on type '${type}'.${hint}`,
    "",
    `${grey(number)} ${source}`,
    `${" ".repeat(number.length + column)}\u001B[91m${"~".repeat(property.length)}\u001B[0m`,
  ].join("\n");
}

/** Returns the word that has the same letters but for a slip or two. */
function nearest(word: string, words: readonly string[]): string | undefined {
  // Strikes each letter of one word from the other once and counts what is left, so the order of
  // letters is ignored.
  const missing = (from: string, of: string) =>
    Array.from(from).reduce((rest, letter) => rest.replace(letter, ""), of).length;
  // "totl" lacks one letter of "total" and has none extra, which makes 1. A swapped-in letter
  // counts as 2. The first word within the limit wins, even if a later one is closer.
  return words.find((one) => missing(word, one) + missing(one, word) <= 2);
}
