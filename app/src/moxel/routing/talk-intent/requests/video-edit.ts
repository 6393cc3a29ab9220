/**
 * NAME     video-edit: whether English words ask for an edit of a recording, or for a pile of clips to be sorted
 * PURPOSE  "Tighten this up" is an edit over a video editor and a rewrite over an email.
 * SCOPE    videoEdit, over normalised text
 */
import { holds, opens, someWords } from "#main/shared/patterns.ts";
import { asksForVideo } from "#main/shared/video-request/asks-for-video.ts";
import { FILM } from "#main/shared/video-request/movie-parts.ts";
import type { AppId } from "../apps.ts";
import { bareAsk } from "#main/shared/said-words/openers.ts";
import { howTo } from "../questions/how-to.ts";
import { LIST_ORDER_RE, PILE_RE, STORY_FILM_RE, VIDEO_ORGANISE_RE } from "./video-words.ts";

const VIDEO_PILE_RE = opens`(?:go|look|sift) through ${someWords(0, 4)}(?:clips|footage|rushes)
  |(?:pick|find|choose) the best ${someWords(1, 4)}(?:clips|footage|rushes)
  |(?:stitch|put|cut|join) ${someWords(0, 4)}(?:clips|videos) together`;

/** It may mean an edit in words that the rules don't know. Then the router model is asked, too. */
export const mayEditVideo = holds`(?:edit|trim|cut|crop|make|turn|convert|export|put(?= (?:it|this|that) )|put together|get|create|give|help|fix|shorten|do) ${someWords(0, 8)}${FILM}`;

export function videoEdit(text: string, app: AppId): boolean {
  const ask = bareAsk(text);
  const sorts = VIDEO_ORGANISE_RE.test(ask) && PILE_RE.test(ask) && !LIST_ORDER_RE.test(ask);
  const asks = sorts || VIDEO_PILE_RE.test(ask) || STORY_FILM_RE.exec(ask)?.index === 0;
  return (asks || asksForVideo(text, { app })) && !howTo(text, app);
}
