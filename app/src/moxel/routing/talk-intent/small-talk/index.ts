/**
 * NAME     small-talk: which kind of small talk a turn is
 * PURPOSE  The character's body answers it: a wave for a hello, a bow for thanks.
 * SCOPE    smallTalkKind, smallTalkLead
 */
import { classifyTalkIntent } from "../classify.ts";
import { hiWords, laneLanguage } from "../hindi/words.ts";
import { normalize, plainWords, type Transcript } from "../normalize.ts";
import { holds, opens, past, whole } from "#main/shared/patterns.ts";
import {
  CANCEL,
  CHAT_RULES,
  HELLO,
  HI_LEAD_HELLO_RE,
  hiSmallTalk,
  holdsSmallTalk,
  type SmallTalkKind,
  wholeKind,
} from "./phrases.ts";
import { askBeforeCloser } from "./pleasantries.ts";

/** "Hey Moxel" before more words is the summons, not a hello. */
const LEAD_HELLO_RE = opens`(?!hey moxel)${HELLO}`;
const HELLO_TAIL_RE = whole`(?:(?:there|moxel|again|buddy|friend|everyone|to you|too)(?: |$)){0,3}`;
const BYE_EXTRA_RE = holds`(?:gotta|got to|have to) go|i'?m off|signing off|until next time`;
const CANCEL_RE = holds`${CANCEL}`;

/** Null unless the whole turn is small talk. */
export function smallTalkKind(transcript?: Transcript): SmallTalkKind | null {
  const hindiKind = hiSmallTalk(transcript);
  if (hindiKind) return hindiKind;
  const plain = plainWords(transcript);
  const { text, wake } = normalize(transcript);
  const { intent, reason } = classifyTalkIntent(transcript);
  if (!text) {
    if (!wake || reason !== "wake-only") return null;
    return /^(?:hi|hello|hey) /.test(plain) ? "greeting" : "wake";
  }

  if (intent !== "chat") return reason === "fallback" ? wholeKind(text) : null;

  const read = reason === "small-talk" ? text : (askBeforeCloser(text) ?? text);
  const kinds = CHAT_RULES.filter(({ re }) => re.test(read)).map(({ kind }) => kind);
  if (kinds.includes("bye") || BYE_EXTRA_RE.test(text)) return "bye";
  if (CANCEL_RE.test(text)) return "ack";
  if (LEAD_HELLO_RE.test(plain)) {
    const rest = past(LEAD_HELLO_RE, plain);
    if (HELLO_TAIL_RE.test(rest) || holdsSmallTalk(rest)) return "greeting";
  }
  return kinds[0] ?? wholeKind(text);
}

/** "greet" when the turn opens with a hello, whatever follows. */
export function smallTalkLead(transcript?: Transcript): "greet" | null {
  const joined = (transcript ?? "").replace(/(?<=\w)-(?=\w)/g, "");
  const opensWithHello =
    LEAD_HELLO_RE.test(plainWords(joined)) ||
    (laneLanguage(joined) === "hi" && HI_LEAD_HELLO_RE.test(hiWords(joined).join(" ")));
  return opensWithHello ? "greet" : null;
}
