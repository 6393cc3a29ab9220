/**
 * NAME     typed-parts: splits a typed text at the line breaks that do more than break the line
 * PURPOSE  A Return that sends, runs a command or leaves the field is an action of its own: with its own reads, and its own
 *          question once all that it sends has been written.
 * SCOPE    typedParts; pure
 */
import { listApp, returnIsRoutine } from "#main/agents/gates/common-sense/index.ts";
import type { FocusedRecord } from "#main/agents/gates/cu-action-tier/index.ts";
import {
  isChat,
  isCodeEditor,
  isPostBox,
  isTerminal,
  lineBreakKeys,
  returnEffect,
} from "#main/agents/gates/step-effect/index.ts";
import { fitsCard } from "../screen-control/computer-cards.ts";

export interface TypedPart {
  name: "type" | "key";
  input: { text: string };
}

export interface TypedPlace {
  app: string;
  bundle: string;
  url: string | undefined;
}

const type = (text: string): TypedPart => ({ name: "type", input: { text } });
const key = (text: string): TypedPart => ({ name: "key", input: { text } });

/** Returns null if the text can be typed as one. */
export function typedParts(
  typed: string,
  focused: FocusedRecord | null,
  place: TypedPlace,
): TypedPart[] | null {
  const lines = typed.replace(/\r\n?/gu, "\n").split("\n");
  const breaks = lines.length > 1 ? breaksOf(focused, place) : "stay";
  if (breaks === "stay") return null;
  const last = lines.length - 1;
  return lines.flatMap((line, at) => {
    const own = line ? [type(line)] : [];
    if (at === last) return own;
    // The question for a command shows it whole, so a short one is typed together with its Return.
    if (breaks === "run" && line && fitsCard(line)) return [type(`${line}\n`)];
    const isInside = lines.slice(at + 1).some(Boolean);
    return [...own, key(breaks === "send" && isInside ? lineBreakKeys(place.bundle) : "Return")];
  });
}

/** What a line break does there, with the text before it. */
function breaksOf(
  focused: FocusedRecord | null,
  { app, bundle, url }: TypedPlace,
): "run" | "send" | "leave" | "stay" {
  if (isTerminal(bundle)) return "run";
  const field = focused?.known ? focused : null;
  if (returnEffect(field, { keys: "return", bundle, url }) === "out") return "send";
  if (!field && isChat({ bundle, url })) return "send";
  if (listApp(app)) return "stay";
  if (field?.role !== "AXTextArea") return "leave";
  // A code editor's other panes are terminals and consoles. What an unknown app does, one question about all lines asks.
  if (returnIsRoutine(field, app, { bundle, url })) return "stay";
  if (isPostBox(field, { bundle })) return "send";
  return isCodeEditor(bundle) ? "run" : "stay";
}
