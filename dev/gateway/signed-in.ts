/**
 * NAME     signed-in: a signed-in gateway client
 * PURPOSE  Tests and scripts call the gateway as the app does, without a browser.
 * SCOPE    signedIn
 * NOTES    Unlike the app's account session, it keeps its token only in memory.
 */
import { createHash, randomBytes } from "node:crypto";
import { createGatewayClient, type GatewayClient } from "#main/services/gateway/client.ts";
import type { GatewayConfig } from "#main/services/gateway/config.ts";
import { Fields } from "./exchange.ts";
import type { Gateway } from "./server.ts";

export interface SignedIn {
  client: GatewayClient;
  accountId: string;
  /** How often the access token was renewed. */
  renewals: () => number;
}

export async function signedIn(
  gateway: Gateway,
  email = "ada@ottervale.example",
  config: Partial<GatewayConfig> = {},
): Promise<SignedIn> {
  const common = {
    config: {
      apiOrigin: gateway.origin,
      stagingGate: null,
      clientVersion: "0.0.0",
      platform: null,
      ...config,
    },
    fetch,
    jitterMs: () => 0,
  };
  const stranger = createGatewayClient({ ...common, getAccessToken: async () => null });
  const account = gateway.accounts.accountOf(email);
  const verifier = randomBytes(32).toString("base64url");
  const challenge = createHash("sha256").update(verifier).digest("base64url");
  const port = 2000;
  const code = gateway.accounts.grantCode(account, challenge, port);

  let renewals = 0;
  let renewing: Promise<string> | null = null;
  let tokens = await ask("/v1/auth/exchange", { code, code_verifier: verifier, port });

  async function ask(path: string, body: object): Promise<Fields> {
    return new Fields(await stranger.post(path, body, { auth: false }));
  }

  async function renew(): Promise<string> {
    renewals += 1;
    tokens = await ask("/v1/auth/refresh", { refresh_token: tokens.text("refresh_token") });
    return tokens.text("access_token");
  }

  return {
    accountId: account.id,
    renewals: () => renewals,
    client: createGatewayClient({
      ...common,
      getAccessToken: async ({ forceRefresh = false }) => {
        if (!forceRefresh) return tokens.text("access_token");
        renewing ??= renew().finally(() => (renewing = null));
        return renewing;
      },
    }),
  };
}
