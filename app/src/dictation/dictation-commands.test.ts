import { expect, test } from "vitest";
import {
  ACTIONS,
  COMMANDS,
  isCommand,
  parseCommand,
  validateCommand,
} from "./dictation-commands.ts";

test("every trigger parses to its own command", () => {
  const lost = COMMANDS.flatMap((row) => row.triggers.filter((said) => parseCommand(said) !== row));
  expect(lost).toEqual([]);
});

test.each([
  ["New line.", "newline"],
  ["new line .", "newline"],
  ["Please, delete that", "delete-last"],
  ["hey Moxel new paragraph", "new-paragraph"],
  ["Moxel, please, undo", "undo"],
  ["new line please", "newline"],
  ["delete that, thanks", "delete-last"],
  ["delete the last sentence", "delete-sentence"],
  ["remove that last sentence!", "delete-sentence"],
  ["Done.", "wt-stop"],
  ["Period.", "insert-char"],
])("“%s” is %s", (said, action) => {
  expect(parseCommand(said)?.action).toBe(action);
});

test.each([
  "I'm done",
  "delete that thanks please",
  "delete that. thanks",
  "new  line",
  "please",
  "constructor",
  "",
])("“%s” is text", (said) => {
  expect(isCommand(said)).toBe(false);
});

test.each([
  [{ action: " undo ", format: "bold", more: 1 }, { action: "undo" }],
  [
    { action: "format", format: "Bold " },
    { action: "format", format: "bold" },
  ],
  [
    { action: "insert-char", char: "\n\n" },
    { action: "insert-char", char: "\n\n" },
  ],
  [
    { action: "insert-char", char: "1234567👍" },
    { action: "insert-char", char: "1234567" },
  ],
  [
    { action: "rewrite", instruction: ` ${"x".repeat(300)}` },
    { action: "rewrite", instruction: "x".repeat(200) },
  ],
  [{ action: "format", format: "strikethrough" }, null],
  [{ action: "rewrite", instruction: " " }, null],
  [{ action: "insert-char" }, null],
  [{ action: "toString" }, null],
  ["undo", null],
  [null, null],
])("validates the model's %j as %j", (candidate, command) => {
  expect(validateCommand(candidate)).toEqual(command);
});

test("accepts every action from a model", () => {
  const more = { format: "bold", char: "-", instruction: "shorter" };
  const taken = [...ACTIONS].filter((action) => validateCommand({ action, ...more }));
  expect(taken).toHaveLength(18);
});
