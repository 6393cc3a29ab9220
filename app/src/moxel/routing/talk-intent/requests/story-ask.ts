/**
 * NAME     story-ask: whether words ask for a film from a pile of clips, or for the pile sorted
 * PURPOSE  The editing lane treats a pile differently from one recording.
 * SCOPE    storyAsk, in English and Hindi
 */
import { STORY_HI_FILM_RE, STORY_HI_SORT_RE } from "../hindi/edit.ts";
import { hindi } from "../hindi/index.ts";
import { hiWords } from "../hindi/words.ts";
import { normalize, type Transcript } from "../normalize.ts";
import { isHowTo } from "../questions/how-to.ts";
import type { FrontApp } from "../verdict.ts";
import { STORY_FILM_RE, STORY_SORT_RE } from "./video-words.ts";

export function storyAsk(transcript?: Transcript, options?: FrontApp): "film" | "organise" | null {
  if (isHowTo(transcript, options)) return null;
  if (hindi(transcript, options?.app)) {
    const said = hiWords(transcript).join(" ");
    if (STORY_HI_SORT_RE.test(said) || STORY_SORT_RE.test(said)) return "organise";
    if (STORY_HI_FILM_RE.test(said) || STORY_FILM_RE.test(said)) return "film";
  }
  const { text } = normalize(transcript);
  if (STORY_SORT_RE.test(text)) return "organise";
  return STORY_FILM_RE.test(text) ? "film" : null;
}
