/**
 * NAME     chat: the conversation with Moxel about a made edit
 */
import { KEYS, type WordPlatform } from "#page/lib/words/word-table.ts";
import type { AskField, Chat, ChatItem, History, Message, Tone } from "./types.ts";
import { isText } from "./values.ts";

/** The newest lines that are drawn. */
const THREAD_MAX = 40;
const ASK_MAX = 500;
const WORKING_LINE = "Making your change…";
const SKINS: readonly string[] = ["turquoise", "coral", "yellow", "purple", "white"];
const BALLOONS: Readonly<Record<Tone, string>> = {
  notice: "yellow",
  done: "purple",
  held: "coral",
  error: "coral",
};

/** A balloon never has the character's own colour. */
export function speechSkin(tone: Tone | undefined, skin: string): string {
  const balloon = BALLOONS[tone ?? "notice"];
  return balloon === skin ? "turquoise" : balloon;
}

export function chatOf(
  thread: readonly Message[],
  ask: AskField,
  history: History | null,
  version: number | null,
  { skin, platform }: { skin: string | null; platform: WordPlatform },
): Chat {
  const own = skin && SKINS.includes(skin) ? skin : "turquoise";
  const said = thread.filter(({ text }) => isText(text)).slice(-THREAD_MAX);
  const newest = said.findLastIndex(({ who }) => who === "moxel");
  const items = said.map((message, at): ChatItem => {
    const key = `chat.${at}`;
    const text = message.text.trim();
    if (message.who === "me") return { kind: "me", key, text };
    const opened = message.version ?? null;
    const isShown = at === newest && opened !== null && opened === version;
    const canUndo = isShown && history?.undo.to && !history.undo.disabled;
    return {
      kind: "moxel",
      key,
      text,
      skin: speechSkin(message.tone, own),
      version: opened,
      mark: at === newest && !ask.working,
      undo: canUndo ? { ...history.undo, key: "chat.undo" } : null,
    };
  });
  return {
    key: "chat",
    label: "Ask Moxel",
    items,
    busy: ask.working ? { text: WORKING_LINE } : null,
    alone: newest === -1 && !ask.working,
    field: {
      key: ask.key,
      label: ask.label,
      placeholder: ask.placeholder,
      busy: ask.busy,
      max: ASK_MAX,
    },
    send: { key: "ask.send", label: "Send" },
    talk: {
      text: KEYS.talk.caps[platform].join(" "),
      label: `Hold ${KEYS.talk[platform].replace("+", " and ")} to talk`,
    },
  };
}
