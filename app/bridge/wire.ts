/**
 * NAME     wire: binds a bridge's members to their channels
 * PURPOSE  a member sends on one channel only, with arguments of the shape the table states, and hears payloads alone
 * SCOPE    bindChannels, for the surfaces of each bridge
 * NOTES    the event of a push never reaches page code: its sender would hand the page a way into the bridge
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

/** The shell's messages as a bridge sees them. */
export interface BridgeIpc {
  invoke<Answer>(channel: string, ...args: unknown[]): Promise<Answer>;
  send(channel: string, ...args: unknown[]): void;
  on<Payload>(channel: string, listener: (event: unknown, payload: Payload) => void): unknown;
}

/** One check for each argument, in order. */
type CoerceEach<Args extends unknown[]> = { [At in keyof Args]-?: Coerce<Args[At] | undefined> };

export interface Bound {
  ask: <C extends RequestChannel>(channel: C, ...args: ArgsOf<C>) => Promise<AnswerOf<C>>;
  tell: <C extends MessageChannel>(channel: C, ...args: ArgsOf<C>) => void;
  hear: <C extends PushChannel>(channel: C, listener: (payload: PayloadOf<C>) => void) => void;
  /** A member that asks with its own arguments, each checked. */
  asks: <C extends RequestChannel>(
    channel: C,
    ...checks: CoerceEach<ArgsOf<C>>
  ) => (...args: ArgsOf<C>) => Promise<AnswerOf<C>>;
  /** A member that tells its own arguments, each checked. */
  tells: <C extends MessageChannel>(
    channel: C,
    ...checks: CoerceEach<ArgsOf<C>>
  ) => (...args: ArgsOf<C>) => void;
}

export function bindChannels(ipc: BridgeIpc): Bound {
  const tell = (channel: string, ...args: unknown[]) => {
    try {
      ipc.send(channel, ...args);
    } catch {
      // an argument that cannot cross, such as a function
    }
  };
  const checked = (checks: readonly Coerce<unknown>[], args: readonly unknown[]) =>
    checks.map((check, at) => check(args[at]));
  return {
    ask: (channel, ...args) => ipc.invoke(channel, ...args),
    tell,
    hear(channel, listener) {
      ipc.on<PayloadOf<typeof channel>>(channel, (_event, payload) => listener(payload));
    },
    asks:
      (channel, ...checks) =>
      (...args) =>
        ipc.invoke(channel, ...checked(checks, args)),
    tells:
      (channel, ...checks) =>
      (...args) =>
        tell(channel, ...checked(checks, args)),
  };
}
