/**
 * NAME     app-env: the environment that points a development run at a local gateway
 * PURPOSE  `npm start` and the journeys configure the app the same way.
 * SCOPE    gatewayEnv, signedInEnv
 */
import type { Gateway } from "./server.ts";

export function gatewayEnv({ origin }: Gateway): Record<string, string> {
  return { QRX_GATEWAY_URL: origin, QRX_SITE_URL: origin };
}

/** The app signs this address in at start-up. The code is valid for one start. */
export function signedInEnv(gateway: Gateway, address: string): Record<string, string> {
  const code = gateway.accounts.mailCode(address, { isHandedOver: true });
  return { ...gatewayEnv(gateway), OTTERVALE_SIGN_IN: `${address} ${code}` };
}
