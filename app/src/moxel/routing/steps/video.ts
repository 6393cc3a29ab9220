/**
 * NAME     video: sends a request to edit a recording to the editing lane
 * PURPOSE  Runs before the task step, so that an edit never becomes a screen-control run.
 * SCOPE    videoStep
 */
import { VIDEO_INTENT } from "../talk-intent/index.ts";
import type { VideoTurns } from "../tasks/video-turns.ts";
import type { Step } from "../turn/routed-turn.ts";

export function videoStep(video: VideoTurns): Step {
  return ({ transcript, verdict, app, scene, turnId, source }) => {
    // The router model may have moved the turn out of the video lane.
    if (source || verdict.regexIntent === VIDEO_INTENT) return null;
    const isEdit =
      verdict.intent === VIDEO_INTENT ||
      (verdict.intent === "task"
        ? video.isVideoTask(transcript, { app }) || video.keptEditFor(transcript, { app }) !== null
        : video.isVideoTurn(transcript, { app }));
    if (!isEdit) return null;
    video.toVideoTeam(transcript, { entry: "voice", scene, turnId });
    const route = video.parkedLine(transcript) ? "video-parked" : "video-team";
    return { route, reason: verdict.reason };
  };
}
