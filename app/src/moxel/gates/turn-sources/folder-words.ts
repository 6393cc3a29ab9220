/**
 * NAME     folder-words: finds the folder that a turn's words name as their source
 * PURPOSE  "Summarise my Taxes folder" reads it. "Open my Taxes folder" and "how do I make a folder" do not.
 * SCOPE    folderSource and folderReply; pure
 */

import { type Kind, verbForm } from "#main/shared/said-words/lexicon.ts";
import { saidKey } from "#main/shared/said-words/roman.ts";
import { saidTokens } from "#main/shared/said-words/tokens.ts";
import { foldWords } from "#main/shared/said-words/plain-turn.ts";
import { folderName, saysOfText } from "#main/shared/said-words/text-words.ts";

export interface NamedFolder {
  /** Absent when the words only point at a folder or leave it unnamed. */
  readonly name?: string;
  /** "This folder": the one open in the file manager. */
  readonly pointed?: true;
  /** "That folder": the one read last, if there is one. */
  readonly again?: true;
  /** The words make something from the folder. */
  readonly make: boolean;
  /** The name may mean something else: the words don't plainly read a folder, or never say "folder". */
  readonly loose: boolean;
}

/** A typed turn can be a pasted page, which names no folder however often it says the word. */
const MAX_LENGTH = 400;
const NAME_MAX_WORDS = 4;

const LEAD = String.raw`(?:(?:hey|hi|ok|okay|so|um|uh|now|please|moxel|just|(?:can|could|would|will) you|i (?:want|need) (?:you )?to|help me) )*`;
const READS_RE = new RegExp(
  String.raw`^${LEAD}(?:what(?:'?s)?|which|who|when|why|how (?:much|many|long|often)|is|are|does|did|do (?:i|we|any)|summari[sz]e|sum up|add up|read|explain|describe|compare|list|tell me(?! how (?:to|do|can))|give me|answer|check|review|(?:look|go|search) (?:in|at|through)|according to|based on|using|from|in)\b`,
);
/** "Why are my emails going to the promotions folder?" reads none. */
const PLAINLY_READS_RE = new RegExp(
  String.raw`^${LEAD}(?:summari[sz]e|sum up|add up|read|explain|describe|compare|list|tell me(?! how (?:to|do|can))|give me|answer|check|review|(?:look|go|search) (?:in|at|through)|according to|based on|using|from|in|what(?:'?s| is| are| does)? (?:\S+ ){0,3}in|how (?:much|many))\b`,
);
const MAKES_RE = new RegExp(
  String.raw`(?:^${LEAD}|\b(?:and|then|folder) )(?:make|create|write|draft|build|prepare|generate|put together|turn)\b`,
);
/** A make starts a task, which a question or a prohibition must never do. */
const NO_ORDER_RE = new RegExp(
  String.raw`^${LEAD}(?:what|which|who|when|why|how|is|are|was|does|did|should|shall|(?:can|could|would|will)(?! you)|do (?:i|we|you|not)|don't|never)\b`,
);
const MAKES_FROM_RE =
  /\b(?:from|using|based on|out of|read|(?:summary|report|overview|list|index) of)\b|\bturn\b.{1,80}\binto\b/;
/**
 * What stands before a folder whose contents are asked about: "in my Taxes folder", "summarise the folder". "Share this
 * folder" and "the folder icon" are about the folder itself.
 */
const LOOKS_IN_RE =
  /(?:^| )(?:in|inside|from|of|through|across|look at|about|using|according to|based on|read|summari[sz]e|sum up|review|explain|describe|compare|list|search|turn)(?: all)?$/;
/** "What does the Taxes folder say about rent?", "check my Taxes folder for the number" */
const TELLS_RE = /^(?:says?|contains?|mentions?|tells?|holds?)\b/;
const CHECKS_RE = /(?:^| )check$/;
const CHECKS_FOR_RE = /^(?:for|if|whether|to see)\b/;
const CALLED_RE =
  /\bfolder (?:called|named) (.+?)(?= (?:and|then|in|on|for|about|say|says|please|into|to)\b|$)/;
const LOOSE_RE =
  /\b(?:in|from|through|across) (?:my|our|the) ((?:\S+ ){1,3}?)(?:files|documents|docs|pdfs|papers)\b/;
/** "Check the files in my downloads and send them to Maya" is a task. */
const ACTS_RE =
  /\b(?:and|then) (?:then )?(?:send|e ?mail|mail|message|text|attach|upload|post|print|open|forward|reply|pay|book|add|put|paste|delete|remove|rename|move|share|zip)\b/;
/** One of the places itself. "Documents" alone can be any documents, and "my desktop" is often the screen. */
const PLACE_RE = /\b(?:in|from) (?:(?:(?:my|the) )?(downloads)|my (documents))\b/;
/** Folders of a mail program, unless there is a folder of files with this name. */
const MAILBOXES = new Set(["spam", "junk", "inbox", "sent", "drafts", "trash", "archive"]);
const DETERMINERS = new Set(["the", "my", "our", "this", "that"]);
/** A name begins after one of these. */
const BEFORE_NAME = new Set(
  `the my our this that in inside from of through at on about using to read summarise summarize check review
  explain describe list compare search turn`.split(/\s+/),
);

