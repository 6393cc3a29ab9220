/**
 * NAME     video-edit: whether English words ask for an edit of a recording, or for a pile of clips to be sorted
 * PURPOSE  "Tighten this up" is an edit over a video editor and a rewrite over an email.
 * SCOPE    videoEdit, over normalised text
 */
import { opens, someWords } from "#main/shared/patterns.ts";
import { asksForVideo } from "#main/shared/video-request/asks-for-video.ts";
import { editAsked } from "#main/shared/video-request/edit-asked.ts";
import { FILM, TEXT_ABOUT_IT } from "#main/shared/video-request/movie-parts.ts";
import type { AppId } from "../apps.ts";
import { bareAsk } from "#main/shared/said-words/openers.ts";
import { howTo } from "../questions/how-to.ts";
import { LIST_ORDER_RE, PILE_RE, STORY_FILM_RE, VIDEO_ORGANISE_RE } from "./video-words.ts";

const VIDEO_PILE_RE = opens`(?:go|look|sift) through ${someWords(0, 4)}(?:clips|footage|rushes)
  |(?:pick|find|choose) the best ${someWords(1, 4)}(?:clips|footage|rushes)
  |(?:stitch|put|cut|join) ${someWords(0, 4)}(?:clips|videos) together`;

const MAY_EDIT_RE = opens`(?:edit|trim|cut|crop|shorten|fix|do|make|create|give|get|turn(?! (?:down|off|on|up) )|convert|export|put) (?:(?!(?:about|and|for|in|on|to|with) )[^ ]+ ){0,6}${FILM}
  (?! (?:${TEXT_ABOUT_IT}|call|full ?screen|titles?|private|public|play|stop|[a-z]+er)(?: |$))`;
/** They may ask for an edit in words that no rule knows, so the models are asked. A player has a full screen, too. */
export const mayEditVideo = (text: string): boolean =>
  MAY_EDIT_RE.test(bareAsk(text)) && editAsked(text) !== null;

export function videoEdit(text: string, app: AppId): boolean {
  const ask = bareAsk(text);
  const sorts = VIDEO_ORGANISE_RE.test(ask) && PILE_RE.test(ask) && !LIST_ORDER_RE.test(ask);
  const asks = sorts || VIDEO_PILE_RE.test(ask) || STORY_FILM_RE.exec(ask)?.index === 0;
  return (asks || asksForVideo(text, { app })) && !howTo(text, app);
}
