/**
 * NAME     app-env: what points a development run of the app at a gateway on this computer
 * PURPOSE  `npm start` and the journeys tell the app the same thing
 * SCOPE    gatewayEnv, signedInEnv
 */
import type { Gateway } from "./server.ts";

export function gatewayEnv({ origin }: Gateway): Record<string, string> {
  return { QRX_GATEWAY_URL: origin, QRX_SITE_URL: origin };
}

/** The app signs this person in as it starts; the code is good for one start. */
export function signedInEnv(gateway: Gateway, address: string): Record<string, string> {
  const code = gateway.accounts.mailCode(address);
  return { ...gatewayEnv(gateway), OTTERVALE_SIGN_IN: `${address} ${code}` };
}
