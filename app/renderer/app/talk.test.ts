/*
 * Plays the main process to the talk page and records what the page asks of it. The fake bridge
 * stores the listeners that the start functions register, push calls them as events from outside,
 * and the page's own calls land in asked in their order. The tests compare that list with the text
 * on the page and with the page's shared state.
 */
import { beforeEach, expect, test } from "vitest";
import type { MainSurfaces } from "#page/bridges.ts";
import { conversation } from "./exchanges.ts";
import { startTypedAnswers } from "./listeners/typed-answer.ts";
import { startNotices } from "./notices.ts";
import { pageState } from "./page-state.ts";
import { startTalkPage } from "./talk-page.ts";
import { startVoice } from "./voice.ts";

const listeners = new Map<string, (payload: unknown) => void>();
const push = (channel: string, payload: unknown) => listeners.get(channel)?.(payload);
/** All that the page asks for. */
let asked: unknown[][];
/**
 * The list is looked up at the time of the call, so a test may put an empty one in its place
 * midway.
 */
const noted =
  (name: string) =>
  async (...args: unknown[]) =>
    void asked.push([name, ...args]);

beforeEach(() => {
  asked = [];
  document.body.innerHTML = `
    <div id="notice" hidden><p></p><button></button></div>
    <div class="talk-log"></div>
    <form class="talk-ask"><input id="ask" /><button id="send"></button></form>`;
  const ov = {
    on: (channel: string, listener: (payload: unknown) => void) => listeners.set(channel, listener),
    answerAsk: noted("ask"),
    cancel: noted("cancel"),
    moxelOverlayShow: noted("draw"),
    moxelOverlayClear: noted("clear"),
    sideSet: noted("side"),
  };
  const moxel = { ttsSpeak: noted("speak"), ttsPlayback: noted("playback") };
  Object.assign(window, { ov, moxel } as unknown as MainSurfaces);
  for (const start of [startNotices, startVoice, startTypedAnswers, startTalkPage]) start();
});

const read = (selector: string) => document.querySelector(selector)?.textContent;
function send(words = ""): void {
  const field = document.querySelector<HTMLInputElement>("#ask");
  if (field && words) field.value = words;
  document.querySelector("form")?.dispatchEvent(new Event("submit", { cancelable: true }));
}

const WHOLE = "[LANG:en]\n```moxel\n[TARGET:n1:Share]\n```\nPress Share. [POINT:none]";

test("a question is shown, answered without a tag, spoken on its turn and drawn", () => {
  // The address picks the feature and is cut from what is asked, but it stays in the question on
  // the page.
  send("@moxel how do I share this?");
  expect(asked).toEqual([["ask", { feature: "moxel", text: "how do I share this?" }]]);
  push("answer:start", { feature: "moxel", userMoxel: null, turnId: "t1" });
  expect(asked.at(-1)).toEqual(["clear"]); // what he drew for the last question
  // The first piece ends inside the word after the fence, so a block that has only half arrived
  // must stay hidden too.
  for (const piece of ["[LANG:en]\n```mox", "el\n[TARGET:n1:Share]\n", "```\nPress"]) {
    push("answer:token", { text: piece });
    expect(read(".talk-answer")).not.toMatch(/[[\]`]/);
  }
  expect(read(".talk-answer")).toBe("Press");
  asked = [];
  push("answer:done", { text: WHOLE, lane: "point" });
  expect(read(".talk-question")).toBe("@moxel how do I share this?");
  expect(read(".talk-answer")).toBe("Press Share.");
  // Speech gets the raw answer with its tags and the turn's id, while the page shows just two
  // words.
  expect(asked).toMatchObject([
    ["speak", WHOLE, "t1"],
    ["draw", { beats: [{ kind: "target", token: "n1" }], lane: "point" }],
    ["side", false],
  ]);
  expect(conversation.recentExchanges).toEqual([
    { question: "@moxel how do I share this?", answer: "Press Share." },
  ]);
});

test("the button stops an answer, which is kept as far as it came and not spoken", () => {
  push("answer:start", { feature: "ask", userMoxel: "Why?" });
  push("answer:token", { text: "Because" });
  // An answer is still streaming, so this submit cancels it and its words are not asked.
  send("and then?");
  push("answer:done", { text: "Because", aborted: true });
  expect(asked).toEqual([["clear"], ["cancel"]]);
  expect([read(".talk-answer"), pageState.streaming]).toEqual(["Because", false]);
});

test("a failure is said below the title, and the next question can be asked", () => {
  push("answer:start", { feature: "ask", userMoxel: "Why?" });
  push("answer:error", { message: "The service is busy." });
  // Streaming has to be false again, or the next submit would cancel instead of ask.
  expect([read("#notice p"), pageState.streaming]).toEqual(["The service is busy.", false]);
  send("Why?");
  expect(asked.at(-1)).toEqual(["ask", { feature: "ask", text: "Why?" }]);
});
