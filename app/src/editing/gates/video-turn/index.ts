/**
 * NAME     video-turn: tells whether a turn asks for an edit of a video, and which
 * PURPOSE  Edits are planned and priced by the editing lane. They never become clicks inside an editor.
 * NOTES    English only. Words in other scripts match nothing.
 */
import { anyOf, holds, opens, someWords, wordCount } from "#main/shared/patterns.ts";
import { isRecord } from "#main/shared/values.ts";
import { withoutOpeners } from "../run-words/openers.ts";
import { wishesForEdit } from "../spoken-turns/edit-wishes.ts";
import { isVideoEditorApp, kindOfApp } from "./apps.ts";
import {
  NOT_EDIT_LEAD_RE,
  NOT_EDIT_RE,
  NOT_THE_MOVIE_RE,
  OTHER_APPS_RE,
  QUESTION_RE,
  PLAYER_SWITCH_RE,
  PLAYER_TRACK_RE,
  QUIET_NOT_RE,
  TIMELINE_OP_RE,
  WRITING_RE,
} from "./commands.ts";
import { KINDS, MUTES_PART_RE, PAGE_KINDS, STUDIO_KINDS } from "./kinds.ts";
import { namesEdit } from "./names-edit.ts";
import { type Kinds, QUIET_KINDS } from "./quiet-kinds.ts";
import {
  BARE_OWN_RE,
  FILLER_CUT_RE,
  LOOSE_RECORDING_RE,
  MENTIONED_RE,
  NOT_RECORDING_RE,
  otherRecording,
  OWN_LOOSE_RE,
  OWN_RECORDING_RE,
  RECORDING_RE,
} from "./recordings.ts";

export { isVideoEditorApp } from "./apps.ts";
export { TURN_KINDS } from "./kinds.ts";
export { otherRecording } from "./recordings.ts";

const MAX_WORDS = 40;

