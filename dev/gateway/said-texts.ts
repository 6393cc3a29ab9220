/**
 * NAME     said-texts: writes the app's own texts of a screen-control run from their specs
 * PURPOSE  As in production, the app sends how a text was made, and the gateway writes the same words.
 * SCOPE    expandSaid, isScreenMessage
 */
import * as computerPrompt from "#main/agents/cua/computer-prompt/index.ts";
import * as computerText from "#main/agents/cua/computer-text/index.ts";
import { WORDING } from "#main/agents/cua/screen-control/said.ts";
import type { ScreenControlMessage, ScreenControlPart } from "#main/services/gateway/wire.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import { Refused } from "./refusals.ts";

const functions: ReadonlyMap<string, unknown> = new Map([
  ...named(computerText, WORDING.text),
  ...named(computerPrompt, WORDING.prompt),
  ["zoomTooSmall", computerText.zoomTooSmall],
]);
const lines: ReadonlyMap<string, string> = new Map(
  Object.entries(computerText.LINES).flatMap(([group, all]) =>
    Object.entries(all).map(([key, line]) => [`${group} ${key}`, line] as const),
  ),
);

function named(module: object, names: readonly string[]): [string, unknown][] {
  return Object.entries(module).filter(([name]) => names.includes(name));
}

function writeSaid(spec: unknown): string {
  const { f, a } = isRecord(spec) ? spec : {};
  const args = Array.isArray(a) ? a : [];
  if (f === "line") return lines.get(args.join(" ")) ?? unknown(f);
  if (f === "guide") return guideOf(args[0]);
  const write = functions.get(toText(f));
  return typeof write === "function"
    ? toText(Reflect.apply(write, undefined, args.map(decode)))
    : unknown(f);
}

function unknown(f: unknown): never {
  throw new Refused("invalid_request", { problems: [`no wording ${toText(f)}`] });
}

/** The app sends only which skills apply. */
function guideOf(input: unknown): string {
  const skills = isRecord(input) && isRecord(input["skills"]) ? input["skills"] : {};
  const bodies = (list: unknown) =>
    (Array.isArray(list) ? list : [list])
      .map((skill) => (isRecord(skill) ? toText(skill["body"]) : ""))
      .join("\n");
  return computerPrompt.guideText(bodies(skills["app"]), bodies(skills["active"]));
}

function decode(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(decode);
  if (!isRecord(value)) return value;
  if ("$said" in value) return writeSaid(value["$said"]);
  return Object.fromEntries(Object.entries(value).map(([key, one]) => [key, decode(one)]));
}

export function isScreenMessage(message: unknown): message is ScreenControlMessage {
  const { role, content } = isRecord(message) ? message : {};
  const isKnown = role === "user" || role === "assistant" || role === "system";
  return isKnown && (typeof content === "string" || Array.isArray(content));
}

/** Returns the messages as the model gets them. */
export const expandSaid = (messages: readonly ScreenControlMessage[]): ScreenControlMessage[] =>
  messages.map((message) => ({ ...message, content: expanded(message.content) }));

function expanded(content: string | ScreenControlPart[]): string | ScreenControlPart[] {
  if (typeof content === "string") return content;
  return content.map((part) => {
    if (part.type === "prompt") return { type: "text", text: writeSaid(part.input.said) };
    return part.type === "tool_result" ? { ...part, content: expanded(part.content) } : part;
  });
}
