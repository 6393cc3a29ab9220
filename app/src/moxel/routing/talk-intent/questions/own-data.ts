/**
 * NAME     own-data: questions about the user's own calendar, mail, messages and computer
 * PURPOSE  They are questions, so they start no task, and they never rewrite a selection.
 * SCOPE    OWN_DATA_RES, each matched at the start of normalised text
 */
import { anyOf, opens, someWords } from "#main/shared/patterns.ts";

const OWN_DATA = anyOf`calendar|schedule|agenda|diary|inbox|e ?mails?|mail|messages|reminders|notes|clipboard
  |downloads|plate|(?:to ?do |shopping |grocery |reading )?list`;
const OWN_EVENT = anyOf`(?:meeting|appointment|event|call|flight|interview|reservation|booking|deadline|plan
  |lecture|standup)s?|class(?:es)?`;
const OWN_ITEMS = anyOf`e ?mails|messages|texts|voicemails|notifications|reminders|calls|meetings|tasks`;
const OWN_LIST = anyOf`reminders|tasks|to ?dos?|(?:to ?do|shopping|grocery) list|schedule|agenda|e ?mails|messages`;
const MAIL = anyOf`e ?mails?|mail|messages?|texts?|voicemails?`;
const WIFI = anyOf`wi ?fi`;
const DAY = anyOf`(?:(?:for|on|this|next) )?(?:today|tonight|tomorrow|(?:the|this) week(?:end)?|next week|[a-z]+day)
  (?: (?:morning|afternoon|evening|night))?`;

export const OWN_DATA_RES: readonly RegExp[] = [
  opens`(?:(?:show me|tell me|check) )?what(?:'?s| s| is| are| do i have| have i got)? (?:on|in)
    (?: my ${OWN_DATA}| the calendar)`,
  opens`what (?:do|have) i (?:(?:got|have) )?(?:on|for|at|planned|booked|scheduled|lined up)`,
  opens`(?:do|did|have|am) i (?:have|got|get|received?|missed|miss)(?: any)?(?: (?:any|anything|an?))?
    (?: (?:new|unread|more|other))? (?:${OWN_EVENT}|${MAIL}|reminders?|booked|scheduled|planned|on)`,
  opens`(?:any|are there any|got any)(?: new| unread)? (?:${MAIL}|${OWN_EVENT})`,
  opens`(?:when|what time|where)(?:'?s| is) my (?:(?:next|first|last) )?(?:[^ ]+ )?${OWN_EVENT}`,
  opens`(?:has|did|have) ${someWords(1, 3)}(?:(?:e ?mail|text|respond|answer|call)(?:ed)?|messaged?|replied|reply
    |written|wrote|write|rung|sent|send|(?:got|gotten|get) back) (?:me|back|to me|anything|something
    |(?:to )?(?:my|the|our|that) (?:e ?mail|message|text|invite|invitation|question|offer|note)s?)`,
  opens`who (?:(?:has|just) )?(?:e ?mailed|texted|messaged|called|rang|wrote to|written to) me`,
  opens`how many (?:(?:new|unread|missed|more|other) )?${OWN_ITEMS} (?:do i (?:still )?have|have i got
    |did i (?:get|miss|receive)|are (?:there|in my|on my|unread|left|due))`,
  opens`(?:what|which)(?:'?s| is| are| were)? (?:all )?my (?:(?:next|first|last|upcoming|remaining|unread|new) )?
    (?:${OWN_LIST}|${OWN_EVENT})(?: ${DAY})?$`,
  opens`(?:is there|are there|is) (?:anything|something|any(?: [^ ]+)?|an? [^ ]+) ${someWords(0, 2)}
    (?:on|in) my ${OWN_DATA}`,
  opens`am i (?:free|busy|available|(?:double )?booked)
    (?:$| (?:at|on|this|tomorrow|today|tonight|next|in|between|after|before|for|around|\d\w*))`,
  opens`what (?:does|did) (?:the|my|that) (?:last|latest|newest|(?:most )?recent|first|new|unread)
    (?: (?:e ?mail|message|text|imessage|voicemail|note|reminder)s?) (?:from ${someWords(1, 3)})?say`,
  opens`(?:what|which) (?:${WIFI}(?: network)?|(?:wireless )?network) am i (?:on|connected to|using)|am i online
    |am i connected to (?:the )?(?:internet|${WIFI})|(?:what|which)(?:'?s| s| is) (?:my )?${WIFI} (?:network|name)`,
  opens`(?:how much|what(?:'?s| s| is)) (?:my )?(?:battery|charge|storage|disk space|free space)|how much space
    |is my (?:mac|macbook|laptop|computer|battery) (?:charged|charging|low|full|plugged in)`,
];
