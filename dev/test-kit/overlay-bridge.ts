/**
 * NAME     overlay-bridge: the main process's side of an overlay's page
 * PURPOSE  a test pushes what main would push, and reads what the page reported
 * SCOPE    openOverlayBridge, in Chromium, before the page's pieces start
 */
import type { PayloadOf, PushTo } from "#bridge/channels.ts";

export interface OverlayBridge {
  push<C extends PushTo<"overlays">>(channel: C, payload: PayloadOf<C>): void;
  /** The first argument of every call of that member so far; taken away by reading. */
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
