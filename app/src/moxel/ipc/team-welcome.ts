/**
 * NAME     team-welcome: the channels of Team Moxel's welcome
 * PURPOSE  Settings can replay the welcome, and the overlay reports whether it started.
 * SCOPE    Exports registerTeamWelcomeIpc.
 */
import {
  type ChannelRegistry,
  type SenderCheck,
  UNTRUSTED_FRAME,
} from "#main/app/channel-registry.ts";
import { isRecord } from "#main/shared/values.ts";
import type { WelcomeAnswer, WelcomeRun } from "../onboarding/team-welcome.ts";

const TOKEN_MAX = 64;
const REASON = /^[a-z-]{1,24}$/;

export function registerTeamWelcomeIpc(deps: {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  fromTrustedAppFrame: SenderCheck;
  /** Never rejects. */
  replay: () => Promise<WelcomeRun>;
  result: (token: string, answer: WelcomeAnswer) => void;
}): void {
  deps.channels.handle(
    "moxel:team-welcome",
    deps.fromTrustedFrame,
    async () => {
      const { sent, refused, skip } = await deps.replay();
      return sent ? { ok: true } : { ok: false, reason: refused ?? skip ?? "not-shown" };
    },
    UNTRUSTED_FRAME,
  );
  deps.channels.listen("moxel:team-welcome-result", deps.fromTrustedAppFrame, (_event, report) => {
    const { token, started, why } = isRecord(report) ? report : {};
    if (typeof token !== "string") return;
    deps.result(token.slice(0, TOKEN_MAX), {
      started: started === true,
      why: typeof why === "string" && REASON.test(why) ? why : null,
    });
  });
}
