import { expect, test } from "vitest";
import {
  ACTIONS,
  COMMANDS,
  isCommand,
  parseCommand,
  validateCommand,
} from "./dictation-commands.ts";
import { segmentInline } from "./dictation-inline.ts";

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

test.each([
  ["hello comma world period", "hello, world."],
  ["first new line second", "first\nsecond"],
  ["end new paragraph start", "end\n\nstart"],
  ["wait dot dot dot", "wait…"],
  ["is it  done question mark", "is it done?"],
  ["new line new line", "\n\n"],
  ["PERIOD", "."],
  ["period hello", ". hello"],
  ["A period of time period", "A period of time."],
  ["use a semi colon comma not the comma", "use a semi colon, not the comma"],
  ["I can't do that period we met her comma too", "I can't do that. we met her, too"],
  ["in this period comma sales grew period", "in this period, sales grew."],
  ["We went home period She stayed.", "We went home. She stayed."],
  ["option a new line option b", "option a\noption b"],
  ["room a new line room b", "room a\nroom b"],
  ["thanks for the flowers period can you call me", "thanks for the flowers. can you call me"],
  ["i think of you all the time period", "i think of you all the time."],
  ["i need some time period", "i need some time."],
  ["we spoke at the same time period", "we spoke at the same time."],
  ["take care of her period", "take care of her."],
  ["please see the attached period", "please see the attached."],
  ["i have a cold period he got hurt period", "i have a cold. he got hurt."],
  ["Hello comma how are you question mark.", "Hello, how are you?"],
  ["I am late full stop see you soon full stop", "I am late. see you soon."],
  ["We spoke at that time full stop.", "We spoke at that time."],
  ["Hello comma look at the colon.", "Hello, look at the colon."],
  ["Are you coming, question mark?", "Are you coming?"],
  ["What a day. Exclamation mark!", "What a day!"],
  ["Hello comma is this a new line?", "Hello, is this a new line?"],
])("“%s” folds", (said, text) => {
  expect(segmentInline(said)).toBe(text);
});

test.each([
  "say  period.",
  "open quote hi close quote",
  "",
  " ",
  "we offer a trial period of two weeks",
  "The Victorian period was long",
  "We discussed it with the Victorian period in mind.",
  "during that period we sold more",
  "there's a big question mark over it",
  "his colon surgery went well",
  "She survived colon cancer, and wrote about it.",
  "we launched a new line of shoes",
  "we launched a new line last week",
  "I wrote a new paragraph about it",
  "our new line is out",
  "over a three month period we sold more",
  "after a very stressful period we moved to leeds",
  "i get paid at the end of each pay period",
  "the sigmoid colon was normal and the transverse colon inflamed",
  "she missed her period",
  "The train came to a full stop.",
  "Every sentence needs a full stop at its end.",
  "my essay is about the tudor period and the church",
  "in that period i lived with my aunt",
])("“%s” is unchanged", (text) => {
  expect(segmentInline(text)).toBe(text);
});
