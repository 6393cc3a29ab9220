/**
 * NAME     overlay-bridge: a fake main process for an overlay page
 * PURPOSE  A test sends the main process's pushes, and reads the page's reports.
 * SCOPE    Call openOverlayBridge in Chromium, before the page's modules start.
 */
import type { PayloadOf, PushTo } from "#bridge/channels.ts";

export interface OverlayBridge {
  push<C extends PushTo<"overlays">>(channel: C, payload: PayloadOf<C>): void;
  /** Returns and clears the first argument of every call to that member. */
  sent(member: string): unknown[];
}

export function openOverlayBridge(): OverlayBridge {
  const heard = new Map<string, ((payload: unknown) => void)[]>();
  const calls = new Map<string, unknown[]>();
  const on = (channel: string, listener: (payload: unknown) => void) => {
    heard.set(channel, [...(heard.get(channel) ?? []), listener]);
  };
  const ov = new Proxy(
    { on },
    {
      get: (target, member) =>
        Reflect.get(target, member) ??
        ((argument: unknown) => {
          const name = String(member);
          calls.set(name, [...(calls.get(name) ?? []), structuredClone(argument)]);
        }),
    },
  );
  Object.defineProperty(window, "ov", { configurable: true, value: ov });
  return {
    push(channel, payload) {
      for (const listener of heard.get(channel) ?? []) listener(payload);
    },
    sent(member) {
      const taken = calls.get(member) ?? [];
      calls.delete(member);
      return taken;
    },
  };
}
