/**
 * NAME     extras: loudness, music, cameras, "in my style", and the files beside the edit
 */
import { anyOf, holds } from "#main/shared/patterns.ts";
import { OPTION_SETS } from "../option-sets.ts";
import { GENERATED_MEDIA } from "./unsupported-asks.ts";
import { askedOrRefused, firstHint, type HintTable, without } from "./words.ts";

// ---- Loudness and text

const LEVELS: HintTable = [
  ["youtube", holds`youtube`],
  ["instagram", holds`instagram|insta`],
  ["broadcast-us", holds`(?:us|american) (?:broadcast|tv|television)|atsc`],
  ["broadcast", holds`broadcast|(?:for|on) (?:the )?(?:tv|television|radio)|ebu`],
  ["podcast", holds`podcasts?`],
  ["streaming", holds`netflix|for streaming`],
  ["social", holds`social(?: media)?|tik ?tok|shorts|reels|facebook|linkedin`],
];
const SOUND_KEPT = holds`(?:keep|leave) (?:the |my )?(?:sound|audio|volume|loudness|levels?)(?: as)?(?: it is| they are| recorded| is| alone| untouched|$)`;

/** `words` without a caption look: "podcast captions" is no podcast's loudness. */
export function levelHint(words: string, isStudio: boolean): string | null {
  return isStudio && SOUND_KEPT.test(words) ? "off" : firstHint(LEVELS, words);
}

const WRITE = anyOf`(?:video |youtube )?descriptions?|write ups?|post(?:ing)? text|title and (?:a )?description`;
const ASKS_WRITE = holds`${WRITE}|(?:write|suggest|give me) (?:me )?(?:a |some )?titles?`;
const NO_WRITE = holds`no (?:${WRITE})`;

export function writeHint(words: string): boolean | null {
  return askedOrRefused(words, ASKS_WRITE, NO_WRITE);
}

export const ISOLATE = holds`isolate (?:my |the |his |her )?voices?|voice isolation`;

// ---- Music, cameras, style

export interface ExtraHints {
  music: boolean | null;
  musicLevel: string | null;
  musicFrom?: string;
  musicMood?: string | null;
  cameras: boolean | null;
  style: "mine" | null;
}

const TUNE = anyOf`(?:background |backing )?(?:music|songs?|tracks?|soundtracks?|tunes?|score)`;
const MOOD = anyOf`${OPTION_SETS.moods.join("|")}`;
const SPEAKING = anyOf`(?:speak|talk)(?:s|ing)?|voices?|speech|dialogue`;
/** "Drop the music volume", "lose the music when I speak": there is music, but lower. */
const ONLY_LOWER = anyOf`volumes?|levels?|loud(?:er)?|too loud|down|by|an? (?:bit|little|touch)|slightly
  |(?:when|whenever|while|during|under|as) (?:[\w']+ ){0,2}${SPEAKING}`;
const NO_MUSIC = holds`(?:no|(?:mute|kill)(?: the| my| all)?) (?:${MOOD} )?(?:(?:background|extra|more|new|other) )?(?:music|songs?|soundtrack)(?! ${ONLY_LOWER}(?![\w']))`;
/** The recording's own */
const MUSIC_KEPT = holds`(?:keep|leave) (?:the |my )?(?:(?:background|existing|original|own|same) )?(?:music|songs?|soundtrack)(?! (?:calm|down|low|quiet|soft|subtle|under))`;
const MUSIC = holds`(?:background |backing )?music|soundtrack|backing track
  |(?:add|put|with|use|play|and) (?:an? |my |some |the )?(?:own )?(?:\w+ )?(?:song|tune|score)|(?:my|our) own (?:songs?|tracks?|tunes?)`;
const MUSIC_LOW = holds`(?<!(?:keep|not) )(?:quiet|soft|low|subtle|faint)(?:ly|er)? (?:\w+ )?${TUNE}
  |${TUNE} (?:an? (?:bit|little|touch) |\w+ )?(?:low|lower|quiet|quietly|quieter|softly|softer|down|underneath|too loud|louder than)
  |(?<!(?:keep|not) )(?:lower|reduce|turn down) (?:the |my )?${TUNE}
  |no ${TUNE} ${ONLY_LOWER}
  |(?:no|not)(?: too| so| very)? loud`;
