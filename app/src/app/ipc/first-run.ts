/**
 * NAME     first-run: setup's channels: painted, arm keys, finish
 * PURPOSE  Setup finishes once, with working shortcuts, however often its last button is pressed.
 * SCOPE    registerArmKeysIpc, registerFirstRunIpc
 */
import type { ArmedKeys, SetupFinished } from "#bridge/types/host.ts";
import { attempt, errorMessage } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { type ChannelRegistry, type SenderCheck, UNTRUSTED_FRAME } from "../channel-registry.ts";

const log = createLog("notch");

interface Trusted {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
}

export function registerArmKeysIpc(
  deps: Trusted & {
    /** Reads the permission without prompting. */
    accessibilityTrusted: () => boolean;
    firstRunPending: () => boolean;
    tapAlive: () => boolean;
    isHelperMissing: () => boolean;
    hasNotch: () => boolean;
    /** The same registration that runs after the user changes shortcuts. */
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
      return {
        ok: true,
        tapAlive: deps.tapAlive(),
        accessibilityTrusted,
        isHelperMissing: deps.isHelperMissing(),
        hasNotch: deps.hasNotch(),
      };
    },
  );
}

export interface FirstRunDeps extends Trusted {
  presenter: () => { painted(): boolean } | null;
  clearDemo: () => unknown;
  saveDone: () => unknown;
  endFirstRun: () => void;
  armKeysAfterSetup: () => unknown;
  /** Applies the window posture that a returning user starts with. */
  restorePosture: () => void;
  enterNotchHome: () => Promise<{ ok: true } | { ok: false; reason: string }>;
  presentSettings: () => void;
  /** Returns whether the team welcome will play. */
  scheduleTeamWelcome: () => boolean;
  scheduleGreeting: () => unknown;
  /** Called once the home surface or Settings is showing. */
  arrived: () => unknown;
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
        attempt(() => deps.arrived());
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
    log.error(`post-setup entry ${trouble}: ${home.reason}`);
    attempt(() => deps.presentSettings());
    return { ok: true, home: "settings", reason: home.reason };
  }
  if (!attempt(() => deps.scheduleTeamWelcome())) attempt(() => deps.scheduleGreeting());
  return { ok: true, home: "notch" };
}

/** Awaits the step and continues if it fails. */
async function settled(step: () => unknown): Promise<void> {
  try {
    await step();
  } catch {
    // setup still finishes
  }
}
