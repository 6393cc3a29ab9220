/**
 * NAME     no-video: declines requests for a video edit while no feature can make one
 * SCOPE    noVideo and noVideoStep. The video feature contributes its own in place of both.
 */
import { ROUTING_LINES } from "../lines.ts";
import type { VideoRequests } from "../neighbours.ts";
import { classifyTalkIntent, VIDEO_INTENT } from "../talk-intent/index.ts";
import type { Step } from "../turn/routed-turn.ts";

type Say = (line: string) => void;

export const noVideoStep =
  (say: Say): Step =>
  (turn) => {
    turn.claim = ({ verdict }) => {
      if (verdict.intent !== VIDEO_INTENT) return null;
      say(ROUTING_LINES.noVideo);
      return { route: "video-parked", reason: verdict.reason };
    };
    return null;
  };

export function noVideo(say: Say): VideoRequests {
  const asks = (words: string, app: string) =>
    classifyTalkIntent(words, { app }).intent === VIDEO_INTENT;
  const typedTask: VideoRequests["typedTask"] = (words, { app }) =>
    asks(words, app) ? { line: ROUTING_LINES.noVideo, card: true } : null;
  return {
    asks,
    typedTask,
    isLive: () => false,
    isAsking: () => false,
    mayBeMeant: () => false,
    takeTask(readings, { app }) {
      if (!readings.some((words) => asks(words, app))) return null;
      say(ROUTING_LINES.noVideo);
      return "video-parked";
    },
    typedCommand: async () => null,
    typedRequest: async (words, over) => typedTask(words, over),
  };
}
