/**
 * NAME     reliability: three moments that would otherwise pass in silence
 * PURPOSE  a microphone that goes away, a speaker that is muted, a company's proxy: each is noticed, mended or said
 * SCOPE    each has a switch in the setting `reliability`; what they do to the world is handed in
 */
export { isEnabled, pickMicFallback } from "#page/lib/capture/mic-fallback.ts";
export { detectCorporateProxy, warnCorporateProxy } from "./corporate-proxy.ts";
export { handleDeviceChange } from "./mic-failover.ts";
export { routeSpeakerFallback } from "./muted-speaker.ts";
