/**
 * NAME     same-work: apps in which the same work is done
 * PURPOSE  A mail that is only implied is written in the mail app that is in front, whichever that is.
 * SCOPE    sameWork, writesToPeople
 */
const MAIL_RE =
  /\bmail|outlook|olk|thunderbird|airmail|superhuman|smartemail|mimestream|canary-?mail/iu;
const CHAT_RE = /messages|ichat|mobilesms|whatsapp|slack|telegram|signal|discord|teams/iu;
/** By name or id. */
const KINDS: readonly RegExp[] = [
  MAIL_RE,
  CHAT_RE,
  /keynote|powerpoint|powerpnt|impress/iu,
  /numbers|excel|localc/iu,
  /\bpages|\b(?:win)?word|writer/iu,
  /music|itunes|spotify|tidal|deezer/iu,
  /calendar|ical|outlook|olk|fantastical/iu,
  /\bnotes|onenote|notion|obsidian|evernote/iu,
  /reminders|todo|to do|todoist|things|ticktick/iu,
];

export const sameWork = (app: string, other: string): boolean =>
  KINDS.some((kind) => kind.test(app) && kind.test(other));

export const writesToPeople = (app: string): boolean => MAIL_RE.test(app) || CHAT_RE.test(app);
