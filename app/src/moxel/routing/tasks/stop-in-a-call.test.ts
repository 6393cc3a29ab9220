import { expect, test } from "vitest";
import { createStandInAgent } from "#dev/test-kit/agent/stand-in-agent.ts";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { createRoutingRig, standInNotetaker } from "#dev/test-kit/routing-rig.ts";
import { consentCard } from "#main/notetaker/recording-notice/card.ts";
import { consentSpoken } from "#main/notetaker/recording-notice/spoken.ts";
import { createStops } from "./stop-and-after.ts";

test.each(["Stop.", "Stop it!", "No, stop."])(
  "“%s” ends a running task, also while the reminder of a new recording is up",
  async (words) => {
    const clock = createTestClock();
    const tasks = createStandInAgent();
    const reminder = consentCard({ fresh: true, reminder: true, chatNotice: true });
    const notetaker = standInNotetaker({
      isRecording: () => true,
      noticeAnswerBySpeech: (said) => consentSpoken(said, reminder) !== null,
    });
    const stops = createStops({
      clock,
      sessions: tasks.sessions,
      agent: () => tasks.agent,
      withdrawTask: () => null,
      withdrawRewrite: () => false,
      isTakingNotes: () => true,
    });
    const stopRuns = () => void stops.stopRunsByVoice("stop");
    const { hear, steps } = createRoutingRig({ clock, stopRuns, neighbours: { notetaker } });
    steps.stopRuns = ({ question }) =>
      stops.stopRunsByVoice(question.words) ? { route: "stop" } : null;

    tasks.begin("Fill in the order form");
    await hear(words);
    expect(tasks.running()).toEqual([]);
  },
);
