/**
 * NAME     video-edit: whether English words ask for an edit of a recording, or for a pile of clips to be sorted
 * PURPOSE  "Tighten this up" is an edit over a video editor and a rewrite over an email.
 * SCOPE    videoEdit, over normalised text
 */
import { holds, opens, someWords } from "#main/shared/patterns.ts";
import { asksForVideo } from "#main/shared/video-request/asks-for-video.ts";
import type { AppId } from "../apps.ts";
import { bareAsk } from "#main/shared/said-words/openers.ts";
import { howTo } from "../questions/how-to.ts";
import { PILE_RE, STORY_FILM_RE } from "./video-words.ts";

const VIDEO_PILE_RE = opens`(?:go|look|sift) through ${someWords(0, 4)}(?:clips|footage|rushes)
  |(?:pick|find|choose) the best ${someWords(1, 4)}(?:clips|footage|rushes)
  |(?:stitch|put|cut|join) ${someWords(0, 4)}(?:clips|videos) together`;
const VIDEO_ORGANISE_RE = opens`organi[sz]e|sort(?: out| through)?|group|categori[sz]e|arrange|catalogue|log`;
/** A list is sorted so, and no recordings are looked at. */
const LIST_ORDER_RE = holds`by (?:date|day|name|title|size|length|duration|type|kind|views|likes|rating|popularity|newest|oldest)`;

export function videoEdit(text: string, app: AppId): boolean {
  const ask = bareAsk(text);
  const sorts = VIDEO_ORGANISE_RE.test(ask) && PILE_RE.test(ask) && !LIST_ORDER_RE.test(ask);
  const asks = sorts || VIDEO_PILE_RE.test(ask) || STORY_FILM_RE.exec(ask)?.index === 0;
  return (asks || asksForVideo(text, { app })) && !howTo(text, app);
}
