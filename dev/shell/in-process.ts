/**
 * NAME     in-process: what a journey loads to run the app in its own process
 * PURPOSE  The build bundles it, because the app's modules take longer to load one by one than the app takes to start.
 * SCOPE    loadApp in tests/journeys/app-here.ts returns these exports.
 * NOTES    They share one copy of every module with each other and with in-process-gateway.ts.
 */
export { CHANNELS } from "#bridge/channels.ts";
export { connectDesktop } from "#dev/desktop/connect.ts";
export { openDesktop } from "#dev/desktop/port.ts";
export { sitDown } from "#dev/driver/at-desk.ts";
export { createPerson } from "#dev/driver/person.ts";
export { boot } from "#main/main-impl/index.ts";
export { wireGreeting } from "#main/main-impl/onboarding/greeting.ts";
export { createAsking } from "#main/main-impl/talk/conversation-asking.ts";
export { createWindowSurface } from "#main/main-impl/window/window-surface.ts";
export { platform } from "#main/platform/index.ts";
export { systemClock } from "#main/shared/clock.ts";
export { createShell } from "./index.ts";
export { createInputRouter } from "./input-router.ts";
export { ensureWavFile } from "./silence.ts";
