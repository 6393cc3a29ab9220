/**
 * NAME     edit: whether Hindi words ask for an edit of a recording
 * PURPOSE  The Hindi twin of the English video-edit rule.
 * SCOPE    hiEdit and the two story patterns, over words in the spelling of `hiWords`
 */
import { kindOfApp } from "#main/shared/video-request/apps.ts";
import type { AppId } from "../apps.ts";
import { anyOf, holds, someWords, whole, wordSet } from "#main/shared/patterns.ts";
import {
  NOT_VIDEO_RE,
  OWN_PART,
  SLIP,
  TEXT_HEADS,
  VIDEO_MANUAL_RE,
  VIDEO_NOUN_RE,
  VIDEO_WORD_RE,
} from "../requests/video-words.ts";
import { LANGUAGE } from "../vocabulary.ts";
import { ordered } from "./words.ts";

const DO = ordered("kar");
const PILE = anyOf`clips|videos|footage|recordings`;

export const STORY_HI_FILM_RE = holds`${PILE} ${someWords(0, 6)}(?:film|movie|video|kahani|story|vlog|montage)
  (?: ${ordered("bana")})`;
export const STORY_HI_SORT_RE = holds`${PILE} ${someWords(0, 5)}
  (?:(?:sort|organi[sz]e|arrange|group|alag) ${DO}|${ordered("chant|jama")})`;

const HI_PIECES_RE = holds`(?:tukde|tukdon?|hison?|hisse|parts|pieces|clips|shorts|reels) (?:mein|me)|shorts|reels`;
const HI_MANUAL_RE = holds`khud|hath se|haath se|apne aap`;
const HI_NOT_VIDEO_RE = holds`tasvir|tasveer|chithi|chitthi|gaana|lekh|nibandh|baal|sabzi`;
const HI_DEICTIC_RE = holds`ye|yeh|is|ise|isko|iska|ismein|isme|ismen|inhe|wo|use|usko`;
const HI_WORD_RE = holds`avaj|shuruaa?t|hisa|hissa|chupi|seconds?|minute`;
const HI_BARE_OK =
  wordSet(`captions caption subtitles subtitle subs music silences silence pauses ums fillers filler
  words umm aur bhi sab sare saare sari mein me ke ka ki ko se zara please yaar na moxel add remove kar karo kardo do
  dijiye dijie de dena laga lagao dal dalo jod jodo hata hatao nikal nikalo kat kato`);
const LANGUAGE_RE = whole`${LANGUAGE}`;
const HI_CAPTION_RE = holds`(?:caption|subtitle) ${DO}`;
const HI_EDIT_RE = holds`(?:edit|trim|cut|tight|polish|clean|saaf|saf) ${DO}|${ordered("kat")}`;
const HI_RESHAPE_RE = holds`(?:crop|split|merge|resize|theek|fix) ${DO}|${ordered("sudhar")}`;
const HI_SHAPE_RE = holds`(?:chot[aie]|short|vertical|square|tej|fast|slow) (?:${DO}|${ordered("bana")})`;
const HI_MAKE_RE = holds`${ordered("bana|bant|baant|tod|badal|nikal")}`;
const HI_ADD_RE = holds`${ordered("dal|laga|jod")}|add ${DO}`;
const HI_REMOVE_RE = holds`${ordered("hata|nikal|kat|mita")}|(?:remove|delete|cut) ${DO}`;
const HI_OWN_PART_RE = holds`${OWN_PART}|caption|background music|transitions?|(?<=(?:mein|me|pe|par) )music`;
const HI_SLIP_RE = holds`${SLIP}|umm+|chupi|khamoshi`;

/** `said` is `words` joined by spaces. */
export function hiEdit(said: string, words: readonly string[], app: AppId): boolean {
  if (STORY_HI_FILM_RE.test(said) || STORY_HI_SORT_RE.test(said)) return true;
  const inPieces = HI_PIECES_RE.test(said);
  if ((HI_MANUAL_RE.test(said) || VIDEO_MANUAL_RE.test(said)) && !inPieces) return false;
  const noun = VIDEO_NOUN_RE.test(said);
  if (
    !noun &&
    (NOT_VIDEO_RE.test(said) || HI_NOT_VIDEO_RE.test(said) || kindOfApp(app ?? "") === "document")
  )
    return false;

  const inApp = kindOfApp(app ?? "") === "editor";
  const deictic = HI_DEICTIC_RE.test(said);
  const word = VIDEO_WORD_RE.test(said) || HI_WORD_RE.test(said);
  const meant = noun || deictic || inApp;
  const editsText = said
    .replace(HI_CAPTION_RE, " ")
    .split(" ")
    .some((each) => TEXT_HEADS.has(each));
  if (!editsText) {
    const meantInApp = inApp && (deictic || word);
    if (HI_EDIT_RE.test(said) && (noun || meantInApp || (deictic && word))) return true;
    if (HI_RESHAPE_RE.test(said) && (noun || meantInApp)) return true;
    if (HI_SHAPE_RE.test(said) && (noun || inApp || (deictic && word))) return true;
    if (meant && ((HI_MAKE_RE.test(said) && inPieces) || HI_CAPTION_RE.test(said))) return true;
  }
  if (!meant && !words.every((each) => HI_BARE_OK.has(each) || LANGUAGE_RE.test(each)))
    return false;
  return (
    (HI_ADD_RE.test(said) && HI_OWN_PART_RE.test(said)) ||
    (HI_REMOVE_RE.test(said) && HI_SLIP_RE.test(said))
  );
}
