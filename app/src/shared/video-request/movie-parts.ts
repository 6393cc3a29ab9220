/**
 * NAME     movie-parts: the words of recordings, and of what a movie has
 */
import { anyOf, holds } from "../patterns.ts";

/** What people post. "Cut it short" and "a short summary" name none. */
export const SHORT_FILM = anyOf`reels?|shorts|tik ?toks?|teasers?|trailers?
  |(?<=(?:my|our|an?|youtube) )short(?=$|,| (?:about|and|for|from|in|of|on|out|please|so|that|to|under|with)(?: |$))`;
export const FILM = anyOf`videos?|vids?|footage|recordings?|films?|movies?|vlogs?|clips?|podcasts?|episodes?|screencasts?|webinars?
  |documentar(?:y|ies)|gameplay|montages?|${SHORT_FILM}|mov|mp4`;
export const RECORDING = anyOf`${FILM}|interviews?|talks?|lectures?`;
/** After "video" or "film", they name a text: "my film essay". */
export const TEXT_ABOUT_IT = anyOf`(?:slide|deck|note|script|(?<!video )essay|review|outline|proposal|pitch|poster|synopsis|budget|schedule|invitation|list)s?`;

/** What is cut out of a raw recording. */
export const WASTE = anyOf`(?:um|uh|ah|filler|pause|silence|stumble|stutter|retake|bad take|false start|blooper|cough|sneeze)s?|filler words|dead air
  |coughing|sneezing`;
/** What a raw recording has too much of, and what it is given. */
export const FLAW = anyOf`${WASTE}|(?:background |wind |room )?noise|hiss|echo|reverb`;
export const GIVEN = anyOf`captions|subtitles|subs|(?:background )?music|soundtrack|logo|watermark|b roll|cutaways?|jump cuts|lower thirds?|voice ?over
  |(?:title|intro|outro|end) (?:cards?|credits|screen)|transitions|zooms|luts?|film grain|slow motion|slo mo`;

/** What is said, heard or seen in a movie. */
export const IN_MOVIE = anyOf`${FLAW}|${GIVEN}|songs?|voices?|sound|audio|speech(?:es)?|hum|words?|sentences?|jokes?|anecdotes?|questions?|answers?|text
  |captions?|subtitles?|titles?|fonts?|credits|chapters?|typos?|emojis?
  |intro|outro|beginning|middle|start|opening|ending|end|stor(?:y|ies)|letters|cuts?|zooms?|zooming|punch ins|transitions?|fades?|dissolves?|effects?
  |laughs?|laughter|applause|mistakes?|(?:bark|laugh|breath|swear|clapp|humm|buzz|ring|click|shout|snor)ing|picture|colou?rs?|grade|pac(?:e|ing)|look|faces?
  |shots?|scenes?|takes?|parts?|bits?|sections?|moments?|half|highlights|storyboard|clips?`;
export const MOVIE_PART = anyOf`${IN_MOVIE}|versions?|edit|videos?|films?|movies?|footage`;

export const NUMBER = anyOf`two|three|four|five|six|seven|eight|nine|ten|twelve|fifteen|twenty|thirty|fifty|sixty|ninety|\d+`;
export const LENGTH = anyOf`(?:under |about |only )?(?:an?|one|${NUMBER}) ?(?:seconds?|minutes?|s)(?: long)?`;
export const FORMAT = anyOf`vertical|horizontal|square|portrait|landscape|widescreen|9(?: | ?x ?| by )16|16(?: | ?x ?| by )9|1 1|4 5`;

/** Things of other apps, and of the room: "the music in here is too loud". */
export const ELSEWHERE = holds`(?:calendar|reminder|timer|alarm|e ?mail|inbox|meeting|appointment|schedule|printer|lights?|wallpaper|password|setting
  |tab|bookmark|browser|website|contact|note|document|spreadsheet|playlist|computer|laptop|phone|headphone|microphone|camera|snapping|tool
  |file|folder|window|menu|app|icon)s?|(?:shopping|grocery|to do) list|desktop|downloads|trash|dock|weather|news|spotify|your (?:voice|answers?)
  |class|school|office|outside|in here|today|tomorrow|tonight|i have|my throat`;
