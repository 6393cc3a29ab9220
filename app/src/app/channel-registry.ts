/**
 * NAME     channel-registry: where the main process answers its pages
 * PURPOSE  no channel is answered without asking first whose frame it is; what a page sends arrives as `unknown`
 * SCOPE    ChannelRegistry, handed to every `register…Ipc(deps)` as `deps.channels`; SenderCheck; Send and SendTo;
 *          createChannelRegistry for the composition root, `createTestChannels` (`#dev/test-kit/channels.ts`) for tests
 * NOTES    a registrar names the checks it needs and hands them on:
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
  PushChannel,
  PushTo,
  RequestChannel,
} from "#bridge/channels.ts";
import type { PageContents, PageFrame } from "#main/shell/contract.ts";

/** Who sent something. */
export interface PageEvent {
  readonly senderFrame: PageFrame | null;
  readonly sender: Pick<PageContents, "id" | "send" | "isDestroyed">;
}
/** Whether the frame that sent this is one of those that may. Never throws. */
export type SenderCheck = (event: Pick<PageEvent, "senderFrame">) => boolean;

/** For a registrar that was handed no check and still has to answer: it refuses every frame. */
export const fromNobody: SenderCheck = () => false;

/** What another frame is answered, unless the channel has an answer of its own for it. */
export const UNTRUSTED_FRAME = { ok: false, reason: "untrusted-frame" } as const;

/** A page may send anything, whatever the table says. */
type Untrusted<Args extends unknown[]> = { [At in keyof Args]?: unknown };

export interface ChannelRegistry {
  /** Answers a request. Another frame gets `refusal`, and `answer` never hears of it. */
  handle<C extends RequestChannel>(
    channel: C,
    check: SenderCheck,
    answer: (event: PageEvent, ...args: Untrusted<ArgsOf<C>>) => AnswerOf<C> | Promise<AnswerOf<C>>,
    refusal?: unknown,
  ): void;
  /** Takes one-way messages. Another frame's go unheard. */
  listen<C extends MessageChannel>(
    channel: C,
    check: SenderCheck,
    receive: (event: PageEvent, ...args: Untrusted<ArgsOf<C>>) => void | Promise<void>,
  ): void;
  /** Who may use each channel that is registered. */
  readonly checks: ReadonlyMap<string, SenderCheck>;
}

type Sending<Allowed extends PushChannel> = <C extends Allowed>(
  channel: C,
  ...payload: undefined extends PayloadOf<C> ? [payload?: PayloadOf<C>] : [payload: PayloadOf<C>]
) => void;
/** The one door to the main window's page; does nothing when no page is there. */
export type Send = Sending<PushTo<"main">>;
export type SendTo<Page extends "overlays" | "panel" | "studio"> = Sending<PushTo<Page>>;

type Receiver = (event: PageEvent, ...args: unknown[]) => unknown;

interface Deps {
  /** The shell's own channels. */
  ipcMain: {
    handle(channel: string, listener: Receiver): void;
    on(channel: string, listener: Receiver): unknown;
  };
  /** Hears what went wrong in a one-way channel, which has nobody to tell. */
  onFault?: (channel: string, error: unknown) => void;
}

export function createChannelRegistry({ ipcMain, onFault = logFault }: Deps): ChannelRegistry {
  const checks = new Map<string, SenderCheck>();
  return {
    checks,
    handle(channel: string, check: SenderCheck, answer: Receiver, refusal = UNTRUSTED_FRAME) {
      needCheck(channel, check);
      checks.set(channel, check);
      ipcMain.handle(channel, (event, ...args) =>
        check(event) ? answer(event, ...args) : refusal,
      );
    },
    listen(channel: string, check: SenderCheck, receive: Receiver) {
      needCheck(channel, check);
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

/** The types say so already; wiring that hands on a check that is not there yet would slip past them. */
function needCheck(channel: string, check: unknown): void {
  if (typeof check !== "function") throw new TypeError(`${channel} needs a sender check`);
}

function logFault(channel: string, error: unknown): void {
  console.error(`[channels] ${channel} failed:`, error);
}
