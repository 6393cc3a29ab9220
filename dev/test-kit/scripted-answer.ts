/**
 * NAME     scripted-answer: what the development gateway's script answers to one request
 * SCOPE    scriptedAnswer, for the tests of its responders
 */
import { Fields } from "#dev/gateway/exchange.ts";
import type { Question } from "#dev/gateway/responders/responder.ts";
import { scriptedResponder } from "#dev/gateway/responders/scripted.ts";

export async function scriptedAnswer(prompt: Question["prompt"], input: object): Promise<string> {
  const answer = scriptedResponder({
    feature: "moxel",
    prompt,
    input: new Fields({ ...input }),
    system: "",
    messages: [],
    image: null,
    maxTokens: 4096,
    effort: null,
    webSearch: false,
  });
  let text = "";
  for await (const piece of answer) text += piece;
  return text;
}
