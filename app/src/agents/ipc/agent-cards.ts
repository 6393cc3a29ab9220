/**
 * NAME     agent-cards: the main window's requests for its plan card and its notices
 * PURPOSE  The window itself stays hidden, so its plans and messages are shown beside Moxel.
 * SCOPE    registerAgentCardIpc, for `agent:notch-card`, `agent:notch-card-clear` and `agent:tell`
 */
import {
  type ChannelRegistry,
  type SenderCheck,
  UNTRUSTED_FRAME,
} from "#main/app/channel-registry.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import type { WindowPlan } from "../cua/consent/window-plan.ts";

const MESSAGE_MAX = 400;
const KINDS = ["info", "warning", "error"] as const;
/** Every control character but the line feed. */
// oxlint-disable-next-line no-control-regex -- control characters are what this removes
const CONTROLS_RE = /[\u0000-\u0009\u000b-\u001f\u007f]/g;

export function registerAgentCardIpc({
  channels,
  fromTrustedFrame,
  plan,
  notice,
}: {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  plan: Pick<WindowPlan, "show" | "clear">;
  notice: (message: string, kind: (typeof KINDS)[number]) => void;
}): void {
  channels.handle(
    "agent:notch-card",
    fromTrustedFrame,
    (_event, request) => plan.show(request),
    UNTRUSTED_FRAME,
  );
  channels.handle(
    "agent:notch-card-clear",
    fromTrustedFrame,
    (_event, name) => {
      plan.clear(name);
      return { ok: true };
    },
    UNTRUSTED_FRAME,
  );
  channels.handle(
    "agent:tell",
    fromTrustedFrame,
    (_event, line) => {
      const { message, kind } = isRecord(line) ? line : {};
      const text = cutText(toText(message).replace(CONTROLS_RE, "").trim(), MESSAGE_MAX);
      if (!text) return { ok: false, reason: "empty" };
      notice(text, KINDS.find((known) => known === kind) ?? "info");
      return { ok: true };
    },
    UNTRUSTED_FRAME,
  );
}
