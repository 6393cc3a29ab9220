/**
 * NAME     wire: sets up what Moxel does unasked at a start and during setup
 * PURPOSE  The greeting, the team's welcome, the drawing demonstration and the warm acknowledgements.
 * SCOPE    The `onboarding` feature.
 * NOTES    A quiet start has none of the speech.
 */
import { isQuietStart } from "#main/shared/build-policy.ts";
import type { Core } from "../core/contract.ts";
import type { Needs } from "../wires.ts";
import { wireDrawDemo } from "./draw-demo.ts";
import { wireGreeting } from "./greeting.ts";
import { wireTeamWelcome } from "./team-welcome.ts";

export const needs = ["host", "stt", "tts", "conversation"] as const;

export function wire(core: Core, features: Needs<typeof needs>): object {
  const { host, stt, tts } = features;
  const greeting = wireGreeting(core, features);
  const scheduleTeamWelcome = wireTeamWelcome(core, greeting);
  host.parts.contribute({ clearOnboardingDemo: wireDrawDemo(core, tts) });
  if (isQuietStart()) return {};

  host.parts.contribute({ scheduleTeamWelcome, scheduleGreeting: greeting.schedule });
  // Read early: a setup that ends before the "home" stage has scheduled its own hello.
  let hasSetup = false;
  core.onStartup("wired", () => (hasSetup = core.state.firstRunPending));
  core.onStartup("home", () => {
    if (!hasSetup) greeting.schedule("start");
    const { spokenLanguage } = stt;
    void tts.prefetch.prewarmTalkAcks([spokenLanguage.current(), spokenLanguage.prior]);
  });
  return {};
}
