/**
 * NAME     channel-registry: registers the main process's IPC handlers
 * PURPOSE  Every channel checks the sender's frame first, and page input arrives as `unknown`.
 * SCOPE    ChannelRegistry, handed to every `register…Ipc(deps)` as `deps.channels`; SenderCheck; Send;
 *          createChannelRegistry for the composition root, `createTestChannels` (`#dev/test-kit/channels.ts`) for tests
 * NOTES    A registrar declares the sender checks that it needs and passes them on:
 *
 *            export function registerNotesIpc(deps: { channels: ChannelRegistry; fromTrustedFrame: SenderCheck }) {
 *              deps.channels.handle("notes:set", deps.fromTrustedFrame, (_event, text, epoch) => …);
 *            }
 */
import type {
  AnswerOf,
  ArgsOf,
  MessageChannel,
  PayloadOf,
  PushTo,
  RequestChannel,
} from "#bridge/channels.ts";
import { createLog } from "#main/shared/log.ts";
import type { PageContents, PageFrame } from "#main/shell/contract.ts";

const log = createLog("channels");

/** Identifies the sender of a message. */
export interface PageEvent {
  readonly senderFrame: PageFrame | null;
  readonly sender: Pick<PageContents, "id" | "send" | "isDestroyed">;
}
/** Whether the sending frame is allowed to use the channel. Never throws. */
export type SenderCheck = (event: Pick<PageEvent, "senderFrame">) => boolean;

/** The default response to an untrusted frame. */
export const UNTRUSTED_FRAME = { ok: false, reason: "untrusted-frame" } as const;

/** A page may send anything, whatever the table says. */
type Untrusted<Args extends unknown[]> = { [At in keyof Args]?: unknown };

export interface ChannelRegistry {
  /** Handles a request. An untrusted frame gets `refusal`, and `answer` is not called. */
  handle<C extends RequestChannel>(
    channel: C,
    check: SenderCheck,
    answer: (event: PageEvent, ...args: Untrusted<ArgsOf<C>>) => AnswerOf<C> | Promise<AnswerOf<C>>,
    refusal?: unknown,
  ): void;
  /** Listens for one-way messages. Those from untrusted frames are ignored. */
  listen<C extends MessageChannel>(
    channel: C,
    check: SenderCheck,
    receive: (event: PageEvent, ...args: Untrusted<ArgsOf<C>>) => void | Promise<void>,
  ): void;
  /** The sender check of each registered channel. */
  readonly checks: ReadonlyMap<string, SenderCheck>;
}

/** Sends to the main window's page. Does nothing when there is no page. */
export type Send = <C extends PushTo<"main">>(
  channel: C,
  ...payload: undefined extends PayloadOf<C> ? [payload?: PayloadOf<C>] : [payload: PayloadOf<C>]
) => void;

type Receiver = (event: PageEvent, ...args: unknown[]) => unknown;

interface Deps {
  ipcMain: {
    handle(channel: string, listener: Receiver): void;
    on(channel: string, listener: Receiver): unknown;
  };
  /** Receives errors from one-way listeners, which have no caller to reject to. */
  onFault?: (channel: string, error: unknown) => void;
}

export function createChannelRegistry({ ipcMain, onFault = logFault }: Deps): ChannelRegistry {
  const checks = new Map<string, SenderCheck>();
  return {
    checks,
    handle(channel: string, check: SenderCheck, answer: Receiver, refusal = UNTRUSTED_FRAME) {
      requireCheck(channel, check);
      checks.set(channel, check);
      ipcMain.handle(channel, (event, ...args) =>
        check(event) ? answer(event, ...args) : refusal,
      );
    },
    listen(channel: string, check: SenderCheck, receive: Receiver) {
      requireCheck(channel, check);
      checks.set(channel, check);
      const fault = (error: unknown) => onFault(channel, error);
      ipcMain.on(channel, (event, ...args) => {
        if (!check(event)) return;
        try {
          const result = receive(event, ...args);
          if (result instanceof Promise) result.catch(fault);
        } catch (error) {
          fault(error);
        }
      });
    },
  };
}

/** A runtime check as well as the types: wiring can pass a check that is still undefined. */
function requireCheck(channel: string, check: unknown): void {
  if (typeof check !== "function") throw new TypeError(`${channel} needs a sender check`);
}

function logFault(channel: string, error: unknown): void {
  log.error(`${channel} failed:`, error);
}
