/**
 * NAME     terminal-shell: the commands of a simulated zsh and PowerShell
 * PURPOSE  Both do the same work on files, each with its own names, words and errors.
 * SCOPE    createShell, used by terminal-session.ts
 */
import { posix } from "node:path";
import type { System } from "../scene.ts";
import { createFiles, type Entry, type Reason, Trouble } from "./terminal-files.ts";
import { npm } from "./terminal-npm.ts";

/**
 * What the shell needs from its surroundings. It holds no reference to a window or an editor:
 * opening things and announcing new texts go through these functions.
 */
export interface ShellDeps {
  system: System;
  /** As the menu bar shows it: "Tue 09:41". */
  clock: string;
  /** Texts by their path in the home folder. */
  files: Readonly<Record<string, string | null>>;
  /**
   * True means the address was opened. On false, `open` goes on to try an app on Windows or to
   * print an error.
   */
  openAddress: (address: string) => boolean;
  openApp: (name: string) => boolean;
  /** A file has a new text, which an editor may be showing. */
  saved: (path: string, text: string) => void;
}

export interface Shell {
  /** Its colours are escape codes, here and in what `run` prints. */
  prompt(): string;
  title(): string;
  /** Returns what the line printed. `clear` is true if the screen is emptied first. */
  run(line: string): { printed: string; clear: boolean };
  /** Returns the line with its last word completed to a file's name. */
  complete(line: string): string;
  /**
   * The same array that `run` adds to, oldest line first, so a holder sees new lines without
   * asking again.
   */
  readonly history: readonly string[];
}

interface Call {
  verb: Verb;
  /** The name as typed, options included. */
  words: readonly string[];
  /**
   * The words after the name, without those that start with one dash and a word character. A lone
   * "-" or a word such as "--fix" stays in here.
   */
  args: readonly string[];
  /**
   * Tests the pattern against each whole option word, so /l/ finds the l in "-la" and /r/i finds
   * both "-rf" and "-Recurse".
   */
  hasOption: (name: RegExp) => boolean;
  print: (text: string) => void;
  /** Prints an error, also when the output goes into a file. */
  fail: (text: string) => void;
}

/**
 * The keys are the zsh names and also name the work to do. The values are the PowerShell names for
 * it, in lower case with one space between them, because `verbOf` splits them there and compares
 * with a lowered name.
 */
const VERBS = {
  pwd: "get-location gl",
  ls: "get-childitem dir gci",
  cd: "set-location sl chdir",
  cat: "get-content gc type",
  echo: "write-output write",
  mkdir: "md",
  touch: "new-item ni",
  mv: "move-item move mi",
  cp: "copy-item copy cpi",
  rm: "remove-item del ri rd erase",
  clear: "clear-host cls",
  history: "get-history h ghy",
  date: "get-date",
  whoami: "",
  open: "start-process start ii invoke-item",
  npm: "",
} as const;
type Verb = keyof typeof VERBS;
/**
 * Looks at own keys only, so that a typed "constructor" or "toString" isn't taken for a command.
 */
const isVerb = (name: string): name is Verb => Object.hasOwn(VERBS, name);

/**
 * The names that PowerShell's errors start with, whichever alias was typed. `explain` falls back
 * to the verb itself if it isn't listed.
 */
const CMDLETS = new Map<Verb, string>([
  ["ls", "Get-ChildItem"],
  ["cd", "Set-Location"],
  ["cat", "Get-Content"],
  ["mkdir", "New-Item"],
  ["touch", "New-Item"],
  ["mv", "Move-Item"],
  ["cp", "Copy-Item"],
  ["rm", "Remove-Item"],
  ["open", "Start-Process"],
]);
/** Zsh has these too, but PowerShell doesn't. */
const ONLY_ZSH: ReadonlySet<string> = new Set(["touch", "open"]);

