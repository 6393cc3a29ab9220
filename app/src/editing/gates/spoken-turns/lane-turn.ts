/**
 * NAME     lane-turn: what a spoken turn is to the editing lane
 * PURPOSE  It only routes. A yes that it finds still has to be taken by the lane's own answer path.
 */
import { phrases } from "#main/shared/patterns.ts";
import { isRecord } from "#main/shared/values.ts";
import { wishesForEdit } from "./edit-wishes.ts";
import { isShowEditorWords } from "./editor-words.ts";
import { spokenTarget } from "./spoken-target.ts";

export interface LaneTurn {
  kind:
    | "none"
    | "show"
    | "which"
    | "answer"
    | "stop"
    | "board"
    | "status"
    | "resume"
    | "open-movie"
    | "revise";
  /** Only for "answer". */
  answer?: "yes" | "no";
}

const WAKE_RE = /^(?:(?:hey|hi|ok|okay) )?moxel(?= |$)/;
const POLITE_TAIL_RE = /(?:^| )(?:please|thanks|thank you|moxel|for me)$/;

/** Hyphens stay: "60-second" is one word. */
export function normalizeTurn(transcript: unknown): string {
  let turn = (typeof transcript === "string" ? transcript : "")
    .toLowerCase()
    .replace(/[‘’]/g, "'")
    .replace(/[^a-z\d'\s-]/g, " ")
    .replace(/\s+/g, " ")
    .trim()
    .replace(WAKE_RE, "")
    .trim();
  for (let times = 0; times < 3; times += 1) turn = turn.replace(POLITE_TAIL_RE, "").trim();
  return turn;
}

const STOP_WORDS = phrases(
  "stop|stop it|stop that|stop editing|cancel|cancel it|cancel that|stop the edit|stop the video|call it off",
);
const STATUS_WORDS = phrases(
  "how's it going|how is it going|how far are you|how far is it|is it done|is it ready|are you done|how long left" +
    "|how much longer|what are you doing|where are we",
);
const RESUME_WORDS = phrases(
  "carry on|go on|keep going|continue|resume|carry on with it|go on with it|pick it back up|carry on editing|carry on with the edit|continue the edit|resume the edit",
);
const OPEN_MOVIE_WORDS = phrases(
  "open the movie|open my movie|show me the movie|play the movie|play it|watch it|open the video|show me the video|play the video",
);
const BOARD_RE =
  /^(?:(?:ok|okay|yes|but|and|well) )*(?:make it (?:shorter|longer|vertical|faster|slower)|drop|swap|take out|remove|leave out|use|put back|open with|start with|end with|another story|change the (?:music|order|ending|opening))(?= |$)/;
/**
 * A text or a file is what is to go, as in "remove the last paragraph". A storyboard can wait for days. "Take out the
 * clip with the message" is about the film.
 */
const ELSEWHERE_RE =
  /^(?:(?!(?:about|at|for|from|in|of|on|that|when|where|who|with) )\S+ )+(?:(?:bullet|column|comma|paragraph|semicolon)s?(?= |$)|(?:cell|document|email|file|folder|message|sentence|slide|tab)s?$)/;
/** Over an editing app, a sentence is one that somebody says in the recording. */
const SENTENCE_RE = / sentence$/;

// ---- Changes to a delivered edit

const MAX_WORDS = 40;
const QUESTION_RE =
  /^(?:how|what|what's|why|when|where|who|which|is|are|does|did|do (?:you|i|we)|can i|could i|should i|shall i|will it|would it)(?= |$)/;
const OPENER_RE =
  /^(?:(?:hey|hi|ok|okay|so|um|uh|and|now|also|please|just|actually|can you|could you|would you|(?:can|could) we(?: have)?|i want you to|let's|hmm|oh|but|actually|maybe|then) )+/;
const NEW_EDIT_RE =
  /^(?:(?:(?:make|do|give me|create|i want|i'd like|i need) (?:me )?)?(?:an?|another) (?:new |different |(?:[\w-]+ )?(?:shorter|longer|vertical|square) |[\w-]+ )?(?:version|cut|edit)|start over|start again|redo it|do it again)(?= |$)/;
const VERBS =
  "add|remove|cut out|cut|take out|trim|tighten|shorten|lengthen|move|swap|replace|change|fix|make|turn up|turn down|turn" +
  "|lower|raise|bring back|restore|keep|put back|put|use|zoom in on|zoom|speed up|slow down|blur|mute|drop|lose|delete|get rid of|smooth" +
  "|stabili[sz]e|steady|fade|darken|brighten|colou?r|retouch|warm up|cool down";
/** "Translate the captions", but not "translate good morning". */
const WRITTEN = "(?:(?:the|my|all) ){0,2}(?:captions|subtitles|subs|titles)";
/** "More captions" and "bigger captions", but not "more details". */
const PARTS = "(?:music|captions|subtitles|titles|zooms?|punch-ins|transitions|fades|b-roll|cuts)";
const COMPARED =
  "bigger|smaller|louder|quieter|shorter|longer|brighter|darker|warmer|cooler|faster|slower|tighter";
/** "The music louder", but not "my laptop is getting slower". */
const NOT_TOLD = "(?<!'s| (?:is|are|was|were|gets?|got|getting|feels?))";
const CHANGE_RE = new RegExp(
  `^(?:(?:${VERBS}) (.+)|take (.+) (?:off|out|away)|(.+)${NOT_TOLD} (?:${COMPARED})|(?:more|less|fewer|${COMPARED}) (${PARTS})|translate (${WRITTEN})(?: .+)?)$`,
);
const SOFTENERS = /(?:^| )(?:please|thanks|a bit|a little)(?= |$)/g;
const PRONOUNS = phrases(
  "it|this|that|them|these|those|me|him|her|us|you|the|a|an|up|down|out|in|on|off",
);
const DEVICE =
  "(?:lights?|lamps?|tv|television|wi-?fi|bluetooth|heating|fan|alarm|computer|laptop|mac|phone|notifications|dark mode|do not disturb)";
/** "Take the day off", "turn the kitchen lights off", "add milk to my shopping list". */
const EVERYDAY_RE = new RegExp(
  "^(?:take (?:\\S+ ){0,4}?(?:days?|weekend|weeks?|months?|morning|afternoon|evening|time|today|tomorrow) off" +
    "|(?:add|put|move) .+ (?:(?:to|in|on) my calendar|(?:to|on) (?:my|the) (?:shopping|grocery|to-?do) list)" +
    "|(?:change|fix|move|make|put|delete|remove|turn) (?:\\S+ ){0,3}?(?:password|wallpaper|wi-?fi|meeting|appointment|reservation|coffee|tea|kettle|reminder|e?-?mails?|note that .+)(?: .+)?" +
    `|turn (?:(?:on|off) (?:\\S+ ){0,2}?${DEVICE}|(?:\\S+ ){0,2}?${DEVICE} (?:on|off)))$`,
);

/**
 * An editing action with its object, or a new version. A question never is one. `remarks`: the edit is what the user
 * speaks of, so that any remark on it counts. `inEditor`: the words are said over the edit's own app.
 */
export function isChangeRequest(
  transcript: unknown,
  { remarks = false, inEditor = false } = {},
): boolean {
  const turn = normalizeTurn(transcript);
  if (!turn || turn.split(" ").length > MAX_WORDS || QUESTION_RE.test(turn)) return false;
  const body = turn.replace(OPENER_RE, "").trim();
  if (QUESTION_RE.test(body)) return false;
  if (NEW_EDIT_RE.test(body)) return true;
  const isSpeech = inEditor && SENTENCE_RE.test(body);
  if (EVERYDAY_RE.test(body) || (!isSpeech && ELSEWHERE_RE.test(body))) return false;
  if (wishesForEdit(body, { remarks })) return true;
  const [, ...found] = CHANGE_RE.exec(body) ?? [];
  const about = (found.find(Boolean) ?? "").replace(SOFTENERS, " ").trim();
  return about.split(/\s+/).some((word) => word.length > 2 && !PRONOUNS.has(word));
}

export function laneTurn(given: unknown): LaneTurn {
  const turn = isRecord(given) ? given : {};
  const is = (flag: string) => turn[flag] === true;
  const { live: count, pending, transcript, command } = turn;
  const live = Number.isSafeInteger(count) && Number(count) > 0;
  const shows = is("editor") && isShowEditorWords(transcript);
  const hasSomething =
    live || is("interrupted") || is("delivered") || is("board") || isRecord(pending);
  if (!hasSomething) return { kind: shows ? "show" : "none" };
  const words = normalizeTurn(transcript);
  if (!words) return { kind: "none" };

  if (isRecord(pending)) {
    const answer = yesOrNo(turn["answer"]);
    const promptWaiting = is("promptWaiting");
    const target = spokenTarget({
      lane: answer,
      laneNamed: yesOrNo(turn["answerNamed"]),
      prompt: promptWaiting ? turn["promptAnswer"] : null,
      promptWaiting,
      cardWords: is("cardWords"),
    });
    if (target === "which") return { kind: "which" };
    if (target === "lane" && answer) return { kind: "answer", answer };
    if (target === "prompt") return { kind: "none" };
  }
  if (live && (command === "stop" || STOP_WORDS.has(words))) return { kind: "stop" };
  if (is("board") && BOARD_RE.test(words) && !ELSEWHERE_RE.test(words)) return { kind: "board" };
  if (is("started") && (command === "status" || STATUS_WORDS.has(words))) return { kind: "status" };
  if (is("interrupted") && RESUME_WORDS.has(words)) return { kind: "resume" };
  if (is("movie") && OPEN_MOVIE_WORDS.has(words)) return { kind: "open-movie" };
  if (shows) return { kind: "show" };
  const isChange = is("delivered") && isChangeRequest(transcript, { inEditor: is("inEditor") });
  return { kind: isChange ? "revise" : "none" };
}

function yesOrNo(value: unknown): "yes" | "no" | null {
  return value === "yes" || value === "no" ? value : null;
}
