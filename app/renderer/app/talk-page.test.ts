/*
 * Runs the talk page and its listeners against a faked bridge: `push` delivers events to the page,
 * `asked` records calls that it makes, and the tests read the document, `conversation` and
 * `pageState`. A typed answer comes as `answer:start`, `answer:token` and then `answer:done` or
 * `answer:error`, a spoken one as `moxel:talk:transcript` followed by its own token, point and
 * done events. Both kinds share one list of turns, so several tests interleave them. The window
 * must be open before the start functions run, because `startTalkPage` looks up its elements once.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { PageSettings } from "#bridge/types/settings.ts";
import { openMainWindow, push } from "#dev/test-kit/page/main-window.chromium.ts";
import { QUESTION_MAX } from "#page/lib/words/question-length.ts";
import { startAccount } from "./account/index.ts";
import { byId, field } from "./elements.ts";
import { conversation } from "./exchanges.ts";
import { startNotices } from "./listeners/notices.ts";
import { setListening } from "./listening/index.ts";
import { startTalkTurns } from "./listeners/talk-turn.ts";
import { startTypedAnswers } from "./listeners/typed-answer.ts";
import { ntDiscussionStarted } from "./notes/discussion.ts";
import { pageState } from "./page-state.ts";
import { startTalkPage } from "./talk-page.ts";
import { startVoice } from "./voice.ts";

/** Every bridge call that the page makes. */
let asked: unknown[][];
/**
 * Only calls wrapped in this are recorded, under the short name given here. The other fakes answer
 * without a trace, so they don't disturb the exact comparisons with `asked`.
 */
const noted =
  (name: string) =>
  async (...args: unknown[]) =>
    void asked.push([name, ...args]);

beforeEach(() => {
  asked = [];
  const ov = {
    answerAsk: noted("ask"),
    cancel: noted("cancel"),
    sideSet: noted("side"),
    askBoxShown: () => {},
    authStatus: async () => ({ signedIn: false }),
    sessionEpoch: async () => 1,
    // Sign-in is refused because an update is needed, and the update is refused with a line of its
    // own. The test of the notice's action button walks through both.
    authSignIn: async () => ({ ok: false, error: "client_update_required" }),
    openExternal: noted("open"),
    updateRunRequired: async () => ({ ok: false, step: "install", line: "Once your notes end." }),
  };
  const moxel = { ttsPlayback: noted("playback") };
  openMainWindow({ ov, moxel });
  const settings = { account: {}, tts: { provider: "managed" } } as unknown as PageSettings;
  // `pageState` is one object shared by the whole module, so a test that ends in the middle of an
  // answer would leave `streaming` on, and the next submit would count as a stop.
  Object.assign(pageState, { settings, streaming: false, asked: null });
  const starts = [startAccount, startVoice, startNotices, startTypedAnswers, startTalkTurns];
  for (const start of starts) start();
  // Only this one task is declined. For any other the page is told that it was taken.
  startTalkPage(async (task) => task !== "the impossible");
});

const read = (selector: string) => document.querySelector(selector)?.textContent;
/**
 * Without words it submits what the box already holds. The event goes straight to the form, so the
 * guards on Return and on the button's double-click are not involved.
 */
function send(words = ""): void {
  const field = document.querySelector<HTMLTextAreaElement>("#ask");
  if (field && words) field.value = words;
  document.querySelector(".talk-ask")?.dispatchEvent(new Event("submit", { cancelable: true }));
}

/**
 * A full reply with a language tag, a drawing block and a point tag. After stripping, "Press
 * Share." is all that is left to read.
 */
const WHOLE = "[LANG:en]\n```moxel\n[TARGET:n1:Share]\n```\nPress Share. [POINT:none]";

/**
 * Switches the panels by hand, without the page's own navigation.
 */
const standOn = (page: string) => {
  for (const one of document.querySelectorAll<HTMLElement>("[role=tabpanel]"))
    one.hidden = one.id !== page;
};

