/**
 * NAME     wire: binds a bridge's members to their channels
 * PURPOSE  Each member uses one channel, with arguments coerced to the declared shape. Listeners
 *          receive only payloads.
 * SCOPE    bindChannels, for the surfaces of each bridge
 * NOTES    A push's event object never reaches page code: its `sender` would give the page access
 *          to the bridge.
 */
import type {
  AnswerOf,
  ArgsOf,
  MessageChannel,
  PayloadOf,
  PushChannel,
  RequestChannel,
} from "./channels.ts";
import type { Coerce } from "./coerce.ts";

/** The shell's IPC, as seen by a bridge. */
export interface BridgeIpc {
  invoke<Answer>(channel: string, ...args: unknown[]): Promise<Answer>;
  send(channel: string, ...args: unknown[]): void;
  on<Payload>(channel: string, listener: (event: unknown, payload: Payload) => void): unknown;
}

/** One check for each argument, in order. */
type CoerceEach<Args extends unknown[]> = { [At in keyof Args]-?: Coerce<Args[At] | undefined> };

export interface Bound {
  invoke: <C extends RequestChannel>(channel: C, ...args: ArgsOf<C>) => Promise<AnswerOf<C>>;
  send: <C extends MessageChannel>(channel: C, ...args: ArgsOf<C>) => void;
  listen: <C extends PushChannel>(channel: C, listener: (payload: PayloadOf<C>) => void) => void;
  /** Creates a member that coerces its arguments and sends them as a request. */
  invokes: <C extends RequestChannel>(
    channel: C,
    ...checks: CoerceEach<ArgsOf<C>>
  ) => (...args: ArgsOf<C>) => Promise<AnswerOf<C>>;
  /** Creates a member that coerces its arguments and sends them as a one-way message. */
  sends: <C extends MessageChannel>(
    channel: C,
    ...checks: CoerceEach<ArgsOf<C>>
  ) => (...args: ArgsOf<C>) => void;
}

export function bindChannels(ipc: BridgeIpc): Bound {
  const send = (channel: string, ...args: unknown[]) => {
    try {
      ipc.send(channel, ...args);
    } catch {
      // an argument that cannot be cloned, such as a function
    }
  };
  const checked = (checks: readonly Coerce<unknown>[], args: readonly unknown[]) =>
    checks.map((check, at) => check(args[at]));
  return {
    invoke: (channel, ...args) => ipc.invoke(channel, ...args),
    send,
    listen(channel, listener) {
      ipc.on<PayloadOf<typeof channel>>(channel, (_event, payload) => listener(payload));
    },
    invokes:
      (channel, ...checks) =>
      (...args) =>
        ipc.invoke(channel, ...checked(checks, args)),
    sends:
      (channel, ...checks) =>
      (...args) =>
        send(channel, ...checked(checks, args)),
  };
}
