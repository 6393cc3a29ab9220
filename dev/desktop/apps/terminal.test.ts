/*
 * Drives the simulated terminal as a user would, by typing, clicking and pressing keys on a
 * desktop, and reads the result from the focused field. `openTerminal` makes a new desktop for
 * each case, so files and folders changed in one don't reach another. Within a case the shell
 * keeps its state, and later lines build on earlier ones. The tables cover the commands of both
 * systems, and the tests after them cover the build, editing, keys and pasting.
 */
import { expect, test } from "vitest";
import { pressKeys } from "#dev/test-kit/at-desktop.ts";
import { createDesktop } from "../desktop.ts";
import { readField } from "../accessibility.ts";
import { scenes } from "../scenes.ts";

/**
 * The `pid` that terminal.ts gives its app. The two must stay equal.
 */
const TERMINAL = 5_000_845;

function openTerminal(system: "mac" | "windows" = "mac") {
  const desk = createDesktop(scenes.morning, { system });
  desk.bringToFront(TERMINAL);
  // A function, because the text changes with each key and has to be read afresh.
  const text = () => desk.focusedField()?.text.value ?? "";
  return {
    desk,
    text,
    press: (...keys: string[]) => pressKeys(desk, ...keys),
    /** Returns what the last of the lines printed. */
    run: (lines: string): string => {
      desk.type(`${lines}\n`);
      const shown = text().split("\n");
      const prompt = /^(?:ada@quay .+ % |PS .+> )/;
      // The final line is the new, empty prompt, so the search leaves it out and finds the prompt
      // of the last command. What lies between the two is its output. After `clear` no earlier
      // prompt is left: the index is -1 and the result is empty.
      const from = shown.findLastIndex((line, i) => prompt.test(line) && i < shown.length - 1);
      return shown.slice(from + 1, -1).join("\n");
    },
  };
}

test.each([
  ["ls", "Documents       Downloads       Letters         harbour"],
  ["cd letters\npwd", "/Users/ada/Letters"],
  ["cat Letters/garden.txt | wc", "zsh: command not found: wc"],
  ["echo 'two  words' > a.txt; echo three >> a.txt && cat a.txt", "two  words\nthree"],
  ["cat nothing && echo yes", "cat: nothing: No such file or directory"],
  ["echo lost > Letters", "zsh: is a directory: Letters"],
  ["cd harbour/package.json", "cd: not a directory: harbour/package.json"],
  ["mkdir -p a/b\ntouch a/b/c\nmv a Letters\nls Letters/a/b", "c"],
  ["mv Letters Letters/a", "mv: Letters: Invalid argument"],
  ["rm Letters", "rm: Letters: is a directory"],
  ["rm -r Letters\nls Letters", "ls: Letters: No such file or directory"],
  ["rm Letters/*.txt\nls Letters", ""],
  ["rm *.pdf", "zsh: no matches found: *.pdf"],
  ["echo don't", "zsh: unmatched '"],
  ["open -a Preview", "Unable to find application named 'Preview'"],
  ["date", "Tue 15 Sep 2026 09:41:00 BST"],
  ["ls\nhistory", "    1  ls\n    2  history"],
  ["clear", ""],
])("on a Mac %j prints %j", (lines, printed) => {
  expect(openTerminal().run(lines)).toBe(printed);
});

// Checks only for a part of the output, since PowerShell's listings and errors have more around
// the part that matters.
test.each([
  ["cd letters\npwd", "\nPath\n----\nC:\\Users\\Ada\\Letters\n"],
  ["gc letters\\nothing.txt", "'C:\\Users\\Ada\\letters\\nothing.txt' because it does not exist."],
  ["ls Letters/t*", "51 tickets.txt"],
  ["touch a.txt", "touch: The term 'touch' is not recognized as a name of a cmdlet"],
  ["ni a.txt", "-a---          15/09/2026    09:41              0 a.txt"],
  ["rm Letters", "has children and the Recurse parameter was not specified."],
  ["rm -Recurse Letters\nls Letters", "Get-ChildItem: Cannot find path"],
])("on Windows %j prints %j", (lines, printed) => {
  expect(openTerminal("windows").run(lines)).toContain(printed);
});

test("a build fails at the misspelt property, and passes once the file is mended", () => {
  const { run } = openTerminal();
  expect(run("cd harbour\nnpm run build")).toContain(
    "src/gates.ts:8:23 - error TS2551: Property 'draugt' does not exist on type 'Ship'. Did you mean 'draught'?",
  );
  expect(run("npm run biuld")).toContain("npm run build");
  // Still in harbour, because the first run changed the folder. The redirect replaces the whole
  // file, and the misspelt property goes with it.
  expect(run("echo 'const fine = 1;' > src/gates.ts\nnpm run build")).not.toContain("error");
});

test("only the last line can be edited, wherever the user has clicked", () => {
  const { desk, press, text, run } = openTerminal();
  run("ls");
  const before = text();
  const word = desk.words().find((one) => one.text === "Downloads")?.at ?? { x: 0, y: 0 };
  desk.click({ x: word.x + 4, y: word.y + 4 }, { clicks: 2 });
  press("cmd", "c");
  expect(new TextDecoder().decode(desk.readClipboard().get("text/plain"))).toBe("Downloads");
  // The marked word is in the old output, so these must delete nothing. The comparison with
  // `before` at the end would show it.
  for (let i = 0; i < 3; i++) press("backspace");
  desk.type("acho");
  // Moves the caret from the end of "acho" to just after the "a", which the backspace then
  // removes. Typing "e" there gives "echo", so the caret does move within the last line.
  for (let i = 0; i < 3; i++) press("left");
  press("backspace");
  desk.type("e");
  expect(text()).toBe(`${before}echo`);
});

test.each(["mac", "windows"] as const)("the usual keys work on %s", (system) => {
  const { desk, press, text, run } = openTerminal(system);
  // What stands after the prompt on the last line. The dot doesn't match a newline, so earlier
  // lines can't be caught.
  const line = () => /(?:% |> )(.*)$/.exec(text())?.[1];
  run("pwd\ncd Letters");
  press("up");
  press("up");
  expect(line()).toBe("pwd");
  press("down");
  expect(line()).toBe("cd Letters");
  press("ctrl", "c");
  expect(line()).toBe("");
  expect(text()).toContain("cd Letters^C");
  desk.type("cat gar");
  press("tab");
  expect(line()).toBe("cat garden.txt ");
});

test("pasted lines run, and the accessibility API can't set the text", () => {
  const { desk, press, text } = openTerminal();
  // Only "pwd" is followed by a newline, so it runs at once, while "whoami" waits at the prompt.
  desk.writeClipboard(new Map([["text/plain", new TextEncoder().encode("pwd\nwhoami")]]));
  press("cmd", "v");
  expect(text()).toMatch(/% pwd\n\/Users\/ada\nada@quay ~ % whoami$/);
  expect(readField(desk)?.settable).toBe(false);
});
