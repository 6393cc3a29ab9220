/**
 * NAME     stt-facts: gathers what speech input needs from the settings and the account
 * PURPOSE  Every lane chooses its recogniser from the same facts and one memory of the user's language.
 * SCOPE    The `stt` feature.
 */
import type { GatewayClient } from "#main/services/gateway/client.ts";
import {
  abortVoiceToken,
  heartbeatVoiceToken,
  mintVoiceToken,
  releaseVoiceToken,
} from "#main/services/gateway/voice-token.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { logDebugLine } from "#main/shared/log.ts";
import { routeStt } from "#main/speech/gates/stt-route.ts";
import { buildKeyterms } from "#main/speech/keyterms.ts";
import { SpokenLanguage } from "#main/speech/language-memory.ts";
import { normalizeLanguage } from "#main/speech/languages.ts";
import { openTalkStt } from "#main/speech/talk-stt/index.ts";
import type { VoiceTokenOps } from "#main/speech/talk-stt/stream.ts";
import { createTalkSupport } from "#main/speech/talk-support.ts";
import type { Core } from "../core/contract.ts";
import { createParts } from "../core/parts.ts";
import type { Stt, SttParts } from "./stt-contract.ts";

/** How often the gateway is probed while it is not known whether it transcribes talk turns. */
const PROBE_EVERY_MS = 60_000;

export function wire(core: Core): Stt {
  const { clock, account } = core;
  const current = () => core.settings.getSettings();
  const parts = createParts<SttParts>("stt", { learnedTerms: () => [], deviceReady: () => false });
  const spokenLanguage = new SpokenLanguage({ prior: core.shell.app.getLocale() });
  const talkSupport = createTalkSupport({
    probe: async () => (await account.lanes()?.probeTalkTranscribe()) ?? null,
    now: () => clock.now(),
  });

  const stt: Stt = {
    spokenLanguage,
    talkSupport,
    parts,
    sttLanes: account.lanes,
    sttSignedIn: () => account.lanes() !== null,
    sttPin: (language = current().sttLanguage) =>
      language === "auto" ? null : normalizeLanguage(language),
    languagePrior: () => spokenLanguage.current() ?? spokenLanguage.prior,
    devCartesiaKey: (settings = current()) =>
      (!isRealPackaged() && settings.apiKeys["cartesia"]) || null,
    batchTerms: ({ speakerNames, vocabulary } = current()) =>
      buildKeyterms({ speakerNames, vocabulary, learned: parts.learnedTerms() }),
    streamKeyterms: (settings = current()) =>
      buildKeyterms({ vocabulary: settings.stt.keyterms, learned: stt.batchTerms(settings) }),
    dictationSessionId: () => account.laneSessions.dictation.idWithin(),
    sttRoute(lane, settings = current()) {
      const packaged = isRealPackaged();
      return routeStt({
        lane,
        packaged,
        signedIn: stt.sttSignedIn(),
        pin: stt.sttPin(settings.sttLanguage),
        mem: spokenLanguage.snapshot(),
        prior: spokenLanguage.prior,
        talkBatch: talkSupport.supported(),
        devCartesiaKey: stt.devCartesiaKey(settings) !== null,
        envOverride: packaged ? null : process.env["OTTERVALE_STT"],
      });
    },
    talkEngine() {
      const { engine } = stt.sttRoute("talk");
      return engine === "unavailable" || (engine === "on-device" && !parts.deviceReady())
        ? null
        : engine;
    },
    openHoldStt(engine, turnId) {
      const lanes = account.lanes();
      const gateway = lanes && account.auth.gateway();
      return openTalkStt({
        engine,
        turnId,
        lanes,
        batchAllowed: lanes !== null && talkSupport.supported(),
        language: stt.sttPin(),
        languagePrior: stt.languagePrior(),
        voiceToken: gateway && voiceTokenOps(gateway),
        keyterms: stt.streamKeyterms(),
        devApiKey: stt.devCartesiaKey(),
        openDevice: parts.openDevice,
        log: logDebugLine,
        clock,
      });
    },
  };

  core.onAccountMove("forget", () => {
    talkSupport.reset();
    spokenLanguage.reset();
  });
  core.onAccountMove("enter", () => talkSupport.check());
  core.onStartup("home", () => {
    core.tick.add("talk-support", () => void talkSupport.check(), { intervalMs: PROBE_EVERY_MS });
  });
  return stt;
}

/** Bound to one client, so that a token is released by the account that minted it. */
export function voiceTokenOps(gateway: GatewayClient): VoiceTokenOps {
  return {
    mint: (request) => mintVoiceToken({ ...request, gateway, purpose: "talk" }),
    heartbeat: (use) => heartbeatVoiceToken({ ...use, gateway }),
    release: (use) => releaseVoiceToken({ ...use, gateway }),
    abort: (token) => abortVoiceToken({ ...token, gateway }),
  };
}
