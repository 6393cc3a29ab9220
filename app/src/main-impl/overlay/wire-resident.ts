/**
 * NAME     wire-resident: lets the character live along with the system
 * PURPOSE  he follows turns, voices and jobs, and rests while nobody can see him
 * SCOPE    services.residentFeed; the talk chord, the talk engine and the editing lane report there
 */
import { createVoiceMeter } from "#main/audio/voice-meter.ts";
import { createResidentFeed, type ResidentFeed } from "#main/overlay/resident-feed.ts";
import { createRestSignal } from "#main/overlay/rest-signal.ts";
import { platform } from "#main/platform/index.ts";
import type { Root } from "../root.ts";
import type {} from "../answer/wire.ts";
import type {} from "./wire.ts";
import type {} from "../settings/wire.ts";

declare module "../state.ts" {
  interface Services {
    residentFeed: ResidentFeed;

    smallTalk: {
      smallTalkKind(words: string): string | null;
      smallTalkLead(words: string): string | null;
    };
  }
}

export function onLoad({ services, clock }: Root): void {
  services.residentFeed = createResidentFeed({
    clock,
    primary: () => services.overlays?.primaryOverlay() ?? null,
    enabled: () => services.settings?.getSettings().moxelLife ?? true,
    meter: () => createVoiceMeter({ now: () => clock.now() }),
    kindOf: (words) => services.smallTalk?.smallTalkKind(words) ?? null,
    leadOf: (words) => services.smallTalk?.smallTalkLead(words) ?? null,
  });
}

export function onReady({ services, state, clock, shell }: Root): void {
  Object.assign(services.typedParts ?? {}, {
    heard: (src: "typed", words: string) => services.residentFeed?.heard(src, words),
  });
  services.typedTurn?.onAnswer((moment) => {
    const phase = { "first-word": "composing", failed: "error", ended: "done" } as const;
    services.residentFeed?.turn(phase[moment], { src: "typed" });
  });
  const rest = createRestSignal({ clock, windows: () => state.overlays.values() });
  services.overlays?.onBuilt((win) => rest.track(win));
  services.overlays?.onPass(() => rest.refresh());
  rest.arm({
    power: shell.powerMonitor,
    subscribeWorkspace: (name, heard) => platform().overlay.onWorkspace(name, heard),
    readLocked: () => shell.powerMonitor.getSystemIdleState(1) === "locked",
  });
}
