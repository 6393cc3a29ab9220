/**
 * NAME     first-run: channels of setup: it has painted, its keys step, its end
 * PURPOSE  a new user lands at home with working keys, once, however often the last button is pressed
 * SCOPE    registerArmKeysIpc, registerFirstRunIpc
 */
import type { ArmedKeys, SetupFinished } from "#bridge/types/host.ts";
import { attempt, errorMessage } from "#main/shared/errors.ts";
import { type ChannelRegistry, type SenderCheck, UNTRUSTED_FRAME } from "../channel-registry.ts";

interface Trusted {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
}

export function registerArmKeysIpc(
  deps: Trusted & {
    /** Without a prompt. */
    accessibilityTrusted: () => boolean;
    firstRunPending: () => boolean;
    tapAlive: () => boolean;
    /** As after a change of the user's keys. */
    registerShortcuts: () => unknown;
  },
): void {
  deps.channels.handle(
    "onboarding:arm-keys",
    deps.fromTrustedFrame,
    async (): Promise<ArmedKeys> => {
      const accessibilityTrusted = deps.accessibilityTrusted();
      if (deps.firstRunPending() && accessibilityTrusted && !deps.tapAlive()) {
        await settled(() => deps.registerShortcuts()); // the tap reports its own failure
      }
      return { ok: true, tapAlive: deps.tapAlive(), accessibilityTrusted };
    },
  );
}

export interface FirstRunDeps extends Trusted {
  presenter: () => { painted(): boolean } | null;
  clearDemo: () => unknown;
  saveDone: () => unknown;
  endFirstRun: () => void;
  armKeysAfterSetup: () => unknown;
  /** As a returning user's window starts. */
  restorePosture: () => void;
  enterNotchHome: () => Promise<{ ok: true } | { ok: false; reason: string }>;
  presentSettings: () => void;
  /** Whether his team's welcome will play. */
  scheduleTeamWelcome: () => boolean;
  scheduleGreeting: () => unknown;
  /** The user is at home, or in Settings. */
  arrived?: () => unknown;
}

export function registerFirstRunIpc(deps: FirstRunDeps): void {
  const { channels, fromTrustedFrame } = deps;
  channels.listen("onboarding:painted", fromTrustedFrame, () => void deps.presenter()?.painted());

  let isFinishing = false;
  channels.handle(
    "onboarding:finish",
    fromTrustedFrame,
    async (): Promise<SetupFinished> => {
      if (isFinishing) return { ok: false, reason: "busy" };
      isFinishing = true;
      try {
        const finished = await finish(deps);
        attempt(() => deps.arrived?.());
        return finished;
      } finally {
        isFinishing = false;
      }
    },
    UNTRUSTED_FRAME,
  );
}

async function finish(deps: FirstRunDeps): Promise<SetupFinished> {
  await settled(() => deps.clearDemo());
  attempt(() => deps.saveDone());
  attempt(() => deps.endFirstRun());
  await settled(() => deps.armKeysAfterSetup());
  attempt(() => deps.restorePosture());
  let trouble = "failed";
  const home = await deps.enterNotchHome().catch((error: unknown) => {
    trouble = "threw";
    return { ok: false, reason: errorMessage(error) } as const;
  });
  if (!home.ok) {
    console.error(`[notch] post-setup entry ${trouble}: ${home.reason}`);
    attempt(() => deps.presentSettings());
    return { ok: true, home: "settings", reason: home.reason };
  }
  if (!attempt(() => deps.scheduleTeamWelcome())) attempt(() => deps.scheduleGreeting());
  return { ok: true, home: "notch" };
}

/** Waits for it, and goes on when it fails. */
async function settled(step: () => unknown): Promise<void> {
  try {
    await step();
  } catch {
    // setup ends all the same
  }
}
