/**
 * NAME     talk-page: the page for typed questions
 * PURPOSE  One box takes the question, and its one button sends or stops.
 * SCOPE    startTalkPage; giveBackQuestion, paintQuestion, paintAnswer, dropEmptyAnswer, clearTalkPage and setStreaming
 *          for the listeners
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { make } from "#page/lib/dom/make.ts";
import { takeQuestion } from "#page/lib/dom/question-field.ts";
import { routeTyped } from "#page/lib/moxel/script/typed-words.ts";
import { openLinksWith } from "#page/markdown/index.ts";
import { MarkdownStream } from "#page/markdown/stream.ts";
import { byId } from "./elements.ts";
import { conversation, latestAnswer, strippedAnswer } from "./exchanges.ts";
import { pageState } from "./page-state.ts";

const PLACEHOLDER = "Ask about what you see or hear…";
/** Older turns are removed from the page. */
const TURNS_SHOWN = 30;

const find = <It extends Element>(selector: string) => document.querySelector<It>(selector);
const log = () => find(".talk-log");
const turns = () => document.querySelectorAll(".talk-turn");

/** Shows the latest answer. */
let answerText: MarkdownStream | null = null;

/** `doTask`: has Moxel do a typed task in other apps. Resolves to false if it can't be done now. */
export function startTalkPage(doTask: (task: string) => Promise<boolean>): void {
  const field = find<HTMLTextAreaElement>("#ask");
  // Only the button stops. The second press of Return or of a double-click would stop the answer to
  // the question that the first one sent.
  if (field) takeQuestion(field, byId("ask-note"), { maySend: () => !pageState.streaming });
  find(".talk-ask")?.addEventListener("submit", (event) => {
    event.preventDefault();
    if (pageState.streaming) return window.ov.cancel();
    const typed = field?.value.trim();
    if (!field || !typed) return;
    field.value = "";
    const { feature, text } = routeTyped(typed);
    if (feature === "agent") {
      void doTask(text).then((isTaken) => {
        if (!isTaken && !field.value) field.value = typed; // for another try
      });
      return;
    }
    pageState.asked = typed;
    window.ov.answerAsk({ feature, text });
  });
  if (field) followTyping(field);
  byId("send").addEventListener("click", (event) => {
    if (event.detail > 1) event.preventDefault();
  });
  window.ov.on("answer:left", ({ question }) => giveBackQuestion(question));
  openLinksWith(window.ov.openExternal, byId("page-ask"));
  if (field) takeForwardedKeys(field);
  // A blinking caret would keep the page awake for as long as the window is hidden.
  window.addEventListener("blur", () => field?.blur());
  window.addEventListener("focus", () => {
    if (document.activeElement === document.body) field?.focus();
  });
}

/** The main process leaves this window out of the question's picture, and notes which app the question is about. */
function followTyping(field: HTMLTextAreaElement): void {
  let isTyping = false;
  const tell = (): void => {
    const was = isTyping;
    isTyping = field.value !== "" && document.hasFocus();
    if (isTyping !== was) attempt(() => window.ov.askTyping(isTyping));
  };
  field.addEventListener("input", tell);
  field.form?.addEventListener("submit", () => (isTyping = false)); // the picture is taken now
  window.addEventListener("blur", tell);
  window.addEventListener("focus", tell);
}

/** Doesn't replace a newer question. */
export function giveBackQuestion(typed: string): void {
  const field = find<HTMLTextAreaElement>("#ask");
  if (field && !field.value) field.value = typed;
}

/** Keys that are typed while another app has the keyboard. */
function takeForwardedKeys(field: HTMLTextAreaElement): void {
  const { ov } = window;
  const show = (isTyping: boolean): void => {
    field.placeholder = isTyping ? "Typing via keyboard…" : PLACEHOLDER;
  };
  ov.on("compose:state", ({ active }) => show(active));
  ov.on("compose:key", ({ key }) => {
    const { value } = field;
    field.value = key === "Backspace" ? cutText(value, value.length - 1) : `${value}${key}`;
  });
  ov.on("compose:submit", () => {
    show(false);
    if (!pageState.streaming) field.form?.requestSubmit();
  });
}

export function paintQuestion(): void {
  const list = log();
  const { currentExchange } = conversation;
  if (!list || !currentExchange) return;
  // The rest of an older answer is not shown, so one that has not begun would wait forever.
  list.querySelector(".talk-turn:last-child .talk-answer:empty:not(.is-over)")?.remove();
  const question = make(document, "p", { class: "talk-question" }, currentExchange.question);
  const answer = make(document, "div", { class: "talk-answer md" });
  answerText = new MarkdownStream(answer);
  list.append(make(document, "article", { class: "talk-turn" }, question, answer));
  if (turns().length > TURNS_SHOWN) turns()[0]?.remove();
  showLatestQuestion();
}

/** Call it too when the page is shown: a hidden one can't scroll. */
export function showLatestQuestion(): void {
  log()?.querySelector(".talk-turn:last-child")?.scrollIntoView({ block: "start" });
}

export function paintAnswer(hasFailed = false): void {
  const { currentExchange, streamBuffer } = conversation;
  const answer = log()?.querySelector(".talk-turn:last-child .talk-answer");
  if (!answer) return;
  answer.classList.toggle("is-over", !currentExchange);
  answer.classList.toggle("has-failed", hasFailed);
  answerText?.show(currentExchange ? strippedAnswer(streamBuffer, false) : latestAnswer());
}

/** Leaves the latest question to stand alone. */
export function dropEmptyAnswer(): void {
  log()?.querySelector(".talk-turn:last-child .talk-answer:empty")?.remove();
}

/** Leaves the question whose answer is still being written. */
export function clearTalkPage(): void {
  const left = [...turns()];
  if (conversation.currentExchange) left.pop();
  for (const turn of left) turn.remove();
}

export function setStreaming(on: boolean): void {
  pageState.streaming = on;
  const name = on ? "Stop" : "Send";
  const button = find<HTMLButtonElement>("#send");
  button?.setAttribute("aria-label", name);
  button?.setAttribute("data-tip", name);
  find(".talk-ask")?.classList.toggle("is-streaming", on);
}
