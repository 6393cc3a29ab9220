/*
 * Pins the exact wording of the cards and spoken lines, mostly as tables of input and expected
 * text, so a changed word or line break fails here. The step tables build their input with `ask`,
 * pass it to `actionCardText`, and read the result twice: its text as the user sees it, and its
 * `act` and `to`, which state what a yes covers. The same result goes on to `actionButtons`, which
 * picks the button from `act`. The other tables call one function each, and no test depends on
 * another having run.
 */
import { expect, test } from "vitest";
import type { TierDetail } from "#main/agents/gates/cu-action-tier/index.ts";
import {
  asksForWords,
  actionButtons,
  actionCardText,
  appName,
  cardRows,
  cleanFragment,
  endSpeech,
  type StepAsk,
} from "./computer-cards.ts";

// "Booking.com" stays whole because the id pattern needs a lowercase start and two dotted parts
// after it. In the "Contoso" id, the underscore, the 13 characters after it and "!App" are
// dropped, then the last dotted part is kept. A blank name falls back to "this app".
test.each([
  { app: "com.apple.Notes", name: "Notes" },
  { app: "com.example.photo_editor", name: "Photo editor" },
  { app: "Booking.com", name: "Booking.com" },
  { app: "Contoso.Ledger_1a2b3c4d5e6f7!App", name: "Ledger" },
  { app: "Ink\u202E\nwell", name: "Ink well" },
  { app: " ", name: "this app" },
])("$app is called $name", ({ app, name }) => {
  expect(appName(app)).toBe(name);
});

/**
 * `detail` is spread after the default app, so a row can replace Mail with its own app. A row that
 * sets only `bundle` keeps Mail as its app, yet still counts as a terminal.
 */
const ask = (why: StepAsk["why"], detail: TierDetail, recipients = ""): StepAsk => ({
  tier: "confirm",
  why,
  detail: { app: "com.apple.mail", ...detail },
  recipients,
});

/**
 * Three lines joined by spaces take 452 characters and four take 603. The card's room for quoted
 * text lies between the two, so three are quoted and 12 - 3 = 9 are counted as left over.
 */
const LINES = Array.from({ length: 12 }, (_, at) => `${at}`.padEnd(150, "."));

// An empty `card` means that no question may be asked. That covers money, and terminal input that
// the card can't show in full: no command at all, 300 lines that come to 899 characters, or a
// pasted part, given as null. Terminal lines keep their breaks, while other typed text is joined
// into one line. A dialog's "OK" is asked about as a click even with a recipient, because the
// dialog's warning need not describe the button.
test.each([
  {
    step: ask("effect", { effect: "out", word: "senden", label: "Senden" }, "ada@x.org"),
    card: "It’s ready. Want me to send it to ada@x.org?\n“Senden” in Mail",
    approve: "Yes",
  },
  {
    step: ask("consequential-label", { word: "post", label: "Post now" }),
    card: "Want me to post it?\n“Post now” in Mail",
    approve: "Yes",
  },
  {
    step: ask("effect", { effect: "del", word: "delete", count: 9, keys: "cmd+delete" }),
    card: "Want me to delete these 9?\nIn Mail",
    approve: "Yes",
  },
  {
    step: ask("effect", { effect: "del-forever", count: 5 }),
    card: "Want me to delete these 5 for good?\nIn Mail",
    approve: "Yes",
  },
  {
    step: ask("submit-key", { keys: "cmd+return" }),
    card: "Can I press ⌘↩ in Mail?\nThat may send or submit what is there.",
    approve: "Allow",
  },
  {
    step: ask("type-uncovered", { text: "See you\nat the river" }),
    card: "Can I type this in Mail?\n“See you at the river”",
    approve: "Allow",
  },
  {
    step: ask("type-newline", { text: "See you\n" }),
    card: "Can I type this in Mail?\n“See you”\nA line break may send it.",
    approve: "Allow",
  },
  {
    step: ask("type-newline", { text: "ls\n", app: "Terminal", bundle: "com.apple.Terminal" }),
    card: "Can I type this in Terminal?\n“ls”\nThe line break runs it as a command.",
    approve: "Allow",
  },
  {
    step: ask("type-newline", {
      text: "ls\nrm a\n",
      app: "Terminal",
      bundle: "com.apple.Terminal",
    }),
    card: "Can I type this in Terminal?\n“ls\nrm a”\nThe line break runs it as a command.",
    approve: "Allow",
  },
  ...["", "ls\n".repeat(300)].map((text) => ({
    step: ask("type-newline", { text, bundle: "com.apple.Terminal" }),
    card: "",
    approve: "Allow",
  })),
  {
    step: {
      ...ask("type-newline", { text: " -v\n", bundle: "com.apple.Terminal" }),
      unsent: [null],
    },
    card: "",
    approve: "Allow",
  },
  {
    step: ask("power-item", { item: "sign-out", label: "Sign out", app: "explorer.exe" }),
    card: "Sign you out of Windows?\n“Sign out” in Explorer",
    approve: "Allow",
  },
  ...["Empty Recycle Bin", "Endgültig löschen"].map((label) => ({
    step: ask("consequential-label", { word: "empty trash", label }),
    card: `Want me to delete it for good?\n“${label}” in Mail`,
    approve: "Yes",
  })),
  {
    step: ask("consequential-label", { word: "empty trash", label: "Empty Trash" }),
    card: "Want me to empty the Trash?\n“Empty Trash” in Mail",
    approve: "Yes",
  },
  {
    step: ask("effect", { effect: "out", from: "dialog", label: "OK" }, "ada@x.org"),
    card: "Can I click “OK” in Mail?",
    approve: "Allow",
  },
  {
    step: ask("effect", { effect: "out", word: "video", label: "Video call" }, "ada@x.org"),
    card: "Want me to call?\n“Video call” in Mail",
    approve: "Yes",
  },
  {
    step: ask("effect", { effect: "out", word: "repost", label: "Repost" }),
    card: "Can I click “Repost” in Mail?",
    approve: "Allow",
  },
  {
    step: ask("effect", { effect: "del", from: "dialog", label: "Cancel visit" }),
    card: "Want me to cancel it?\n“Cancel visit” in Mail",
    approve: "Yes",
  },
  ...["Invite others to join", "Leave a comment", "Don’t cancel"].map((label) => ({
    step: ask("effect", { effect: "out", from: "dialog", label }),
    card: `Can I click “${label}” in Mail?`,
    approve: "Allow",
  })),
  {
    step: ask("effect", { effect: "overwrite", word: "don't save", label: "Don’t Save" }),
    card: "Can I click “Don’t Save” in Mail?",
    approve: "Allow",
  },
  {
    step: { ...ask("effect", { effect: "out", word: "send" }), unsent: LINES },
    card: `Want me to send it?\nIn Mail\n“${LINES.slice(0, 3).join(" ")}…”\nand 9 more lines`,
    approve: "Yes",
  },
  { step: ask("unlabelled", {}), card: "Can I click here in Mail?", approve: "Allow" },
  {
    step: ask("no-probe", { verb: "scroll" }),
    card: "Can I scroll here in Mail?",
    approve: "Allow",
  },
  { step: ask("effect", { effect: "money", label: "Buy" }), card: "", approve: "Allow" },
])("asks: $card", ({ step, card, approve }) => {
  const asked = actionCardText(step);
  expect(asked?.text ?? "").toBe(card);
  // A refused step has no buttons, so `approve` is not compared in the rows with an empty `card`.
  if (asked) expect(actionButtons(asked)).toEqual({ approve, deny: "Not now" });
});

