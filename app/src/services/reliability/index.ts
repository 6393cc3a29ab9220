/**
 * NAME     reliability: handles three failures that the user would otherwise not notice
 * PURPOSE  A disconnected microphone, a muted speaker and a corporate proxy are each worked around or reported.
 * SCOPE    Each has a switch in the `reliability` setting. All I/O is injected.
 */
export { isEnabled, pickMicFallback } from "#page/lib/capture/mic-fallback.ts";
export { detectCorporateProxy, warnCorporateProxy } from "./corporate-proxy.ts";
export { handleDeviceChange } from "./mic-failover.ts";
export { routeSpeakerFallback } from "./muted-speaker.ts";
