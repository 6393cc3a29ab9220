/**
 * NAME     tool-effect: whether a server's tool only reads, or changes something
 * PURPOSE  A server can call a tool harmless that is not. Its words must agree with its marks.
 * SCOPE    toolEffect, nameWords, WRITE_WORDS. Pure; the gateway applies the same rule.
 */
import type { ToolEffect } from "#bridge/types/connectors.ts";

export interface MarkedTool {
  readonly name: string;
  readonly description: string;
  readonly readOnly: boolean;
  readonly destructive: boolean;
}

/** What commits something on a screen, and the verbs by which writing tools are usually named. */
export const WRITE_WORDS: readonly string[] = (
  "send,submit,post,publish,share,buy,pay,purchase,order,checkout,check out,delete,remove,erase,discard," +
  "empty trash,move to trash,transfer,sign,accept,agree,install,uninstall,create,update,edit,write,modify,set,add," +
  "insert,upload,approve,reject,cancel,archive,merge,deploy,execute,run,invite,grant,revoke,refund,book,schedule," +
  "reply,comment,rename,move,copy,replace,restore,close,open,assign,import"
).split(",");

const LONGEST_FIRST = WRITE_WORDS.toSorted((a, b) => b.length - a.length);
const WRITE_RE = new RegExp(
  `(?<![\\p{L}\\p{N}])(?:${LONGEST_FIRST.join("|")})(?![\\p{L}\\p{N}])`,
  "iu",
);
const DESCRIPTION_MAX = 2000;

export function toolEffect(tool: MarkedTool): { effect: ToolEffect; why: string } {
  if (!tool.readOnly) return { effect: "write", why: "not marked read-only" };
  if (tool.destructive) return { effect: "write", why: "marked destructive" };
  const text = `${nameWords(tool.name)} ${tool.description.slice(0, DESCRIPTION_MAX)}`;
  const named = WRITE_RE.exec(text.normalize("NFKC").replace(/\s+/g, " "));
  if (named) return { effect: "write", why: `names "${named[0].toLowerCase()}"` };
  return { effect: "read", why: "read-only" };
}

/** "deleteItem" and "delete_item" become words. */
export function nameWords(name: string): string {
  return name
    .replace(/([\p{Ll}\p{N}])(?=\p{Lu})/gu, "$1 ")
    .replace(/(\p{Lu})(?=\p{Lu}\p{Ll})/gu, "$1 ")
    .replace(/[_./:-]+/g, " ");
}
