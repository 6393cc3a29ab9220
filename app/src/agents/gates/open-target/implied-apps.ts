/**
 * NAME     implied-apps: the app that an order means without naming it
 * PURPOSE  "Remind me at five" is done in the app that keeps lists, and "text Anna I'm late" in Messages.
 * SCOPE    impliedApps. Input is folded, with Hindi transliterated and messages blanked.
 */
import type { Place } from "./carry.ts";
import { EMAILS } from "./lists.ts";

interface Work {
  app: Place;
  /** What is done … */
  acts: string;
  /** … to what, with at most so many words between. */
  between: number;
  things: string;
  /** Other ways to say it. */
  also?: string;
}

const MAKE = "make|create|build|start|prepare";
const NAMED_PERSON = "(?:(?:my|our|the) )?[\\p{L}-]+";

/** The strongest first. */
const WORK: readonly Work[] = [
  {
    app: "Find My",
    acts: "find|locate|where(?:'s| is| are| did i (?:leave|put))|track|ring|mera|mere",
    between: 0,
    things:
      "(?:(?:my|the) )?(?:(?:lost|missing) )?(?:i?phone|ipad|airpods?(?: pro)?|airtags?|apple watch|watch|macbook|laptop|keys)",
  },
  {
    app: "@list",
    acts: "set|add|create|make",
    between: 2,
    things: "reminders?",
    also:
      "(?:shopping|grocery|groceries|to-?do|todo|packing|reminders?|chores|wish|checklist) ?list" +
      "|(?:to|on|in) (?:my|the|our) (?:\\p{L}+ )?(?:check)?list|yaad dila\\p{L}*|reminder (?:laga|set|daal|bana)\\p{L}*" +
      "|list (?:mein|me) (?:daal|dal|jod|likh|add)\\p{L}*",
  },
  { app: "Reminders", acts: "remind", between: 0, things: "me" },
  {
    app: "@mail",
    acts: "send|write|compose|draft|forward|reply to|answer|read|check|open|find|search|archive|delete|sort|clean up|go through",
    between: 5,
    things: "e-?mails?",
    also:
      `${EMAILS}|my (?:e-?mails|mail)|e-?mail signature|inbox` +
      "|(?:e-?mail|mail) (?:bhej|likh|karo|kar do|padh|dekh|ka jawab)\\p{L}*|(?:ko|ke liye) (?:e-?mail|mail)",
  },
  {
    app: "System Settings",
    acts: "(?:turn|switch) (?:on|off)",
    between: 0,
    things: "dark mode",
    also:
      "(?:sound|volume|display|screen|appearance|brightness|dark mode) (?:settings?|preferences)" +
      "|dark mode (?:on|off|chalu|band)",
  },
  {
    app: "Music",
    acts: "play",
    between: 4,
    things: "music|songs?|playlists?|albums?",
    also: "(?:gaana|gaane|gana|music) (?:chala|laga|baja|suna)\\p{L}*",
  },
  {
    app: "Calendar",
    acts: "add|create|make|schedule|put|set up|cancel|move|reschedule",
    between: 5,
    things: "events?|appointments?|meetings?",
    also: "(?:to|on|in) (?:my|the|our) (?:\\p{L}+ )?calendar|meeting (?:rakh|schedule kar|set kar)\\p{L}*",
  },
  { app: "Numbers", acts: MAKE, between: 4, things: "spreadsheets?" },
  {
    app: "Keynote",
    acts: `${MAKE}|write`,
    between: 4,
    things: "presentations?|slide ?decks?|slideshows?",
  },
  {
    app: "Pages",
    acts: "make|create|start|write|draft|type",
    between: 1,
    things: "an? (?:[\\p{L}-]+ ){0,2}?(?:documents?|letters?)",
  },
  {
    app: "Clock",
    acts: "set|start|stop|cancel",
    between: 4,
    things: "timer|alarm|stopwatch",
    also: "alarm (?:laga|set)\\p{L}*|wake me",
  },
  {
    app: "Notes",
    acts: "take|make|write|create|start|add|new|jot|open|read|find|edit|delete|summari[sz]e",
    between: 3,
    things: "notes?",
    also: "search (?:in |through )?(?:my|our|the) notes|note (?:bana|likh)\\p{L}*|jot (?:this |that |it )?down",
  },
  {
    app: "Messages",
    acts: "send|write|read|reply to|answer|(?:open|delete)(?! \\p{L}+ and)",
    between: 3,
    things: "texts?|(?:text )?messages?|imessage|sms",
    also:
      "text (?!edit|field|box|file|color|size)\\p{L}+ (?:that|to|saying|about|back)" +
      "|(?<=^|(?:and|then|please|you) )(?:text|message) (?!(?:is|was|edit|field|box|file|colou?r|size|me|us|this|that|it|from|in|on|to)(?!\\p{L}))" +
      `${NAMED_PERSON}(?= {2}|[:,] | (?!(?:is|was|looks|from)(?!\\p{L}))["“]?[\\p{L}\\p{N}])|(?:message|sms) (?:bhej|kar|likh)\\p{L}*`,
  },
  {
    app: "Contacts",
    acts: "add|create|save|edit|update|find|open|delete|look up",
    between: 4,
    things: "contacts?",
    also: "(?:to|in|from|search|through) (?:my |the )?(?:contacts|address book)|(?:phone|mobile) number (?:of|for) \\p{L}+",
  },
];

const PATTERNS = WORK.map(({ app, acts, between, things, also }) => {
  const work = `(?:${acts}) (?:[\\p{L}\\p{N}'-]+ ){0,${between}}?(?:${things})`;
  return [
    app,
    new RegExp(`(?<!\\p{L})(?:${work}${also ? `|${also}` : ""})(?!\\p{L})`, "u"),
  ] as const;
});

/** The strongest first. `at` is where the words begin that mean the app. The same words mean one app only. */
export function impliedApps(task: string): { app: Place; at: number }[] {
  const found: { app: Place; at: number; end: number }[] = [];
  for (const [app, said] of PATTERNS) {
    const { 0: words, index: at } = said.exec(task) ?? { 0: "", index: -1 };
    const end = at + words.length;
    if (at >= 0 && found.every((one) => end <= one.at || at >= one.end))
      found.push({ app, at, end });
  }
  return found;
}