// `to` can say more than the title does. Without a count, the title says "it for good", while `to`
// says "1 of the mails for good", since a missing count is taken as 1 and Mail holds mails.
test.each([
  [ask("effect", { effect: "out", word: "send" }, "Ada"), { act: "send", to: "Ada" }],
  [ask("effect", { effect: "del", count: 9 }), { act: "delete", to: "9 of the mails" }],
  [ask("effect", { effect: "del-forever" }), { act: "delete", to: "1 of the mails for good" }],
  [ask("unlabelled", { label: "Save" }), { act: "click", to: "Save" }],
])("a card hands on what a yes to it allows", (step, meaning) => {
  expect(actionCardText(step)).toMatchObject(meaning);
});

// One row too many or one row too long rejects the whole list, not just that row. "For 45 minutes"
// gets the clock by its word, and a row that matches no pattern gets the dot.
test.each([
  { name: "two short rows", rows: ["In Notes", "For 45 minutes"], icons: ["dot", "clock"] },
  { name: "nine rows", rows: Array(9).fill("a"), icons: null },
  { name: "a long row", rows: ["a".repeat(201)], icons: null },
  { name: "no rows", rows: [], icons: null },
])("a card with $name", ({ rows, icons }) => {
  // "Start?" has no bullet, so it must not come back as a row.
  const text = ["Start?", ...rows.map((row) => `• ${row}`)].join("\n");
  expect(cardRows(text)?.map(({ icon }) => icon) ?? null).toEqual(icons);
});

test("a long fragment is cut to its limit between characters", () => {
  // The text is 13 UTF-16 units long, as each otter takes two. Cutting to 10, to leave room for
  // the ellipsis, would split the first otter, so it goes entirely, and the space before it is
  // trimmed.
  expect(cleanFragment("an otter 🦦🦦", 11)).toBe("an otter…");
});

// Rows without an app check lines that name none, except "failed", which shows the "this app"
// fallback.
test.each([
  { outcome: "succeeded", app: "com.apple.Notes", line: "Done in Notes." },
  { outcome: "declined", line: "I stopped. Want me to change anything?" },
  { outcome: "user-input", line: "I stopped. Want me to change anything?" },
  { outcome: "needs-user", line: "This step needs you." },
  { outcome: "time-limit", app: "Mail", line: "Time’s up for this job in Mail." },
  { outcome: "failed", line: "Moxel stopped in this app." },
])("$outcome is told as: $line", ({ outcome, app, line }) => {
  expect(endSpeech(outcome, app)).toBe(line);
});

test.each([
  ["Which folder should I use?", true],
  ["I found two accounts. For the invoice, which one should I use?", true],
  ["Who should I send it to?", true],
  ["What’s the title?", true],
  ["Can you tell me where it is?", true],
  ["Should I use Work or Personal?", true],
  ["Which account should I use? There are two: Work and Personal.", true],
  ["When you’re ready, should I send it?", false],
  ["Is this the right folder?", false],
  ["What about the second one?", false],
  ["Should I use the folder I found, or not?", false],
  ["Soll ich Arbeit oder Privat nehmen?", true],
  ["Soll ich den Ordner nehmen oder nicht?", false],
  ["Want me to delete these 2 messages or drafts?", false],
  ["Shall I send it to the person who asked?", false],
])("“%s” asks for words: %s", (question, expected) => {
  expect(asksForWords(question)).toBe(expected);
});