export function folderSource(words: string): NamedFolder | null {
  if (words.length > MAX_LENGTH) return null;
  const text = foldWords(words);
  const make = MAKES_RE.test(text) && MAKES_FROM_RE.test(text) && !NO_ORDER_RE.test(text);
  if (!make && !READS_RE.test(text)) return folderElsewhere(words);

  const said = text.split(" ");
  const at = said.indexOf("folder");
  if ((!make || at < 0) && ACTS_RE.test(text)) return null;
  if (at < 0) {
    const place = PLACE_RE.exec(text);
    const name = LOOSE_RE.exec(text)?.[1]?.trim() ?? place?.[1] ?? place?.[2];
    return name ? { name, make, loose: true } : null;
  }
  const from = said.slice(0, at).findLastIndex((word) => BEFORE_NAME.has(word));
  const before = said.slice(0, DETERMINERS.has(said[from] ?? "") ? from : from + 1).join(" ");
  const after = said.slice(at + 1).join(" ");
  const isChecked = CHECKS_RE.test(before) && CHECKS_FOR_RE.test(after);
  if (!make && !isChecked && !LOOKS_IN_RE.test(before) && !TELLS_RE.test(after)) return null;
  const name = CALLED_RE.exec(text)?.[1] ?? said.slice(from + 1, at).join(" ");
  const loose = !make && (!PLAINLY_READS_RE.test(text) || MAILBOXES.has(name));
  const folder = { make, loose };
  if (name === "same" || (!name && said[from] === "that")) return { ...folder, again: true };
  if (/^(?:current|open)$/.test(name) || (!name && said[from] === "this")) {
    return { ...folder, pointed: true };
  }
  const isAny = !make && /(?:^| )an?$/.test(name); // "the difference between a folder and a label"
  if (isAny || name.split(" ").length > NAME_MAX_WORDS) return null;
  return name ? { ...folder, name } : folder;
}

/** "Was ist im Steuern-Ordner?" The name alone is known, so it counts only if there is such a folder. */
function folderElsewhere(words: string): NamedFolder | null {
  const isRead = saysOfText("question", words) || saysOfText("explain", words);
  const name = isRead && folderName(words);
  return name ? { name: foldWords(name), make: false, loose: true } : null;
}

const REPLY_POINTED_RE =
  /^(?:(?:i mean|it's|just) )?(?:(?:this|that)(?: one| folder)?(?: here)?|the (?:one|folder) (?:in front|that's open|i have open)|the (?:open|current) (?:one|folder))(?: please)?$/;
const REPLY_NOT_NAME_RE =
  /^(?:(?:oh|ok|okay|um|uh|well|sorry|actually) )*(?:what|why|how|who|where|when|which|is|are|can|could|do|does|no|nope|none|yes|yeah|i(?:'m|'ll|'ve| changed| forgot)|it doesn't|never ?mind|forget|cancel|stop|wait|thanks|thank|hi|hello|hey|i don't|don't|not|open|close|play|show|tell|call|send|email|take|turn|set|make|draw|explain|nothing|maybe|whatever|anything|let me|let's|i (?:want|need|would) (?!the .+ (?:one|folder)$)|you|that's not|(?:any|all)(?: of them)?$|hmm+$|help me|skip (?:it|that|this)|(?:summari[sz]e|read|translate|proofread|fix|compare|review) (?:this|that|these|it|my|the|me)|weather (?:in|for|today|tomorrow))\b/;
const REPLY_FILLER = new Set(
  "the my our a folder one please called named it's it is i mean meant want need um uh oh ok okay wala waala wali wale mera meri mere".split(
    " ",
  ),
);
/** "Ye wala folder", in the spelling of `saidKey`. */
const HINDI_POINTED_RE = /^y(?:e|eh|ah|ahi|ehi)(?: val[aie])?(?: folder)?$/;
const HINDI_NOT_NAME = new Set<Kind | null>(["no", "mat", "stop", "leave", "ask"]);

/** Reads an answer to "Which folder do you mean?". */
export function folderReply(transcript: string): { pointed: true } | { name: string } | null {
  if (transcript.trimEnd().endsWith("?")) return null;
  const text = foldWords(transcript);
  if (REPLY_POINTED_RE.test(text) || pointsInHindi(transcript)) return { pointed: true };
  if (!text || REPLY_NOT_NAME_RE.test(text) || isHindiSentence(transcript)) return null;
  const name = text.split(" ").filter((word) => !REPLY_FILLER.has(word));
  return name.length > 0 && name.length <= NAME_MAX_WORDS ? { name: name.join(" ") } : null;
}

function pointsInHindi(transcript: string): boolean {
  const said = saidTokens(transcript).map((token) =>
    token.c === "thing" ? token.w : saidKey(token.said),
  );
  return HINDI_POINTED_RE.test(said.join(" "));
}

/** "Gaana bajao", "kuch nahi" and "mausam kaisa hai" name no folder. */
function isHindiSentence(transcript: string): boolean {
  const tokens = saidTokens(transcript);
  const last = tokens.at(-1);
  if (tokens.some(({ hi, c }) => hi && HINDI_NOT_NAME.has(c))) return true;
  return !!last?.hi && (last.c === "do" || last.c === "be" || verbForm(last.said));
}
