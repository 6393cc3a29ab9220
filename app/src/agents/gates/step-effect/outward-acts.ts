/**
 * NAME     outward-acts: tells what a button does that reaches other people
 * PURPOSE  A call, a repost and a merge are no messages, so the card and the permits of a job keep them apart.
 * SCOPE    Exports outwardAct.
 */
import { fold } from "./fold.ts";

/** `share`: passes on or invites. `other`: such as a merge or a broadcast. */
export type OutwardAct = "send" | "call" | "share" | "other";

const CALL_RE =
  /(?<!\p{L})(?:call|anrufen|appeler|llamar|chiama|bellen|ringa|ring opp?|soita|ligar|zadzwoń|zavolať?|позвонить|зателефонувати|κλήση|कॉल(?: \p{L}[\p{L}\p{M}]*)? करें|โทร)(?!\p{L})|発信|拨打|전화/u;
/** "Video call" is found by the word "video". */
const CALL_LABEL_RE = /^(?:video|voice|audio|phone) call/u;
const SHARE_RE = /^(?:re-?post|re-?tweet|invite|send invite)/u;
const OTHER_RE =
  /^(?:transfer|broadcast|go live|start |merge|squash|rebase|confirm merge|create pull|sync|push|deploy|release|launch|turn in|hand in|を確定する|申し込む|この内容で)/u;

/** For a step whose effect is "out". `word`: by which the effect was found. */
export function outwardAct({ word, label }: { word?: unknown; label?: unknown }): OutwardAct {
  const found = fold(word);
  if (CALL_RE.test(found) || CALL_LABEL_RE.test(fold(label))) return "call";
  if (SHARE_RE.test(found)) return "share";
  return OTHER_RE.test(found) ? "other" : "send";
}
