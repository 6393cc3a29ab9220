/**
 * NAME     ask: the conversation with Moxel about a made edit
 */
import { isRecord } from "#page/lib/common/records.ts";
import { type StudioStep, studioStep } from "#page/lib/common/studio-words.ts";
import { markup } from "#page/lib/moxel/character/index.ts";
import { isOk } from "../shell/answers.ts";
import { button, el, pict, shortcut } from "../shell/elements.ts";
import type { PageState, StudioPage } from "../shell/page-state.ts";
import type { Chat, ChatItem, Tone } from "../view/index.ts";
import { ASK_KEY, CHANGE_TAKEN, keep, keepUnsent, saveThread } from "./thread.ts";
import { travel } from "./versions.ts";

const MARK_PX = 28;
const NO_ANSWER = "Moxel couldn’t answer just now. Ask again in a moment.";

export function chatPanel(page: StudioPage, chat: Chat, skin: string | null): HTMLElement {
  const { busy, alone } = chat;
  return el(
    "section",
    { class: "ws-chat", "aria-labelledby": "ws-chat-title" },
    el("h2", { id: "ws-chat-title" }, chat.label),
    el(
      "div",
      {
        class: "ws-thread",
        role: "group",
        "aria-label": "Conversation",
        tabindex: 0, // it scrolls by keys
        "data-key": "chat",
        "data-scroll": "chat",
      },
      el(
        "div",
        { class: "ws-lines" },
        chat.items.map((item) => lineOf(page, item, skin)),
        busy &&
          el(
            "div",
            { class: "ws-moxel is-working" },
            mark(skin),
            el("p", { class: "ws-say has-tail" }, busy.text),
          ),
        alone ? el("div", { class: "ws-moxel" }, mark(skin)) : null,
      ),
    ),
    askBox(page, chat),
  );
}

function lineOf(page: StudioPage, item: ChatItem, own: string | null): HTMLElement {
  if (item.kind === "me") return el("p", { class: "ws-me" }, item.text);
  const { text, skin, undo, mark: isMarked } = item;
  return el(
    "div",
    { class: "ws-moxel" },
    isMarked ? mark(own) : null,
    el("p", { class: isMarked ? "ws-say has-tail" : "ws-say", "data-skin": skin }, text),
    undo &&
      button(
        {
          key: undo.key,
          label: undo.label,
          name: undo.name,
          class: "ot-btn is-small",
          attributes: { "aria-keyshortcuts": shortcut(undo.keys) },
        },
        () => void travel(page, "undo", ASK_KEY),
      ),
  );
}

/** Moxel, drawn small. The words beside it say who speaks. */
function mark(skin: string | null): HTMLElement {
  const figure = el("span", { class: "ws-mark", "aria-hidden": "true" });
  figure.innerHTML = markup({ uid: "ask", size: MARK_PX, skin, title: "" });
  return figure;
}

function askBox(page: StudioPage, { field, send, talk }: Chat): HTMLElement {
  const { state } = page;
  const hasWords = () => (state.typed.get(ASK_KEY) ?? "").trim() !== "";
  const box = el("textarea", {
    rows: 1,
    maxlength: field.max,
    "data-key": field.key,
    "aria-label": field.label,
    "aria-disabled": field.busy ? "true" : null,
    placeholder: field.placeholder,
  });
  box.value = state.typed.get(ASK_KEY) ?? "";
  const sendButton = button(
    { key: send.key, label: pict("send", 14), name: send.label, class: "ot-icon is-primary" },
    () => void sendAsk(page),
  );
  const showWhetherItSends = () =>
    sendButton.setAttribute("aria-disabled", String(field.busy || !hasWords()));
  showWhetherItSends();
  box.addEventListener("input", () => {
    state.typed.set(ASK_KEY, box.value);
    saveThread(state);
    showWhetherItSends();
  });
  box.addEventListener("keydown", (event) => {
    const { key, shiftKey, metaKey, ctrlKey, altKey, isComposing } = event;
    if (key !== "Enter" || shiftKey || metaKey || ctrlKey || altKey || isComposing) return;
    event.preventDefault();
    void sendAsk(page);
  });
  return el(
    "div",
    { class: "ws-ask" },
    box,
    el(
      "div",
      { class: "ws-ask-foot" },
      el(
        "span",
        { class: "ot-keys", role: "img", "aria-label": talk.label, title: talk.label },
        pict("mic", 14),
        talk.text.split(" ").map((name) => el("kbd", {}, name)),
      ),
      sendButton,
    ),
  );
}

async function sendAsk(page: StudioPage): Promise<void> {
  const { state, studio } = page;
  const typed = state.typed.get(ASK_KEY) ?? "";
  const words = typed.trim();
  const ask = state.shown?.header.ask;
  if (!ask || !words) return;
  const step = studioStep(words);
  // Sent as a change of the edit, it would be priced.
  if (step && hasButton(state, step)) {
    state.typed.delete(ASK_KEY);
    saveThread(state);
    if (step === "undo" || step === "redo") return travel(page, step, ASK_KEY);
    return page.press(step);
  }
  if (ask.busy || ask.why || state.shown?.sheet) {
    page.sayHeld();
    return page.focusKey(ASK_KEY, true);
  }
  const { threadFor: edit } = state;
  const mine = { who: "me", text: words } as const;
  state.typed.delete(ASK_KEY);
  keep(state, mine);
  page.render();
  page.focusKey(ASK_KEY);

  const answer = await page.send(studio.ask(words.replaceAll(/\p{Cc}+/gu, " ")));
  const line = isRecord(answer) && typeof answer["line"] === "string" ? answer["line"] : "";
  const isTaken = wasTaken(answer);
  const text = line || (isTaken ? CHANGE_TAKEN : NO_ANSWER);
  if (edit !== null && edit !== state.threadFor) {
    // Another edit has opened. The words wait in the box of their own.
    if (!isTaken) keepUnsent(edit, typed);
    return page.say(text);
  }
  if (!isTaken) {
    state.thread = state.thread.filter((message) => message !== mine);
    if (!state.typed.get(ASK_KEY)) state.typed.set(ASK_KEY, typed);
  }
  keep(state, { who: "moxel", text, tone: toneOf(answer) });
  state.flash = text;
  page.render();
  if (!isTaken) page.returnTo(ASK_KEY, true);
}

function hasButton({ st, shown }: PageState, step: StudioStep): boolean {
  if (step === "export") return Boolean(st?.export && !shown?.sheet);
  return (step !== "undo" && step !== "redo") || shown?.header.history?.[step]?.disabled === false;
}

/** Also when the edit closed before the answer. */
const wasTaken = (answer: unknown): boolean =>
  isOk(answer) || (isRecord(answer) && answer["taken"] === true);

function toneOf(answer: unknown): Tone {
  if (wasTaken(answer)) return "notice";
  const why = isRecord(answer) ? answer["why"] : null;
  return why === "change-waiting" || why === "busy" ? "held" : "error";
}