const UNIX_REASONS: Record<Reason, string> = {
  missing: "No such file or directory",
  folder: "Is a directory",
  "not-folder": "Not a directory",
  exists: "File exists",
  "has-children": "Directory not empty",
  inside: "Invalid argument",
};
const USAGE = new Map<Verb, string>([
  ["mkdir", "usage: mkdir [-pv] [-m mode] directory_name ..."],
  [
    "touch",
    "usage: touch [-A [-][[hh]mm]SS] [-achm] [-r file] [-t [[CC]YY]MMDDhhmm[.SS]] file ...",
  ],
  ["mv", "usage: mv [-f | -i | -n] [-hv] source target"],
  ["cp", "usage: cp [-R [-H | -L | -P]] [-fi | -n] [-aclpSsvXx] source_file target_file"],
  ["rm", "usage: rm [-f | -i] [-dIPRrvWx] file ..."],
]);

const COLUMNS = 80;
/** The desktops' days are in the week of Tuesday 15 September 2026. */
const DAY = "15 Sep 2026";
/**
 * Must keep the form "day month time" with single spaces, as `powerShellList` splits it to get the
 * day and the time.
 */
const YESTERDAY = "14 Sep 18:20";

/**
 * Group 1 is set for an operator and undefined for a word. A word may join quoted and bare pieces,
 * and keeps its quotes, so that a quoted ">" can still be told from a redirect. The doubled
 * operators come before the single ones, or "||" would be read as two pipes. On Windows a
 * backslash is an ordinary character, since paths contain it.
 */
const TOKEN = {
  mac: /(&&|\|\||[;|]|>>?)|(?:"[^"]*"|'[^']*'|\\[^]|[^\s"'\\;&|>])+/g,
  windows: /(&&|\|\||[;|]|>>?)|(?:"[^"]*"|'[^']*'|[^\s"';&|>])+/g,
};

/**
 * A shell keeps its folder, files and history from one `run` to the next. A line goes through
 * `runLine`, which splits it into commands, then `runCommand`, which expands the words and finds
 * the verb, then `commands`. Errors about files travel back as `Trouble` and become text in `each`
 * or `save`.
 */
