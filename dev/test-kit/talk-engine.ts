/**
 * NAME     talk-engine: the talk engine over a scripted model, without a screen
 * PURPOSE  Tests play replies and see every event of their turns.
 * SCOPE    createTalkEngine; drawing, for the script within a reply
 */
import { TalkMode, type TalkModeDeps, type TalkShow } from "#main/moxel/talk/talk-mode/index.ts";
import type { StreamParams } from "#main/providers/types.ts";
import { createTestClock } from "./clock.ts";
import { createTestSecrets } from "./secrets.ts";

const EVENTS = [
  "plan-line",
  "overlay:show",
  "tts:first",
  "tts:rest",
  "tts:speak",
  "answer:done",
] as const;

/** Text is streamed in pieces of three characters, so that tags and fences are split. */
export type Reply = string | Error | ((params: StreamParams) => Promise<string>);

export const never = () => new Promise<never>(() => {});
export const drawing = (...lines: string[]) => ["```moxel", ...lines, "```", ""].join("\n");

export function createTalkEngine(replies: Reply[], deps: Partial<TalkModeDeps> = {}) {
  const clock = createTestClock();
  const calls: StreamParams[] = [];
  const provider = {
    async stream(params: StreamParams) {
      calls.push(params);
      const reply = replies.shift() ?? "Fine.";
      if (reply instanceof Error) throw reply;
      if (typeof reply === "function") return reply(params);
      for (const piece of reply.match(/[^]{1,3}/g) ?? []) params.onToken?.(piece);
      return reply;
    },
  };
  const engine = new TalkMode({
    clock,
    secrets: createTestSecrets(),
    provider,
    routerModel: { isEnabled: () => false, decideSafe: async () => null },
    readFrontmost: never,
    listDisplays: () => [],
    captureScreen: async () => null,
    ...deps,
  });
  const events: [name: string, payload: unknown][] = [];
  const shows: TalkShow[] = [];
  for (const name of EVENTS) engine.on(name, (payload: unknown) => events.push([name, payload]));
  engine.on("overlay:show", (show) => shows.push(show));
  const names = () => events.map(([name]) => name);
  const input = (call = 0) => calls[call]?.prompt?.input;
  return { engine, clock, provider, calls, events, shows, names, input };
}