test("shows a question, and its answer without tags", async () => {
  standOn("page-ask");
  send("@moxel how do I share this?");
  expect(asked).toEqual([["ask", { feature: "moxel", text: "how do I share this?" }]]);
  push("answer:start", { feature: "moxel", userMoxel: null, turnId: "t1" });
  // The fence is cut in the middle of its name, so code that judged each piece alone would let
  // "```mox" through. The check runs after each piece because a tag may not flash up even for a
  // moment.
  for (const piece of ["[LANG:en]\n```mox", "el\n[TARGET:n1:Share]\n", "```\nPress"]) {
    push("answer:token", { text: piece });
    expect(read(".talk-answer")).not.toMatch(/[[\]`]/);
  }
  expect(read(".talk-answer")).toBe("Press");
  // Emptied so that the comparison below sees only what the end of the answer causes.
  asked = [];
  push("answer:done", { text: WHOLE, lane: "point" });
  expect(read(".talk-question")).toBe("@moxel how do I share this?");
  expect(read(".talk-answer")).toBe("Press Share.");
  await vi.waitFor(() => expect(asked).toEqual([["side", false]])); // the window would cover the drawing
  expect(conversation.recentExchanges).toEqual([
    { question: "@moxel how do I share this?", answer: "Press Share." },
  ]);
});

test("a drawn answer closes the window only where the user waits for it", async () => {
  // Plays an answer with a drawing on the given page, with `next` already in the box. Of the three
  // calls only the last has both the ask page and an empty box, so one `side` call is expected for
  // three answers.
  const answerOver = (page: string, next: string) => {
    standOn(page);
    field("ask").value = next;
    push("answer:start", { feature: "ask", userMoxel: "Where is it?" });
    push("answer:done", { text: WHOLE });
  };
  answerOver("page-notes", "");
  answerOver("page-ask", "and how do I print i");
  answerOver("page-ask", "");
  await vi.waitFor(() => expect(asked).not.toEqual([]));
  expect(asked).toEqual([["side", false]]);
});

test("a question typed while another app has the keyboard is sent from the page's own box", () => {
  push("compose:state", { active: true });
  // The emoji is two UTF-16 units, so "Why?👍" has length 6 and Backspace asks for a cut at 5, in
  // the middle of the pair. The cut has to take the whole emoji to leave "Why?".
  for (const key of ["Why?", "👍", "Backspace"]) push("compose:key", { key });
  push("compose:submit", {});
  expect(asked).toEqual([["ask", { feature: "ask", text: "Why?" }]]);
  expect(document.querySelector<HTMLTextAreaElement>("#ask")).toMatchObject({
    value: "",
    placeholder: "Ask about what you see or hear…",
  });
});

test("a spoken turn is shown like a typed one, and a hold without words leaves it alone", () => {
  push("moxel:talk:transcript", { transcript: " Where is it? " });
  push("moxel:talk:answer:token", { text: "On **the left**" });
  // A blank transcript starts no turn, so the point and done events after it still complete the
  // first one.
  push("moxel:talk:transcript", { transcript: " " });
  push("moxel:talk:answer:point", {});
  push("moxel:talk:answer:done", {});
  expect([read(".talk-question"), read(".talk-answer"), read(".talk-answer strong")]).toEqual([
    "Where is it?",
    "On the left",
    "the left",
  ]);
  // The page shows the bold text as an element, while the conversation keeps the Markdown source.
  // The question is kept without its outer spaces.
  expect(conversation.recentExchanges).toEqual([
    { question: "Where is it?", answer: "On **the left**" },
  ]);
});

test("a spoken guide that only draws is shown with what Moxel says to it", () => {
  push("moxel:talk:transcript", { transcript: "How do I share this?" });
  push("moxel:talk:answer:token", { text: "```moxel\n[TARGET:n1:Share]\n```" });
  push("moxel:talk:answer:point", {});
  // The streamed reply is nothing but a drawing block and strips to an empty text, so the sentence
  // has to come from `done`.
  push("moxel:talk:answer:done", { text: "To send this, press Share." });
  expect(read(".talk-answer")).toBe("To send this, press Share.");
});

test.each([
  ["spoken", "typed"],
  ["typed", "spoken"],
])("a %s question takes over from a %s answer that has not ended", async (newer) => {
  const typed = {
    start: () => push("answer:start", { feature: "moxel", userMoxel: "Typed?" }),
    say: (text: string) => push("answer:token", { text }),
    end: () => push("answer:done", { text: "By keyboard." }),
    whole: { question: "Typed?", answer: "By keyboard." },
  };
  const spoken = {
    start: () => push("moxel:talk:transcript", { transcript: "Spoken?" }),
    say: (text: string) => push("moxel:talk:answer:token", { text }),
    end: () => push("moxel:talk:answer:done", {}),
    whole: { question: "Spoken?", answer: "By voice." },
  };
  // The older answer is of the other kind, so its events arrive on channels that the latest one
  // doesn't use.
  const [older, latest] = newer === "spoken" ? [typed, spoken] : [spoken, typed];
  older.start();
  latest.start();
  expect(document.querySelectorAll(".talk-answer:empty")).toHaveLength(1); // only the latest is "Thinking…"
  latest.say("By ");
  // The rest of the older answer and its end both come late. Neither may touch the latest text or
  // finish the latest exchange.
  older.say("something else");
  older.end();
  latest.say(newer === "spoken" ? "voice." : "keyboard.");
  expect(read(".talk-turn:last-child .talk-answer")).toBe(latest.whole.answer);
  latest.end();
  // The answer that was taken over leaves no exchange behind, not even a partial one.
  expect(conversation.recentExchanges).toEqual([latest.whole]);
  expect(pageState.streaming).toBe(false);
});

test("a spoken answer that is refused part-way is shown as failed, also after a typed one", () => {
  push("answer:start", { feature: "ask", userMoxel: "Typed?" });
  push("answer:done", { text: "Yes." });
  push("moxel:talk:transcript", { transcript: "Spoken?" });
  push("moxel:talk:answer:token", { text: "It is" });
  push("moxel:talk:answer:done", {});
  // The refusal comes after `done` has closed the spoken answer. `of` ties it to the spoken turn,
  // which keeps its partial text and is marked as failed.
  push("answer:error", { message: "The service is busy.", of: "spoken" });
  const answer = document.querySelector(".talk-turn:last-child .talk-answer");
  expect([answer?.textContent, answer?.classList.contains("has-failed")]).toEqual(["It is", true]);
});

// The refusal marks the last turn only if that turn is the spoken one. In both orders the typed
// answer goes on streaming until its own `done`.
test.each([
  { newer: "typed", shown: "By keyboard.", hasFailed: false },
  { newer: "spoken", shown: "It is", hasFailed: true },
])(
  "a refused spoken question doesn't end a typed answer: $newer last",
  ({ newer, ...expected }) => {
    const spoken = () => {
      push("moxel:talk:transcript", { transcript: "Spoken?" });
      push("moxel:talk:answer:token", { text: "It is" });
    };
    if (newer === "typed") spoken();
    push("answer:start", { feature: "moxel", userMoxel: "Typed?" });
    push("answer:token", { text: "By keyboard." });
    if (newer === "spoken") spoken();
    push("answer:error", { message: "The service is busy.", of: "spoken" });
    // This error belongs to neither question, so it must not mark a turn or end the streaming.
    push("answer:error", { message: "The voice is busy.", of: "other" });
    expect(pageState.streaming).toBe(true);
    const answer = document.querySelector(".talk-turn:last-child .talk-answer");
    const hasFailed = answer?.classList.contains("has-failed");
    expect({ shown: answer?.textContent, hasFailed }).toEqual(expected);
    push("answer:done", { text: "By keyboard." });
    expect(pageState.streaming).toBe(false);
  },
);

test.each([
  { name: "task", reply: "" },
  {
    name: "question that is only drawn",
    reply: "```moxel\n[SHAPE:circle:10,10;20,10]\n```\n[POINT:none]",
  },
])("a spoken $name has no answer on the page, and the next question has its own", ({ reply }) => {
  push("moxel:talk:transcript", { transcript: "Send it to Ann." });
  // An empty string means that the answer's element is there and waiting. After `done` the element
  // itself is gone, which is why the next check expects null.
  expect(read(".talk-answer")).toBe("");
  if (reply) push("moxel:talk:answer:token", { text: reply });
  push("moxel:talk:answer:done", {});
  expect([read(".talk-question"), document.querySelector(".talk-answer")]).toEqual([
    "Send it to Ann.",
    null,
  ]);
  // The turn before has no answer element any more, so this text must land in a new turn and not
  // under the older question.
  push("moxel:talk:transcript", { transcript: "Where is it?" });
  push("moxel:talk:answer:token", { text: "On the left" });
  push("moxel:talk:answer:done", {});
  expect(read(".talk-answer")).toBe("On the left");
});

test("links open outside the page, and only on a press", () => {
  // With an empty title the notice names the call by its host. Showing it opens nothing until the
  // button is pressed.
  push("meeting:join-url", { url: "https://meet.example/7", title: "", host: "Meet" });
  expect([read("#notice p"), asked]).toEqual(["Join your call on Meet", []]);
  document.querySelector<HTMLButtonElement>("#notice .ot-btn")?.click();
  push("answer:start", { feature: "ask", userMoxel: "Where?" });
  push("answer:token", { text: "[Here](https://help.example/a)" });
  // It must be cancelable, or `defaultPrevented` would stay false even if the page stopped the
  // browser from following the link.
  const press = new MouseEvent("click", { bubbles: true, cancelable: true });
  document.querySelector(".talk-answer a")?.dispatchEvent(press);
  expect(press.defaultPrevented).toBe(true);
  expect(asked).toEqual([
    ["open", "https://meet.example/7"],
    ["open", "https://help.example/a"],
  ]);
});

test("the link of a meeting that is over is no longer offered, and other notices stay", () => {
  const notice = () => document.querySelector<HTMLElement>("#notice");
  push("meeting:join-url", { url: "https://meet.example/7", title: "Planning", host: "Meet" });
  push("meeting:join-over", undefined);
  expect(notice()?.hidden).toBe(true);
  push("answer:error", { message: "The service is busy." });
  // The error has replaced the join notice by now, so this second end has nothing of its own to
  // remove.
  push("meeting:join-over", undefined);
  expect([notice()?.hidden, read("#notice p")]).toEqual([false, "The service is busy."]);
});

test("the end of the notes takes away why an answer wasn’t spoken during them, and no other reason", () => {
  const isHiddenAfterNotes = (reason: string) => {
    push("moxel:tts:done", { ok: false, reason });
    expect(read("#notice p")).toContain("Not spoken aloud");
    setListening(false);
    return document.querySelector<HTMLElement>("#notice")?.hidden;
  };
  // Only the first reason ends with the notes. A muted output is as true after them as before, so
  // its notice stays.
  expect(["meeting-live", "muted-output"].map(isHiddenAfterNotes)).toEqual([true, false]);
});

test("the button stops an answer, which keeps its partial text and is not spoken", () => {
  push("answer:start", { feature: "ask", userMoxel: "Why?" });
  push("answer:token", { text: "Because" });
  // While an answer streams, a submit is a stop: the words stay in the box and only `cancel` is
  // called. The exact comparison below also shows that no playback was asked for.
  send("and then?");
  push("answer:done", { text: "Because", aborted: true });
  expect(asked).toEqual([["cancel"]]);
  expect([read(".talk-answer"), pageState.streaming]).toEqual(["Because", false]);
});

test("a question can be asked while the Notetaker writes a hint that nobody asked for", () => {
  // An unprompted answer doesn't set `streaming`. If it did, the submit below would cancel the
  // hint instead of sending the question.
  push("answer:start", { feature: "brief", userMoxel: "Who pays for it?", unprompted: true });
  send("When was the last fair?");
  expect(asked).toEqual([["ask", { feature: "ask", text: "When was the last fair?" }]]);
});

test("Return during an answer keeps the next question in the box, and stops nothing", () => {
  const box = document.querySelector<HTMLTextAreaElement>("#ask") ?? expect.fail("No box");
  const pressReturn = () => {
    const press = new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true });
    // `dispatchEvent` returns false once a handler has prevented the default, and then no second
    // submit is added here.
    if (box.dispatchEvent(press)) box.form?.requestSubmit();
  };
  box.value = "Why?";
  pressReturn();
  push("answer:start", { feature: "ask", userMoxel: "Why?" });
  pressReturn(); // the same question's second press
  box.value = "And how?";
  pressReturn();
  // The forwarded submit is held back during an answer too, though it doesn't pass through the key
  // handler.
  push("compose:submit", {});
  expect([asked, box.value]).toEqual([[["ask", { feature: "ask", text: "Why?" }]], "And how?"]);
  // A failure gives its question back only to an empty box. "And how?" is already there, so it
  // stays and goes out with the next Return.
  push("answer:error", { message: "The service is busy." });
  pressReturn();
  expect(asked.at(-1)).toEqual(["ask", { feature: "ask", text: "And how?" }]);
});

/**
 * Two spoken lines stand around a target inside the block, and plain text follows it. Stripping
 * the whole block would lose the spoken lines.
 */
const LESSON =
  "[LANG:en]```moxel\n[NARRATE:Here.]\n[TARGET:n1:Share]\n[NARRATE:Press it.]\n```\nDone.";

test.each([
  {
    answer: "a typed question's answer",
    start: ["answer:start", { feature: "ask", userMoxel: "Where?" }],
    end: ["answer:done", { text: LESSON }],
  },
  {
    answer: "a spoken answer that was stopped",
    start: ["moxel:talk:transcript", { transcript: "Where?" }],
    end: ["moxel:talk:answer:done", {}],
  },
] as const)("$answer has all that is said with its drawing", ({ start, end }) => {
  push(start[0], start[1]);
  // Turns `answer:done` into `answer:token`, and the spoken channel's name likewise, so one line
  // streams the lesson for both cases. The spoken `done` carries no text, so there the streamed
  // text has to be enough.
  push(end[0].replace("done", "token"), { text: LESSON });
  push(end[0], end[1]);
  // The target leaves no text behind. `textContent` puts no space between separate blocks, hence
  // "it.Done."
  expect(read(".talk-answer")).toBe("Here. Press it.Done.");
});

test("an answer stopped after its drawing has arrived is not drawn", () => {
  standOn("page-ask");
  push("answer:start", { feature: "ask", userMoxel: "How do I share this?" });
  push("answer:token", { text: WHOLE });
  asked = [];
  // The ask page is shown and the box is empty, as when a finished drawing closes the window.
  // `aborted` is what must keep `asked` empty here.
  push("answer:done", { text: WHOLE, aborted: true });
  expect([read(".talk-answer"), asked]).toEqual(["Press Share.", []]);
});

test.each([
  { task: "@agent the impossible", left: "@agent the impossible" },
  { task: "@agent the dishes", left: "" },
])("after “$task” the box holds “$left”", async ({ task, left }) => {
  send(task);
  expect(field("ask").value).toBe("");
  // The task's promise is already settled, so its `then` is queued ahead of the rest of this test.
  // One turn of the microtask queue is enough for a declined task to be back in the box.
  await Promise.resolve();
  expect(field("ask").value).toBe(left);
});

test.each([
  { name: "comes back to the box", inBox: "", shown: "@moxel why?" },
  { name: "doesn’t replace a newer one", inBox: "What day is it?", shown: "What day is it?" },
])("a question that a sign-out left unanswered $name", ({ inBox, shown }) => {
  field("ask").value = inBox;
  // The question returns as it was typed, prefix included, so sending it again takes the same
  // route.
  push("answer:left", { question: "@moxel why?" });
  expect(field("ask").value).toBe(shown);
});

test.each([
  { name: "needs a sign-in", refusal: { message: "Sign in to ask.", action: "sign-in" } },
  { name: "is cut off", refusal: { message: "The answer was cut off. Try again." } },
] as const)("a question that $name goes back to the box it was typed in", ({ refusal }) => {
  const box = field("ask");
  box.value = "";
  const refuse = () => {
    push("answer:start", { feature: "ask", userMoxel: "Why?" });
    push("answer:error", refusal);
    return box.value;
  };
  expect(refuse()).toBe(""); // it was typed beside the user's work
  // Sending from the box notes the words in `pageState.asked`. The same start and error without
  // that note gave nothing back above.
  send("Why?");
  expect(refuse()).toBe("Why?");
  box.value = "";
  push("answer:error", refusal); // of something else
  expect(box.value).toBe("");
});

test("a text that is too long stays in the box, and the user is told how much fits", () => {
  // One character over the limit, which gives the 10,001 in the note.
  const text = "x".repeat(QUESTION_MAX + 1);
  send(text);
  expect([asked, field("ask").value, read("#ask-note")]).toEqual([
    [],
    text,
    "A question can have up to 10,000 characters. This one has 10,001.",
  ]);
  // A question that fits is sent and also hides the note about the one before.
  send("Why?");
  expect([asked, byId("ask-note").hidden]).toEqual([
    [["ask", { feature: "ask", text: "Why?" }]],
    true,
  ]);
});

test("the second click of a double-click on Send doesn’t stop the answer", () => {
  // `detail` is the browser's click count, so the second click of a double-click carries 2. The
  // page prevents that click's default, and the form is not submitted.
  const click = (detail: number) =>
    document
      .querySelector("#send")
      ?.dispatchEvent(new MouseEvent("click", { detail, bubbles: true, cancelable: true }));
  push("answer:start", { feature: "ask", userMoxel: "Why?" });
  click(2);
  expect(asked).toEqual([]);
  click(1);
  expect(asked.at(-1)).toEqual(["cancel"]);
  push("answer:done", { text: "", aborted: true });
});

test("shows a failure below the title and accepts the next question", () => {
  push("answer:start", { feature: "ask", userMoxel: "Why?" });
  push("answer:error", { message: "The service is busy." });
  expect([read("#notice p"), pageState.streaming]).toEqual(["The service is busy.", false]);
  // The error must have ended the streaming, or this submit would be taken as a stop.
  send("Why?");
  expect(asked.at(-1)).toEqual(["ask", { feature: "ask", text: "Why?" }]);
});

test("a refusal shows its action button, and the action's result replaces it", async () => {
  // Looked up once: a new notice changes this same button's label and handler instead of making
  // another button.
  const button = document.querySelector<HTMLButtonElement>("#notice .ot-btn");
  push("answer:error", { message: "Sign in to continue.", action: "sign-in" });
  // "Sign in" is refused with the need for an update, whose notice offers "Update". Pressing that
  // shows the line with which the update was refused.
  for (const [label, then] of [
    ["Sign in", "Update Ottervale"],
    ["Update", "Once your notes end."],
  ]) {
    expect([button?.hidden, button?.textContent]).toEqual([false, label]);
    button?.click();
    await vi.waitFor(() => expect(read("#notice p")).toContain(then));
  }
  // This action has nothing to press, so the button from the earlier notices has to go.
  push("answer:error", { message: "You’ve used this month’s credits.", action: "wait" });
  expect(button?.hidden).toBe(true);
});

test("an answer that is being written when notes start is shown to its end", () => {
  push("answer:start", { feature: "ask", userMoxel: "Who is Ada?" });
  push("answer:done", { text: "A mathematician." });
  push("answer:start", { feature: "ask", userMoxel: "Who is coming?" });
  push("answer:token", { text: "Ann" });
  // The start of the notes removes the finished turn about Ada. The turn still being written
  // stays, and later tokens go on filling it.
  ntDiscussionStarted({ fresh: true, id: "call" });
  const shown = () => [...document.querySelectorAll(".talk-turn")].map((it) => it.textContent);
  push("answer:token", { text: " and Bob." });
  expect(shown()).toEqual(["Who is coming?Ann and Bob."]);
  push("answer:done", { text: "Ann and Bob." });
  expect(shown()).toEqual(["Who is coming?Ann and Bob."]);
  expect(conversation.recentExchanges).toEqual([]); // it is no part of the recording
});

test("a new account sees nothing of the previous one, not even a late answer", () => {
  push("answer:start", { feature: "moxel", userMoxel: "What do I earn?" });
  // `sessionEpoch` gave 1, so a 2 means that the account has changed.
  push("auth:changed", { epoch: 2 });
  asked = [];
  push("answer:done", { text: WHOLE, aborted: true });
  expect([read(".talk-turn"), conversation.recentExchanges, asked]).toEqual([undefined, [], []]);
});

test("a question whose answer never started isn't shown over the next account's answer", () => {
  send("What is in my Divorce folder?"); // the search for the folder ends with the account
  push("auth:changed", { epoch: 2 });
  // With a null `userMoxel` the page would fall back on the question typed last. That one belongs
  // to the previous account, so a neutral heading must stand in its place.
  push("answer:start", { feature: "moxel", userMoxel: null });
  expect(read(".talk-question")).toBe("Asked beside your work");
});
