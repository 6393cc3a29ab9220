/**
 * NAME     commands: questions, and orders to the computer or the editor, which are no edits
 */
import { anyOf, holds, opens, someWords } from "#main/shared/patterns.ts";

const PRONOUN = anyOf`it|this|that`;
const THING = anyOf`project|library|libraries|event|file|folder`;

export const QUESTION_RE = opens`(?:(?:hey|hi|ok|okay|so|um|uh|moxel) )*(?:how|what|what's|whats|where|where's|why|when
  |who|which|is|are|does|did|should|shall|(?:can|could|may|would|will) i|am i|do (?:you|i|we|they|people))`;

/** "Zoom in on my face" is an effect. "Zoom in on the timeline" is the editor's own. */
export const ZOOM_ON = anyOf`on (?:the|my|his|her|their|our) (?:face|faces|eyes|hands|speaker)|(?:when|while|where) (?:i|we|he|she|they|you)`;

/** Begins a command to the system, to the editor, or about a running edit. */
export const NOT_EDIT_LEAD_RE = opens`open|launch|quit|close|exit|switch|minimi[sz]e|maximi[sz]e|focus|save|rename|undo|redo
  |hide (?:(?:the|this|my) )?(?:window|app|dock|menu bar|menu|toolbar|sidebar|inspector|browser|timeline|viewer|library|libraries|events?|panel)
  |revert|export|share|send|upload|publish|post|render|e ?mail|message|text|print|play|pause|resume|stop|mute|unmute|replay
  |rewind|zoom(?! in ${ZOOM_ON}(?: |$))|scroll|go to|go back|show me|find|search|look up|look for|select|click|double click|drag|copy|paste|duplicate
  |import|download|install|delete (?:the )?(?:project|library|event|files?|folder)|carry on|continue|keep going|go on|go ahead
  |proceed|start again|start over|try again|never mind|forget it|cancel|hold on`;

export const NOT_EDIT_RE = holds`volume|mute|unmute|brightness|full ?screen|dark mode|light mode|night shift|wi ?fi|bluetooth
  |do not disturb|play ?head|in half|in two|into two|ripple|keyframes?|blade|screen recording|screenshot`;

/** Work on the editor's own timeline. */
export const TIMELINE_OP_RE = opens`blade|split (?:(?:it|this|that|the clip|the selected clip) )?(?:at|on) the playhead
  |split (?:this|that|the selected) clip|split ${PRONOUN} here
  |(?:append|insert|overwrite|connect|replace) (?:${PRONOUN}|(?:the|the selected|this|that|a) clip)
  |(?:add|put|drop|place|set|delete|remove|clear) (?:(?:an?|the|this|that|all the|all) )?(?:to do )?(?:markers?|keywords?)
  |ripple delete|lift|extract|nudge|move (?:${PRONOUN}|the selected clip|this clip|that clip)|trim (?:this|that|the selected) clip
  |trim (?:${PRONOUN} )?(?:by|to) (?:\d+|one|two|three|four|five|ten|a few|a couple of) (?:frames?|seconds?)
  |trim (?:${PRONOUN} )?to the playhead|(?:make|create) (?:a )?compound clip|detach (?:the )?audio|solo|unsolo|disable|enable
  |(?:change|set|switch) (?:the )?project(?: (?:settings?|resolution|format|frame rate))?
  |(?:change|set) the (?:resolution|frame rate)|transcode|optimi[sz]e (?:the )?(?:media|footage|clips?)
  |reveal (?:${PRONOUN} )?in finder|relink|reconnect|consolidate
  |(?:make|create) (?:a )?new (?:project|event|library|folder|keyword collection)`;

/** They are kept by other apps, or belong to the computer. */
export const OTHER_APPS_RE = holds`(?:calendar|reminder|timer|alarm|e ?mail|inbox|meeting|appointment|printer|lights?|wallpaper|password
  |setting|tab|browser|website|contact|note|document|spreadsheet|playlist|computer|laptop|phone|snapping|tool)s?|(?:shopping|grocery|to do) list
  |desktop|downloads|trash|dock|weather|news|your (?:voice|answers?)`;

