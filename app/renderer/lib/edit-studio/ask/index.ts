/**
 * NAME     ask: the conversation with Moxel about a made edit
 */
import { isRecord } from "#page/lib/common/records.ts";
import { isOk } from "../shell/answers.ts";
import { button, el, pict } from "../shell/elements.ts";
import type { StudioPage } from "../shell/page-state.ts";
import { travel } from "../toolbar.ts";
import type { Chat, ChatItem, Tone } from "../view/index.ts";

const KEY = "ask.field";
const NO_ANSWER = "Moxel couldn’t answer just now. Ask again in a moment.";

export function chatPanel(page: StudioPage, chat: Chat): HTMLElement {
  const { state } = page;
  const { field, send, talk, busy } = chat;
  const words = () => (state.typed.get(KEY) ?? "").trim();
  const box = el("textarea", {
    rows: 1,
    maxlength: field.max,
    "data-key": field.key,
    "aria-label": field.label,
    "aria-disabled": field.busy ? "true" : null,
    placeholder: field.placeholder,
  });
  box.value = state.typed.get(KEY) ?? "";
  const sendButton = button(
    {
      key: send.key,
      label: pict("send", 14),
      name: send.label,
      class: "ot-icon is-primary",
      attributes: { "aria-disabled": field.busy || !words() ? "true" : null },
    },
    () => void sendAsk(page),
  );
  box.addEventListener("input", () => {
    state.typed.set(KEY, box.value);
    if (field.busy || !words()) sendButton.setAttribute("aria-disabled", "true");
    else sendButton.removeAttribute("aria-disabled");
  });
  box.addEventListener("keydown", (event) => {
    const { key, shiftKey, metaKey, ctrlKey, altKey, isComposing } = event;
    if (key !== "Enter" || shiftKey || isComposing) return;
    event.preventDefault();
    if (!metaKey && !ctrlKey && !altKey) void sendAsk(page);
  });
  return el(
    "section",
    { class: "ws-chat", "aria-label": chat.label },
    el("h2", {}, chat.label),
    el(
      "div",
      { class: "ws-thread", "data-scroll": "chat" },
      chat.items.map((item) => lineOf(page, item)),
      busy ? el("div", { class: "ws-moxel" }, el("p", { class: "ws-say" }, busy.text)) : null,
    ),
    el(
      "div",
      { class: "ws-ask" },
      box,
      el(
        "div",
        { class: "ws-ask-foot" },
        el(
          "span",
          { class: "ot-keys", title: talk.label },
          pict("mic", 14),
          el("kbd", {}, talk.text),
        ),
        sendButton,
      ),
    ),
  );
}

function lineOf(page: StudioPage, item: ChatItem): HTMLElement {
  if (item.kind === "me") return el("p", { class: "ws-me" }, item.text);
  const { text, skin, undo } = item;
  return el(
    "div",
    { class: "ws-moxel" },
    el("p", { class: "ws-say", "data-skin": skin }, text),
    undo &&
      button(
        { key: undo.key, label: undo.label, name: undo.name, class: "ot-btn is-small" },
        () => void travel(page, "undo", KEY),
      ),
  );
}

async function sendAsk(page: StudioPage): Promise<void> {
  const { state, studio } = page;
  const words = (state.typed.get(KEY) ?? "").trim();
  const why = state.shown?.header.ask?.why;
  if (!words) return;
  if (why) {
    state.flash = why;
    page.render();
    return page.focusKey(KEY, true);
  }
  state.thread.push({ who: "me", text: words });
  state.typed.delete(KEY);
  const answer = await page.send(studio.ask(words));
  const line = isRecord(answer) && typeof answer["line"] === "string" ? answer["line"] : null;
  const said = line ?? (isOk(answer) ? "Moxel has your change on its card" : NO_ANSWER);
  if (!isOk(answer) && !state.typed.get(KEY)) state.typed.set(KEY, words);
  state.thread.push({ who: "moxel", text: said, tone: toneOf(answer) });
  state.flash = said;
  page.render();
  page.focusKey(KEY, true);
}

function toneOf(answer: unknown): Tone {
  if (isOk(answer)) return "notice";
  const why = isRecord(answer) ? answer["why"] : null;
  return why === "change-waiting" || why === "busy" ? "held" : "error";
}
