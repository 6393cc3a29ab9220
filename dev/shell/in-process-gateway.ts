/**
 * NAME     in-process-gateway: the gateway, for journeys
 * PURPOSE  Most journeys start one. Like in-process.ts, it is bundled.
 * SCOPE    tests/journeys/journey.ts exports these for the tests.
 */
export { Fields } from "#dev/gateway/exchange.ts";
export { agentPlan, scriptedResponder } from "#dev/gateway/responders/scripted.ts";
export { createVendor } from "#dev/gateway/responders/vendor.ts";
export { startGateway } from "#dev/gateway/server.ts";
export { signedIn } from "#dev/gateway/signed-in.ts";
export { HARBOUR } from "#dev/gateway/tool-servers.ts";
