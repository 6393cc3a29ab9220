/**
 * NAME     channels: every channel between the pages and the main process, with its types
 * PURPOSE  Bridges, handlers and pushes take their names and types from one table, so they cannot
 *          disagree.
 * SCOPE    CHANNELS (page to main process), PUSHES (main process to page) and the types read from them
 * NOTES    Each channel is declared in its domain's file under `channels/`; refine its types there
 *          once it is implemented. Longer types live in `types/<domain>.ts`, which imports nothing
 *          from outside this folder.
 */
import { accountChannels, accountPushes } from "./channels/account.ts";
import { agentChannels, agentPushes } from "./channels/agent.ts";
import { hostChannels, hostPushes } from "./channels/host.ts";
import type { Message, Push, Request } from "./channels/kinds.ts";
import { knowledgeChannels, knowledgePushes } from "./channels/knowledge.ts";
import { notetakerChannels, notetakerPushes } from "./channels/notetaker.ts";
import { overlayChannels, overlayPushes } from "./channels/overlay.ts";
import { settingsChannels, settingsPushes } from "./channels/settings.ts";
import { speechChannels, speechPushes } from "./channels/speech.ts";
import { talkChannels, talkPushes } from "./channels/talk.ts";
import { videoChannels, videoPushes } from "./channels/video.ts";

export type { PushTarget, Sender } from "./channels/kinds.ts";

export const CHANNELS = {
  ...accountChannels,
  ...agentChannels,
  ...hostChannels,
  ...knowledgeChannels,
  ...notetakerChannels,
  ...overlayChannels,
  ...settingsChannels,
  ...speechChannels,
  ...talkChannels,
  ...videoChannels,
};

export const PUSHES = {
  ...accountPushes,
  ...agentPushes,
  ...hostPushes,
  ...knowledgePushes,
  ...notetakerPushes,
  ...overlayPushes,
  ...settingsPushes,
  ...speechPushes,
  ...talkPushes,
  ...videoPushes,
};

type Channels = typeof CHANNELS;
type Pushes = typeof PUSHES;

/** A channel that returns a response. */
export type RequestChannel = {
  [C in keyof Channels]: Channels[C]["kind"] extends "request" ? C : never;
}[keyof Channels];
/** A one-way channel. */
export type MessageChannel = Exclude<keyof Channels, RequestChannel>;
export type PushChannel = keyof Pushes;
/** The pushes that one kind of page receives. */
export type PushTo<Window extends Pushes[PushChannel]["to"]> = {
  [C in PushChannel]: Pushes[C] extends { to: Window } ? C : never;
}[PushChannel];

/** The arguments that a well-behaved page sends. */
export type ArgsOf<C extends keyof Channels> =
  Channels[C] extends Request<infer Args, unknown>
    ? Args
    : Channels[C] extends Message<infer Args>
      ? Args
      : never;
export type AnswerOf<C extends RequestChannel> =
  Channels[C] extends Request<infer _, infer Answer> ? Answer : never;
export type PayloadOf<C extends PushChannel> =
  Pushes[C] extends Push<infer Payload> ? Payload : never;
