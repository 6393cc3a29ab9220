/**
 * NAME     said: the words that Moxel and his team are saying
 * PURPOSE  The viewer writes them below the desktop, because this computer's sound may be off.
 * SCOPE    followSpeech
 * NOTES    The team's welcome is a recording, so its lines come from the script that it was made from.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { TeamWelcomeAsk } from "#bridge/types/resident.ts";
import type { Booted } from "#main/main-impl/index.ts";
import { plan } from "#page/lib/moxel/team-welcome/planner.ts";
import { meetLines } from "#page/lib/moxel/team-welcome/scenes/meet-lines.ts";
import type { DevShell } from "../index.ts";

/** Returns a function that gives the latest line. */
export function followSpeech({ host }: DevShell, { wired }: Booted): () => string {
  let said = "";
  /** Counts the lines that Moxel says by himself, which end the team's welcome. */
  let lines = 0;
  let isVoiced = false;

  void wired.then(({ core, features }) => {
    core.questions.onBegin(() => (said = "")); // its answer is not what was said before
    features.tts?.onLine((text) => {
      lines += 1;
      said = text;
    });
    host.channels.on("moxel:team-welcome-result", (_event, result) => {
      const isPlaying = isVoiced && Object(result).started === true;
      if (isPlaying) void followWelcome(core.settings.getSettings().moxelSkin);
    });
  });
  host.pushes.on("overlay:team-welcome", (ask: TeamWelcomeAsk) => (isVoiced = ask.voice));

  async function followWelcome(skin: unknown): Promise<void> {
    const script = meetLines(skin);
    const startedAt = performance.now();
    const before = lines;
    for (const event of plan({ skin }).events) {
      if (event.op !== "voice-start") continue;
      await sleep(startedAt + event.t - performance.now());
      if (lines !== before) return;
      said = script.get(event.line)?.text ?? "";
    }
  }

  return () => said;
}
