/**
 * NAME     mock: canned answers that need no network
 * PURPOSE  A development run can be shown and tested offline, drawing script included.
 * SCOPE    streamMock behind the provider "mock"; REPLIES
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { attempt } from "#main/shared/errors.ts";
import { abortError } from "./human-error.ts";
import type { StreamParams } from "./types.ts";

const ASK_REPLY = [
  "This is the offline answer: no model was asked, and nothing left this computer.",
  "Switch the mock off to hear from a real model.",
].join("\n");

export const REPLIES: ReadonlyMap<string, string> = new Map([
  [
    "moxel",
    [
      "```moxel",
      "[SHAPE:circle:400,300;480,300:Send button]",
      "[NARRATE:This is the Send button.]",
      "[TEXT:200,180:A² + B² = C²:orange]",
      "[SHAPE:path:180,360;260,360;340,360::pink]",
      "[NARRATE:And this is the second line, which the caption must advance to.]",
      "[MSG:Click Send to submit.]",
      "```",
      "Click the Send button on the right.",
    ].join("\n"),
  ],
  ["ask", ASK_REPLY],
  [
    "brief",
    [
      "> They asked when the first version will be ready.",
      "",
      "- Friday, for the people who test it",
      "- The open risk is the export",
      "- Offer a short demo on Thursday",
    ].join("\n"),
  ],
]);

/** UTF-16 units. */
const PIECE = 24;

export async function streamMock({
  feature = "",
  signal,
  onToken,
}: Pick<StreamParams, "feature" | "signal" | "onToken">): Promise<string> {
  const reply = REPLIES.get(feature) ?? ASK_REPLY;
  for (let at = 0; at < reply.length; at += PIECE) {
    if (signal?.aborted) throw abortError();
    attempt(() => onToken?.(reply.slice(at, at + PIECE)));
    await nextTurn();
  }
  return reply;
}