function plain(text: unknown): string {
  return (typeof text === "string" ? text : "")
    .normalize("NFKC")
    .toLowerCase()
    .replace(/[‘’ʼ`]/g, "'")
    .replace(/[^a-z\d'\s]+/g, " ")
    .replace(/\s+/g, " ")
    .trim();
}

type Context = "studio" | "editor" | "own" | "own-bare" | "words" | "quiet" | null;

/** Where the edit would be. */
function contextOf(said: string, ask: string, given: unknown): Context {
  const words = said.replace(MENTIONED_RE, " ");
  const { app, studioFront, quietFront, call } = isRecord(given) ? given : {};
  const front = typeof app === "string" ? app : "";
  if (studioFront === true) return "studio";
  if (isVideoEditorApp(front)) return "editor";
  const kind = kindOfApp(front);
  if (call === true || kind === "call" || NOT_RECORDING_RE.test(words)) return null;
  if (kind !== "document" && FILLER_CUT_RE.test(ask)) return "words";
  if (kind === "photos") return null;
  const isOwn = OWN_RECORDING_RE.test(words);
  if (kind === "browser") {
    if (!isOwn) return null;
    return OWN_RECORDING_RE.test(words.replace(BARE_OWN_RE, " ")) ? "own" : "own-bare";
  }
  if (kind === "player") return isOwn || OWN_LOOSE_RE.test(words) ? "own" : null;
  if (RECORDING_RE.test(words)) return "words";
  if (quietFront !== true) return null;
  return LOOSE_RECORDING_RE.test(words) ? "words" : "quiet";
}

/** "Take the ums out of it" */
const TAKE_OUT_RE = new RegExp(`^take (${someWords(1, 6)})(out|away|off)(?: of)?(?= |$)`);

/** Says it as "take out the ums", which the patterns know. */
const outFirst = (ask: string): string =>
  ask.replace(
    TAKE_OUT_RE,
    (said, what: string, out: string) =>
      `take ${out} ${what.trim()}${said.endsWith(" of") ? " from" : ""}`,
  );

/** "I'd like it shorter" */
const WISH_RE = /^(?:i want|i'd like|i would like|i'd prefer|i need) (?!to |you )/;

const ROWS: ReadonlyMap<Context, Kinds> = new Map([
  ["quiet", QUIET_KINDS],
  ["studio", STUDIO_KINDS],
]);

/** Returns null for words that ask for no edit. `front.isTask`: the words are known to ask for something. */
export function videoTurnKind(text: unknown, front?: unknown): string | null {
  const words = plain(text);
  if (!words || wordCount(words) > MAX_WORDS) return null;
  const ask = outFirst(withoutOpeners(words));
  const context = contextOf(words, ask, front);
  if (!context) return null;
  if (QUESTION_RE.test(words)) return null;
  if (context === "studio" && MUTES_PART_RE.test(ask)) return "sound";
  const isOther =
    [NOT_EDIT_LEAD_RE, TIMELINE_OP_RE, NOT_THE_MOVIE_RE].some((command) => command.test(ask)) ||
    NOT_EDIT_RE.test(words);
  if (isOther) return null;
  if (context === "quiet" && QUIET_NOT_RE.test(words)) return null;
  const isMovieShown = context === "studio" || context === "editor";
  if (!isMovieShown && (PLAYER_SWITCH_RE.test(ask) || WRITING_RE.test(ask))) return null;
  if (!isMovieShown && !OWN_RECORDING_RE.test(words) && PLAYER_TRACK_RE.test(ask)) return null;
  const rows = ROWS.get(context) ?? KINDS;
  const isWish = isMovieShown && WISH_RE.test(ask);
  const said = isWish ? ["make ", "add "].map((verb) => ask.replace(WISH_RE, verb)) : [ask];
  const isAsked = (pattern: RegExp) => said.some((words) => pattern.test(words));
  const isComplaint = () =>
    context === "studio" && [ask, words].some((said) => wishesForEdit(said, { remarks: true }));
  // With the Studio in front, every task that names nothing of another app's is the Studio's.
  const isForStudio = () =>
    context === "studio" &&
    isRecord(front) &&
    front["isTask"] === true &&
    !OTHER_APPS_RE.test(words) &&
    !DESKTOP_RE.test(ask);
  const kind =
    rows.find(([, patterns]) => patterns.some(isAsked))?.[0] ??
    (isComplaint() || isForStudio() ? "edit" : null);
  return context === "own-bare" && kind && PAGE_KINDS.has(kind) ? null : kind;
}

const RECORDING = anyOf`(?:[^ ]+ )?(?:video|recording|footage|vlog|interview|podcast)`;
const FILM = anyOf`film|movie|video|vlog`;
const NEW_EDIT_RE = holds`(?:make|start|do|create) (?:me )?(?:a )?new (?:video )?edit|edit (?:my|our|a new) ${RECORDING}
  |(?:make|create) (?:me )?(?:another ${FILM} (?:from|out of|of)
    |an? (?:[^ ]+ )?${FILM} (?:from|out of|of|with) (?:all )?(?:my|our) (?:[^ ]+ ){0,2}?(?:clips|footage|videos|recordings|photos))`;
/** In the Studio this is the open edit. Over another app it is what that app shows. */
const EDIT_SHOWN_RE = holds`edit (?:this|the) ${RECORDING}`;

/** Asked only while the Studio is in front. `studioFront`: words that name another recording count too. */
export function isNewEditAsk(
  text: unknown,
  { studioFront = false }: { studioFront?: boolean } = {},
): boolean {
  const words = plain(text);
  return NEW_EDIT_RE.test(words) || (studioFront && otherRecording(words));
}

/** "Move the window" and "move the captions to a folder" change no edit. "Cut the part where I open the menu" does. */
const DESKTOP_RE = opens`[^ ]+ ${someWords(0, 2)}(?:files?|folders?|documents?|downloads|desktop|windows?|dock|menus?|tabs?|apps?|icons?)`;
const TO_FOLDER_RE = holds`(?:to|in|into|from|on) (?:(?:the|my|a|this|that) )?(?:folder|documents|downloads|desktop)|downloaded`;

/** Whether words said over another app change the edit that the Studio's editor keeps. */
export function keptEditChange(
  text: unknown,
  { edit, quietFront, recent }: { edit: boolean; quietFront: boolean; recent: boolean },
): boolean {
  const words = plain(text);
  if (!edit || isNewEditAsk(text) || EDIT_SHOWN_RE.test(words)) return false;
  if (namesEdit(words)) return true;
  const isForDesktop = DESKTOP_RE.test(withoutOpeners(words)) || TO_FOLDER_RE.test(words);
  return quietFront && recent && !isForDesktop;
}