const MUSIC_UP = holds`loud(?:er)? (?:\w+ )?${TUNE}|${TUNE} (?:\w+ )?(?:up|loud|louder)|turn up the ${TUNE}`;
const MOOD_SAID = holds`(${MOOD}) (?:and \w+ )?(?:\w+ )?${TUNE}|${TUNE} (?:that is|that's|that feels|to be) (?:\w+ )?(${MOOD})`;
export const OWN_SONG = holds`(?:my|our) (?:own )?(?:songs?|music|tracks?|tunes?|mp3s?)|(?:song|track|music) (?:of mine|file|i (?:have|made|wrote))`;
/** Also after "remove the music". */
const ADD_OWN_SONG = holds`(?:add|put in|put on|use|play) ${OWN_SONG.source}`;

const OTHER_CAMERAS = holds`multi ?cam(?:era)?|(?:all|both|other|several|more|two|three|four|second|third) (?:the |of the |my )?(?:cameras?|angles?)
  |(?:switch|cut) between (?:the |my )?(?:cameras|angles)`;
const MAIN_CAMERA = holds`(?:only|just) (?:use )?(?:the |my )?(?:main|one|first) (?:camera|angle)|(?:main|one) camera only|no (?:other|more|second) (?:cameras?|angles?)`;

const MY_STYLE = holds`(?:in|with|use|using|follow) my (?:own |usual |normal )?(?:editing |video )?style
  |(?:how|the way|like) i (?:usually |normally |always )?(?:edit|cut|do it|do)|like my (?:other|last|usual|old|earlier) (?:videos?|edits?)`;

const NOT_MY_STYLE = holds`not (?:use|follow) my (?:own |usual |normal )?(?:editing |video )?style|no style|not in my (?:own |usual |normal )?style`;

export function extraHints(words: string): ExtraHints {
  const rest = without(words, GENERATED_MEDIA);
  const music = !refusesMusic(rest) && (MUSIC.test(without(rest, MUSIC_KEPT)) || null);
  const [, before, after] = MOOD_SAID.exec(rest) ?? [];
  return {
    music,
    musicLevel: music ? levelOfMusic(rest) : null,
    ...(music && {
      musicMood: before ?? after ?? null,
      musicFrom: OWN_SONG.test(rest) ? "file" : "loops",
    }),
    cameras: askedOrRefused(rest, OTHER_CAMERAS, MAIN_CAMERA),
    style: askedOrRefused(rest, MY_STYLE, NOT_MY_STYLE) ? "mine" : null,
  };
}

export function refusesMusic(words: string): boolean {
  return NO_MUSIC.test(words) && !ADD_OWN_SONG.test(without(words, NO_MUSIC));
}

function levelOfMusic(words: string): string | null {
  if (MUSIC_LOW.test(words)) return "low";
  return MUSIC_UP.test(words) ? "up" : null;
}

export type Picks = Readonly<Record<string, string | null>>;

export interface ExtraOptions {
  music: boolean;
  musicLevel: string | null;
  musicFrom: string | null;
  musicMood: string | null;
  cameras: boolean;
  style: "mine" | null;
}

/** The router model's pick, else the words, else none. */
export function extraOptions(picks: Picks | null, hints: ExtraHints): ExtraOptions {
  const music = isWanted(picks?.["music"], hints.music);
  return {
    music,
    musicLevel: music ? hints.musicLevel : null,
    musicFrom: music ? (hints.musicFrom ?? "loops") : null,
    musicMood: music ? (hints.musicMood ?? null) : null,
    cameras: isWanted(picks?.["cameras"], hints.cameras),
    style: isWanted(picks?.["style"], hints.style === "mine") ? "mine" : null,
  };
}

export function isWanted(pick: string | null | undefined, hint: boolean | null): boolean {
  if (pick === "asked" || pick === "mine") return true;
  return pick !== "none" && hint === true;
}