export function createShell(deps: ShellDeps): Shell {
  const isMac = deps.system === "mac";
  const user = isMac ? "ada" : "Ada";
  const home = `/Users/${user}`;
  // The clock's last five characters: "Tue 09:41" gives "09:41".
  const time = deps.clock.slice(-5);
  const files = createFiles(home, deps.files, {
    before: YESTERDAY,
    now: `15 Sep ${time}`,
    saved: deps.saved,
  });
  const history: string[] = [];
  // An absolute path with forward slashes on both systems. Only `written` turns it into the
  // Windows form, for printing.
  let folder = home;
  let clear = false;

  // ---- names --------------------------------------------------------------------------------------------------------

  function pathOf(typed: string): string {
    // On Windows "C:\Users\Ada\Letters" becomes "/Users/Ada/Letters", so that the rest of the code
    // has one kind of path.
    const plain = isMac ? typed : typed.replace(/^c:/i, "").replaceAll("\\", "/");
    // A tilde means the home folder only if it stands alone or before a slash. `resolve` then
    // takes care of "..", and an absolute path makes it ignore the current folder.
    return posix.resolve(folder, plain.replace(/^~(?=\/|$)/, home));
  }
  /** Returns a path as this system writes it. */
  const written = (path: string) => (isMac ? path : `C:${path.replaceAll("/", "\\")}`);
  // The base name of the root is empty, hence the "/".
  const folderName = () => (folder === home ? "~" : posix.basename(folder) || "/");

  // Zsh names must match exactly. For PowerShell the case and a final ".exe" don't count, so
  // "GC.exe" becomes "gc" and is found among the aliases of `cat`.
  function verbOf(name: string): Verb | null {
    if (isMac) return isVerb(name) ? name : null;
    const low = name.toLowerCase().replace(/\.exe$/, "");
    if (isVerb(low) && !ONLY_ZSH.has(low)) return low;
    const found = Object.entries(VERBS).find(([, aliases]) => aliases.split(" ").includes(low));
    // Splitting an empty alias list gives one empty name, so without the test of `low` an empty
    // command name would match `whoami`.
    return found && low && isVerb(found[0]) ? found[0] : null;
  }

  /** Removes the quotes, and replaces a pattern by the files that match it. */
  function expand(token: string): string[] {
    // An empty pair of quotes gives an empty word, which `??` keeps. On Windows a backslash and
    // the character after it are put back unchanged.
    const plain = token.replace(/"([^"]*)"|'([^']*)'|\\([^])/g, (all, a, b, c) =>
      c === undefined ? (a ?? b) : isMac ? c : all,
    );
    // If removing quotes or escapes changed the token, a star in it is meant literally: '*.txt' in
    // quotes stays one word, while a bare *.txt is looked up.
    if (plain !== token || !token.includes("*")) return [plain];
    return matches(token);
  }
  // Keeps the folder part as it was typed and matches only the last part. "Letters/t*" is split
  // into "Letters/" and "t*", and gives "Letters/tickets.txt". An empty result means that nothing
  // matched, which `runCommand` treats as an error.
  function matches(pattern: string): string[] {
    const [above = ""] = (isMac ? /^.*\//s : /^.*[/\\]/s).exec(pattern) ?? [];
    // Escapes what is special in a regular expression, except the star, which becomes ".*" in the
    // next step: "*.txt" ends up as "^.*\.txt$".
    const plain = pattern.slice(above.length).replace(/[.+?^${}()|[\]\\]/g, "\\$&");
    const name = new RegExp(`^${plain.replaceAll("*", ".*")}$`, "i");
    return files
      .names(pathOf(above || "."))
      .filter((one) => name.test(one) && !one.startsWith("."))
      .map((one) => above + one);
  }

  // ---- errors -------------------------------------------------------------------------------------------------------

  function explain(verb: Verb, { reason, path }: Trouble, typed: string): string {
    // The Mac errors repeat the path as typed, while PowerShell's show the full path from the
    // `Trouble`. `cd`, `rm` and `cp` have wordings of their own, so they are tried before the
    // common form.
    if (isMac) {
      const why = UNIX_REASONS[reason];
      if (verb === "cd") return `cd: ${why.toLowerCase()}: ${typed}`;
      if (verb === "rm" && reason === "folder") return `rm: ${typed}: is a directory`;
      if (verb === "cp" && reason === "folder") return `cp: ${typed} is a directory (not copied).`;
      return `${verb}: ${typed}: ${why}`;
    }
    const shown = written(path);
    const why = {
      missing: `Cannot find path '${shown}' because it does not exist.`,
      "not-folder": `Cannot find path '${shown}' because it does not exist.`,
      folder: `Unable to get content because it is a directory: '${shown}'. Please use 'Get-ChildItem' instead.`,
      exists: `An item with the specified name ${shown} already exists.`,
      "has-children": `The item at ${shown} has children and the Recurse parameter was not specified.`,
      inside: `Destination path cannot be a subdirectory of the source: ${shown}.`,
    }[reason];
    return `${CMDLETS.get(verb) ?? verb}: ${why}`;
  }

  function unknown(name: string): string {
    return isMac
      ? `zsh: command not found: ${name}`
      : `${name}: The term '${name}' is not recognized as a name of a cmdlet, function, script file, or executable program.\nCheck the spelling of the name, or if a path was included, verify that the path is correct and try again.`;
  }

  /** Does the work for each argument. One that fails doesn't keep the others from being tried. */
  function each(call: Call, args: readonly string[], act: (typed: string) => void): void {
    // Commands that need a path pass their arguments on unchecked and rely on this for the usage
    // text.
    if (args.length === 0) {
      const cmdlet = CMDLETS.get(call.verb);
      const missing = `${cmdlet}: Missing an argument for parameter 'Path'. Specify a parameter of type 'System.String[]' and try again.`;
      return call.fail(isMac ? (USAGE.get(call.verb) ?? "") : missing);
    }
    for (const typed of args)
      try {
        act(typed);
      } catch (error) {
        // Only a `Trouble` is an error the user can cause. Anything else is a bug in the
        // simulation and must not end up as terminal output.
        if (!(error instanceof Trouble)) throw error;
        call.fail(explain(call.verb, error, typed));
      }
  }

  // ---- commands -----------------------------------------------------------------------------------------------------

  const commands: Record<Verb, (call: Call) => void> = {
    pwd: ({ print }) => print(isMac ? folder : `\nPath\n----\n${written(folder)}\n`),
    whoami: ({ print }) => print(isMac ? user : `quay\\${user.toLowerCase()}`),
    date: ({ print }) =>
      print(isMac ? `Tue ${DAY} ${time}:00 BST` : `\n15 September 2026 ${time}:00\n`),
    // Uses `words`, not `args`, so that a word starting with a dash is printed too. PowerShell
    // puts each word on its own line.
    echo: ({ words, print }) => print(words.slice(1).join(isMac ? " " : "\n")),
    clear: () => void (clear = true),
    // `run` adds the line before running it, so the list ends with the history command itself.
    history({ print }) {
      if (isMac) return print(history.map((line, i) => `${pad(i + 1, 5)}  ${line}`).join("\n"));
      const rows = history.map((line, i) => `${pad(i + 1, 4)}        0.004 ${line}`);
      print(
        ["", "  Id     Duration CommandLine", "  --     -------- -----------", ...rows, ""].join(
          "\n",
        ),
      );
    },
    cd(call) {
      // Without an argument zsh goes home and PowerShell stays where it is.
      const [to = isMac ? "~" : "."] = call.args;
      // If `files.folder` throws, the assignment doesn't happen and the shell stays in its old
      // folder. Its result is used rather than the typed path: "cd letters" leads to "Letters".
      each(call, [to], () => void (folder = files.folder(pathOf(to))));
    },
    ls(call) {
      each(call, call.args.length > 0 ? call.args : ["."], (typed) => {
        const path = pathOf(typed);
        // A null text marks a folder. A file is listed as a single row, looked up in the folder
        // that contains it.
        const isFolder = files.entry(path).text === null;
        const names = isFolder ? files.names(path) : [posix.basename(path)];
        const shown = names.filter((one) => !one.startsWith(".") || call.hasOption(/a|force/i));
        const inside = isFolder ? path : posix.dirname(path);
        const rows = shown.map((name) => ({ name, ...files.entry(posix.join(inside, name)) }));
        if (isMac && call.args.length > 1 && isFolder) call.print(`${typed}:`);
        // An empty folder prints nothing. Printing an empty text would leave a blank line.
        if (rows.length === 0) return;
        if (!isMac) call.print(powerShellList(written(inside), rows));
        else if (call.hasOption(/l/)) call.print(longList(rows));
        else call.print(inColumns(shown));
      });
    },
    cat(call) {
      // On a Mac `cat` without a file prints nothing and doesn't fail. In PowerShell it reaches
      // `each` and its error. One final newline is cut off, because `run` and `save` add one to
      // each printed text.
      if (call.args.length > 0 || !isMac)
        each(call, call.args, (typed) => call.print(files.read(pathOf(typed)).replace(/\n$/, "")));
    },
    mkdir(call) {
      each(call, call.args, (typed) => {
        const path = pathOf(typed);
        const isDeep = !isMac || call.hasOption(/p/);
        // The folders above the new one. For "/Users/ada/a/b" they are Users, ada and a, and the
        // loop tries "/Users", "/Users/ada" and "/Users/ada/a" in that order, since a folder's
        // parent has to be there first.
        const above = path.split("/").slice(1, -1);
        for (const i of isDeep ? above.keys() : []) {
          const one = `/${above.slice(0, i + 1).join("/")}`;
          if (!files.has(one)) files.makeFolder(one);
        }
        // With -p on a Mac a folder that is already there is left alone. Otherwise `makeFolder` is
        // called even then.
        if (!(isMac && isDeep && files.isFolder(path))) files.makeFolder(path);
        tellNew(call, path);
      });
    },
    touch(call) {
      each(call, call.args, (typed) => {
        const path = pathOf(typed);
        // An existing file is written back with its own text, so its content is kept. Folders are
        // left as they are.
        if (!files.isFolder(path)) files.write(path, files.has(path) ? files.read(path) : "");
        tellNew(call, path);
      });
    },
    mv: (call) => transfer(call, (from, to) => files.move(from, to)),
    cp: (call) =>
      transfer(call, (from, to) => {
        // Thrown inside `act`, so that `each` prints it for this source and goes on to the next.
        if (files.isFolder(from) && !call.hasOption(/r/i)) throw new Trouble("folder", from);
        files.copy(from, to);
      }),
    rm(call) {
      each(call, call.args, (typed) => {
        const path = pathOf(typed);
        const isDeep = call.hasOption(/r/i);
        // With -f a missing file counts as success, so this comes before the checks that can
        // throw.
        if (call.hasOption(/f/i) && !files.has(path)) return;
        // Without -r a Mac refuses even an empty folder. PowerShell refuses only one that has
        // something in it, which the next check covers.
        if (isMac && files.isFolder(path) && !isDeep) throw new Trouble("folder", path);
        if (files.isFolder(path) && files.names(path).length > 0 && !isDeep)
          throw new Trouble("has-children", path);
        files.remove(path);
      });
    },
    open(call) {
      // Takes `words`, because "-a" would be missing from `args`. For "open -a Preview" `what` is
      // "-a" and `app` is "Preview".
      const [what = "", app = ""] = call.words.slice(1);
      const isApp = isMac && what === "-a";
      const isAddress = /^https?:/.test(what);
      if (isAddress && deps.openAddress(what)) return;
      // Windows takes a bare name for an app, while a Mac does so only after "-a".
      if ((isApp || !isMac) && deps.openApp(isApp ? app : what)) return;
      if (isApp) return call.fail(`Unable to find application named '${app}'`);
      const path = pathOf(what);
      const cause = "The system cannot find the file specified.";
      if (!isMac) call.fail(`Start-Process: This command cannot be run due to the error: ${cause}`);
      else if (!what) call.fail("Usage: open [-a application] [file or URL ...]");
      else if (isAddress || files.has(path))
        call.fail(`No application knows how to open URL ${isAddress ? what : `file://${path}`}.`);
      else call.fail(`The file ${path} does not exist.`);
    },
    npm(call) {
      const { print } = call;
      // The empty text marks the command as failed without printing more, so that "npm run build
      // && ls" stops after a failed build.
      if (!npm(call.words.slice(1), { files, folder, print })) call.fail("");
    },
  };

  /** PowerShell lists what it has made. */
  function tellNew(call: Call, path: string): void {
    const row = { name: posix.basename(path), ...files.entry(path) };
    if (!isMac) call.print(powerShellList(written(posix.dirname(path)), [row]));
  }

  function transfer(call: Call, act: (from: string, to: string) => void): void {
    const to = call.args.at(-1) ?? "";
    // With fewer than two arguments there is no source, and the empty list makes `each` print the
    // usage.
    const sources = call.args.length > 1 ? call.args.slice(0, -1) : [];
    each(call, sources, (typed) => act(pathOf(typed), pathOf(to)));
  }

  // ---- lines --------------------------------------------------------------------------------------------------------

  /** Runs one command. Returns false if it failed. */
  function runCommand(tokens: readonly string[], print: (text: string) => void): boolean {
    // The tokens still have their quotes here, so a quoted ">" isn't found.
    const at = tokens.findIndex((one) => /^>>?$/.test(one));
    const own = tokens.slice(0, at < 0 ? undefined : at);
    const words = own.flatMap(expand);
    const [name = ""] = words;
    const target = at < 0 ? "" : (expand(tokens[at + 1] ?? "")[0] ?? "");
    // The lines kept for the file. Within this function the name hides the outer `written`.
    const written: string[] = [];
    let isFine = true;
    // Goes to `print` directly, past the redirect. An empty text only marks the failure.
    const fail = (text: string) => {
      isFine = false;
      if (text) print(isMac ? text : `\u001B[91m${text}\u001B[0m`);
    };
    const verb = verbOf(name);
    // An argument without a match stops the whole command before it starts, so "rm *.pdf" doesn't
    // run with an empty list.
    const unmatched = own.find((token) => expand(token).length === 0);
    if (unmatched) fail(isMac ? `zsh: no matches found: ${unmatched}` : "");
    else if (!verb) fail(unknown(name));
    else {
      const options = words.slice(1).filter((one) => /^-\w/.test(one));
      commands[verb]({
        verb,
        words,
        args: words.slice(1).filter((one) => !/^-\w/.test(one)),
        hasOption: (option) => options.some((one) => option.test(one)),
        print: at < 0 ? print : (text) => void written.push(text),
        fail,
      });
    }
    // Done even if the command failed: "cat nothing > a.txt" prints the error and leaves an empty
    // a.txt. It comes before the return because a failed save makes the command fail too.
    if (at >= 0) save(target, written, tokens[at] === ">>", fail);
    return isFine;
  }

  function save(
    target: string,
    lines: readonly string[],
    adds: boolean,
    fail: (text: string) => void,
  ): void {
    const path = pathOf(target);
    try {
      // With ">>" a missing file counts as empty.
      const before = adds && files.has(path) ? files.read(path) : "";
      files.write(path, before + lines.map((line) => `${line}\n`).join(""));
    } catch (error) {
      if (!(error instanceof Trouble)) throw error;
      const why = UNIX_REASONS[error.reason].toLowerCase();
      fail(
        isMac
          ? `zsh: ${why}: ${target}`
          : `Out-File: Could not find a part of the path '${written(path)}'.`,
      );
    }
  }

  function runLine(line: string, print: (text: string) => void): void {
    // Takes out the escapes, then the complete quotes. A quote that remains has no partner: "echo
    // don't" leaves one, "echo don\'t" on a Mac doesn't. The escapes must go first, or an escaped
    // quote could pair with a real one.
    const bare = (isMac ? line.replace(/\\[^]/g, "") : line).replace(/"[^"]*"|'[^']*'/g, "");
    const [open] = /["']/.exec(bare) ?? [];
    if (open)
      return print(
        isMac
          ? `zsh: unmatched ${open}`
          : `\u001B[91mParserError: The string is missing the terminator: ${open}.\u001B[0m`,
      );
    let command: string[] = [];
    let isFine = true;
    let isSkipped = false;
    // Runs the command collected so far, then decides from the operator after it whether the next
    // is skipped. A skipped command leaves `isFine` as it was: in "a && b || c" with a failing, b
    // is skipped and c runs. After ";" or a pipe nothing is skipped.
    const finish = (next: string) => {
      // Of several commands joined by a pipe, only the last one prints.
      const isPiped = next === "|";
      if (command.length > 0 && !isSkipped)
        isFine = runCommand(command, isPiped ? () => undefined : print);
      command = [];
      isSkipped = (next === "&&" && !isFine) || (next === "||" && isFine);
    };
    // A redirect stays among the tokens of its command, for `runCommand` to find. The other
    // operators end the command.
    for (const [token, operator] of line.matchAll(TOKEN[deps.system]))
      if (operator && !operator.startsWith(">")) finish(operator);
      else command.push(token);
    finish("");
  }

  return {
    history,
    prompt: () =>
      isMac
        ? `\u001B[90m${user}@quay\u001B[0m \u001B[94m${folderName()}\u001B[0m \u001B[90m%\u001B[0m `
        : `PS ${written(folder)}> `,
    title: () => (isMac ? `${folder === home ? user : folderName()} — -zsh` : "PowerShell"),
    run(line) {
      const printed: string[] = [];
      // Reset for each line, as only the `clear` command sets it.
      clear = false;
      // A blank line prints nothing and isn't kept in the history.
      if (line.trim()) {
        history.push(line);
        runLine(line, (text) => void printed.push(text));
      }
      return { printed: printed.map((text) => `${text}\n`).join(""), clear };
    },
    complete(line) {
      const [word = ""] = /\S*$/.exec(line) ?? [];
      // The folder is checked first, so that a half-typed path to nowhere gives no match. An empty
      // word isn't completed.
      const found = word && files.isFolder(pathOf(posix.dirname(word))) ? matches(`${word}*`) : [];
      const [only = ""] = found;
      // With no match or several the line stays as it is. With one, "cat gar" in Letters becomes
      // "cat garden.txt ". A folder gets a separator instead of the space, so that typing can go
      // on inside it.
      if (found.length !== 1) return line;
      const end = files.isFolder(pathOf(only)) ? (isMac ? "/" : "\\") : " ";
      return line.slice(0, line.length - word.length) + only + end;
    },
  };
}

// ---- lists ----------------------------------------------------------------------------------------------------------

interface Row extends Entry {
  name: string;
}

const pad = (value: string | number, width: number) => String(value).padStart(width);
/**
 * Counts UTF-8 bytes, not characters. A folder's null counts as 0.
 */
const sizeOf = ({ text }: Entry) => new TextEncoder().encode(text ?? "").length;

/** Fills each column from top to bottom. */
function inColumns(names: readonly string[]): string {
  // The next multiple of 8 above the longest name, so at least one space follows each. "Documents"
  // has 9 letters, which gives a width of 16 and room for 5 columns. A name too long for the
  // screen still gets one column.
  const width = (Math.floor(Math.max(...names.map((one) => one.length)) / 8) + 1) * 8;
  const columns = Math.max(1, Math.floor(COLUMNS / width));
  const height = Math.ceil(names.length / columns);
  // Row i takes every `height`-th name: seven names in two rows put numbers 0, 2, 4 and 6 in the
  // first.
  const rows = Array.from({ length: height }, (_, i) =>
    names
      .filter((_name, at) => at % height === i)
      .map((name) => name.padEnd(width))
      .join("")
      .trimEnd(),
  );
  return rows.join("\n");
}

function longList(rows: readonly Row[]): string {
  const lines = rows.map((row) => {
    const mode = row.text === null ? "drwxr-xr-x" : "-rw-r--r--";
    const size = row.text === null ? 96 : sizeOf(row);
    return `${mode}  1 ada  staff  ${pad(size, 5)} ${row.changed} ${row.name}`;
  });
  return [`total ${rows.length * 8}`, ...lines].join("\n");
}

/** Folders come first. */
function powerShellList(folder: string, rows: readonly Row[]): string {
  // The leading digit puts folders before files. Within each group the lowered names decide.
  const rank = ({ text, name }: Row) => (text === null ? "0" : "1") + name.toLowerCase();
  const lines = rows
    .toSorted((a, b) => (rank(a) < rank(b) ? -1 : 1))
    .map((row) => {
      // "15 Sep 09:41" gives "15" and "09:41". The month is skipped and written as 09 below, so
      // `changed` has to be a day in September.
      const [day, , time] = row.changed.split(" ");
      const size = row.text === null ? "" : sizeOf(row);
      const mode = row.text === null ? "d----" : "-a---";
      return `${mode}          ${day}/09/2026    ${time} ${pad(size, 14)} ${row.name}`;
    });
  const head = "Mode                 LastWriteTime         Length Name";
  const rule = "----                 -------------         ------ ----";
  return ["", `    Directory: ${folder}`, "", head, rule, ...lines, ""].join("\n");
}
