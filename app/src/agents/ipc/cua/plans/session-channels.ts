/**
 * NAME     session-channels: lets a page follow a run, and stop it
 * PURPOSE  Stop works whatever the settings say.
 * SCOPE    registerSessionIpc, for `cua:exec-state` and `cua:exec-veto`
 */
import type { ExecSessions } from "#main/agents/cua/exec-session/index.ts";
import {
  type ChannelRegistry,
  type SenderCheck,
  UNTRUSTED_FRAME,
} from "#main/app/channel-registry.ts";
import { refuse } from "../gates.ts";

export function registerSessionIpc({
  channels,
  fromTrustedAppFrame,
  sessions,
}: {
  channels: ChannelRegistry;
  fromTrustedAppFrame: SenderCheck;
  sessions: Pick<ExecSessions, "getSession" | "vetoSession">;
}): void {
  channels.handle(
    "cua:exec-state",
    fromTrustedAppFrame,
    (_event, id) => {
      const session = typeof id === "string" ? sessions.getSession(id) : null;
      return session ? { ok: true, session: session.toJSON() } : refuse("session-lost");
    },
    UNTRUSTED_FRAME,
  );
  channels.handle(
    "cua:exec-veto",
    fromTrustedAppFrame,
    (_event, id) => ({ ok: typeof id === "string" && sessions.vetoSession(id) }),
    UNTRUSTED_FRAME,
  );
}
