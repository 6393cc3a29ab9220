/**
 * NAME     guarded-socket: opens the speech vendor's WebSockets
 * PURPOSE  Refuses hosts outside the allow-list, and gets out through the proxy that this computer names.
 * SCOPE    openGuardedSocket
 */
import { WebSocket } from "ws";
import { assertAllowedWebSocketHost, isLoopback } from "./egress.ts";
import { systemRoute } from "./system-route.ts";

const HANDSHAKE_TIMEOUT_MS = 10_000;

export function openGuardedSocket(url: string, headers: Record<string, string>): WebSocket {
  assertAllowedWebSocketHost(url);
  return new WebSocket(url, {
    headers,
    handshakeTimeout: HANDSHAKE_TIMEOUT_MS,
    perMessageDeflate: false, // compression would queue frames that their owner wipes after sending
    ...(!isLoopback(new URL(url)) && { agent: systemRoute }),
  });
}
