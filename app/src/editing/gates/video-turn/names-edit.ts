/**
 * NAME     names-edit: whether words said over another app name the user's edit
 * PURPOSE  "Make it shorter" and "stop the video" are about what that app shows.
 */
import { anyOf, holds, holdsAll, phrases } from "#main/shared/patterns.ts";
import { FLAW, FORMAT, LENGTH, RECORDING } from "#main/shared/video-request/movie-parts.ts";

/** Any other word makes it the name of another thing, as in "my video script" and "the edit button". */
const NOT_NAME_PART = anyOf`$| (?:an?|the|my|it|and|or|but|so|then|now|again|please|thanks|too|yet|still|as|at|by|for|from|in|into|is
  |on|to|until|up|down|with|without|where|when|while|that|which|i|you|we|look|sound|start|end|begin|less|more|much|slightly
  |shorter|longer|tighter|faster|slower|louder|quieter|brighter|darker|warmer|cooler|better|snappier|smoother|bigger|smaller
  |vertical|horizontal|square|portrait|landscape|black|\d+|going|coming|ready|done|finished)(?: |$)`;
const EDIT = anyOf`(?:the|this|that|your|my|our) (?:[^ ]+ )?(?:edit|storyboard)|(?:my|our) (?:(?:new|last|latest|whole|finished|short) )?(?:video|movie|film|cut)`;
/** "Make this shorter, it's for my talk": what is to be changed is something else. */
const MENTIONED = holdsAll`(?:about|(?:it's|it is|this is|need (?:it|this)) for) (?:the|this|that|my|our|these|those|an?) (?:[^ ]+ )?${RECORDING}`;
const NAMES_EDIT_RE = holds`${EDIT}(?=${NOT_NAME_PART})`;
/** A player's film isn't being made. */
const BEING_MADE_RE = holds`(?:video|movie|film)(?: be)? (?:coming along|ready|done|finished)
  |(?:making|working on|done with|finished) (?:the|this|that) (?:video|movie|film)|(?:start|stop|carry on|keep|continue|resume) editing`;
/** A mail has sentences, titles and an ending, too. */
const ONLY_IN_MOVIES = holds`${FLAW}|${FORMAT}|${LENGTH}|captions?|subtitles?|subs|music|soundtrack|(?<!(?:that|the|this) )songs?|(?<!(?:it|this|that) )sound|audio|voices?|voice ?over|b roll|cutaways?
  |jump cuts|zooms?|zooming|slow motion|slo mo|footage|clips?|shots?|scenes?|final cut|premiere|davinci|capcut|instagram|tik ?tok|reels?|teasers?`;
/** They name nothing, but Moxel does nothing else that they could be about. */
const BARE_CONTROLS = phrases(
  "stop|stop it|stop that|cancel|cancel it|cancel that|call it off|how's it going|how is it going|how far are you|how far is it" +
    "|are you done|how much longer|what are you doing|where are we",
);

/** What else a plan has, where no text is in front that could have it, too. */
const IN_PLAN = holds`resolve|insta|youtube|linkedin|facebook|snapchat|(?:a|as|for|in|on) (?:reels?|shorts?)
  |don't (?:cut|trim|zoom)|cuts|cutting|colou?rs?|chapters?|pauses|intro|outro|takes|breaths?|hook|logo|watermark|(?<!take an? )picture|tight
  |beginning|opening(?! (?:hours|times))|ending|(?:bits?|parts?) (?:that|when|where|with)|(?:cut|keep|make) (?:it|this)|transitions|effects
  |(?<!your )style|look(?! (?:at|for|here|up|what))|pace|4k|(?:shorter|longer|slower|faster|calmer|snappier|tighter|(?:more|less) [^ ]+)(?: (?:please|though|maybe))?$`;
/** "Turn the music down" is about what plays in the room. */
const PLAYED = holdsAll`(?:pause|play|resume|skip|stop|turn)(?: (?:up|down|on|off))? (?:the |this |that |my )?(?:next )?(?:music|songs?|sound|audio|clip|video)(?: (?:up|down|on|off))?`;
/** "Wait a second" and "I need more time" name no length of a film. */
const NEEDS_TIME = holdsAll`(?:wait|hold on|hang on|give me|(?:i|we) need)(?: for)? (?:(?:an?|one|another|\d+) (?:seconds?|minutes?)|(?:some )?more time)
  |^(?:just )?(?:an?|one) (?:second|minute)(?= please$|$)`;
/** "Add a subtitle to this slide" */
const ON_PAGE = holds`(?:in|on|to|under) (?:the|this|that|my|our|an?) (?:[^ ]+ )?
  (?:slide|list|e ?mail|message|page|document|table|letter|essay|report|presentation|spreadsheet)`;

/** `words` are normalised. */
export function speaksOfEdit(words: string): boolean {
  const said = words.replace(MENTIONED, " ");
  return NAMES_EDIT_RE.test(said) || BEING_MADE_RE.test(said);
}

/** Enough once Moxel has asked about an edit, whatever app is in front. */
export const speaksOfMovie = (words: string): boolean =>
  !ON_PAGE.test(words) &&
  ONLY_IN_MOVIES.test(
    [MENTIONED, PLAYED, NEEDS_TIME].reduce((rest, said) => rest.replace(said, " "), words),
  );

/** Enough then over the desktop and our own windows. */
export const speaksOfPlan = (words: string): boolean =>
  speaksOfMovie(words) || IN_PLAN.test(words.replace(NEEDS_TIME, " "));

export const controlsMoxel = (words: string): boolean => BARE_CONTROLS.has(words);