/** The opening verb alone decides. */
export const NOT_THE_MOVIE_RE = opens`reply|respond|answer|write back|forward|call (?!out\b)\w+|phone|ring
  |dial (?!(?:down|up|back|in)\b)\w+|facetime|tweet|dm|text back|book|reserve|schedule|reschedule|rsvp|buy|purchase
  |order (?:(?:me|us) )?(?:an?|some|more|another|\d+)|pay (?!attention\b)\w+|check ?out|subscribe|unsubscribe|renew|donate|refund
  |transfer (?:\d+|(?:(?:the|my|some) )?(?:money|funds|cash|payment|balance))|top up
  |upgrade (?:to|(?:my|our|the) (?:plan|account|subscription|storage|membership))|sign (?:in|into|up|out)|log (?:in|into|on|out|off)
  |login|logout|register|(?:reset|change) (?:(?:my|the) )?password
  |(?:type|enter) (?:in )?(?:(?:my|the|a|your) )?(?:password|passcode|pin|code|card number|cvv|username|e ?mail address)|press|tap
  |(?:hit|push|punch|smash) (?:play|pause|stop|record|rewind|space|return|enter|escape|the space ?bar|the \w+ (?:button|key))
  |record|(?:start|begin|stop) recording
  |(?:delete|remove|trash|erase|close|archive) (?:(?:all the|all my|all|the|this|that|my|these|those) )?${THING}s?`;

/** What plays a video has captions of its own to switch. */
export const PLAYER_SWITCH_RE = opens`turn (?:off|on|(?:the|these|those|my) \w+ (?:off|on))`;

const CHOOSE = anyOf`change|swap|switch|use|pick|choose|try|remove|delete|take off|get rid of|lose|drop|kill`;
/** Over a film that the user has not made, this is for its player, too. */
export const PLAYER_TRACK_RE = opens`${CHOOSE} ${someWords(0, 4)}(?:captions|subtitles|subs)`;

const FILMED = anyOf`videos?|footage|recordings?|films?|movies?|vlogs?|clips?|interview|podcast|talk|lecture|webinar|screencast`;
const STRETCH = anyOf`parts?|bits?|sections?|segments?|scenes?|moments?`;
/**
 * "Shorten this email about the video" only mentions a recording. "Shorten my video about the email" and "cut the part
 * about the email" do not.
 */
export const WRITING_RE = opens`[^ ]+ (?:(?!(?:${FILMED}|${STRETCH}) )[^ ]+ ){0,4}?(?:e ?mails?|messages?|paragraphs?|documents?|docs?
  |slides?|spreadsheets?|essays?|articles?|letters?|reports?|reply|replies|summary|summaries|lists?|notes?|transcripts?|tweets?
  |invitations?)(?! ${FILMED}(?: |$))`;

const DOCUMENTS = anyOf`file|folder|document|doc|pdf|icon|window|screen|playlist|app|application|tab|photo|picture|image|pic
  |selfie|screenshot|spreadsheet|presentation|slide|deck|email|message|note|speaker|notification|alert|ringtone|alarm|list|post
  |tweet|essay|article|blog|letter|resume|report|paragraph|sentence|song|track|album`;
/** With no recording named, these could be meant instead. */
export const QUIET_NOT_RE = holds`${DOCUMENTS}s?|desktop|downloads|trash|bin|display|monitor|wallpaper|mac|macbook|computer|laptop
  |settings|preferences|system|library|libraries|dock|menu bar|finder|sidebar|browser|mail|inbox|calendar|keyboard|mouse|trackpad
  |headphones|airpods|bluetooth|wi ?fi|internet|connection|network|battery|printer|font|answer|reply|replies
  |(?:put|throw|stick|pop|slap) on|on$`;
