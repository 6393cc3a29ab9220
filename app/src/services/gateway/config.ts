/**
 * NAME     config: the gateway and sign-in origins of this build
 * PURPOSE  An installed app is bound to the origins it was built for. Only a development run can override them.
 * SCOPE    gatewayConfig (one record per process), resolveConfig (pure), clientPlatform, ORIGINS.
 * NOTES    The composition root must make the first call, after the build policy is set, and pass the build's
 *          details.
 */
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { hostSystem } from "#main/shared/system.ts";

export type GatewayChannel = "production" | "staging";
export type ClientPlatform = "darwin" | "win32";

export interface GatewayConfig {
  readonly channel: GatewayChannel;
  readonly apiOrigin: string;
  readonly siteOrigin: string;
  /** The access value that a staging gateway requires. */
  readonly stagingGate: string | null;
  readonly clientVersion: string;
  /** Null on a system that the gateway does not serve. */
  readonly platform: ClientPlatform | null;
  /** True if a development run overrode either origin. */
  readonly overridden: boolean;
}

/** Details of the running build. */
export interface GatewayHost {
  version: string;
  /** The manifest written into a packaged build, as text. */
  readStamp: () => string;
}

export const ORIGINS: Readonly<Record<GatewayChannel, { api: string; site: string }>> = {
  production: {
    api: "https://gateway.ottervale.example",
    site: "https://www.ottervale.example",
  },
  staging: {
    api: "https://gateway.staging.ottervale.example",
    site: "https://www.staging.ottervale.example",
  },
};

let resolved: GatewayConfig | null = null;

export function gatewayConfig(host?: GatewayHost): GatewayConfig {
  const packaged = isRealPackaged();
  resolved ??= resolveConfig({
    packaged,
    stamp: packaged && host ? readStamp(host) : {},
    env: process.env,
    version: host?.version || "0.0.0",
    os: hostSystem(),
  });
  return resolved;
}

export interface ConfigSources {
  packaged: boolean;
  stamp?: Readonly<Record<string, unknown>>;
  env?: Readonly<Record<string, string | undefined>>;
  version?: string;
  os?: string;
}

export function resolveConfig(sources: ConfigSources): GatewayConfig {
  const { packaged, stamp = {}, env = {}, version = "0.0.0", os = "" } = sources;
  const common = { clientVersion: version, platform: clientPlatform(os) };
  if (packaged) {
    const channel = stamp["ottervaleChannel"] === "staging" ? "staging" : "production";
    const gate = stamp["ottervaleStagingGate"];
    return {
      ...common,
      channel,
      apiOrigin: ORIGINS[channel].api,
      siteOrigin: ORIGINS[channel].site,
      stagingGate: channel === "staging" && typeof gate === "string" && gate ? gate : null,
      overridden: false,
    };
  }
  const channel = env["OTTERVALE_CHANNEL"] === "staging" ? "staging" : "production";
  const api = originOf(env["QRX_GATEWAY_URL"]);
  const site = originOf(env["QRX_SITE_URL"]);
  return {
    ...common,
    channel,
    apiOrigin: api ?? ORIGINS[channel].api,
    siteOrigin: site ?? ORIGINS[channel].site,
    stagingGate: env["OTTERVALE_STAGING_GATE"] || null,
    overridden: api !== null || site !== null,
  };
}

export function clientPlatform(os: string): ClientPlatform | null {
  return os === "darwin" || os === "win32" ? os : null;
}

/** Accepts a bare origin over https, or over http for loopback only. */
function originOf(address: string | undefined): string | null {
  if (!address || !URL.canParse(address)) return null;
  const url = new URL(address);
  const isLocal = url.hostname === "127.0.0.1" || url.hostname === "localhost";
  if (url.protocol !== "https:" && !(url.protocol === "http:" && isLocal)) return null;
  // A bare "?" or "#" leaves no trace in the parsed parts.
  const hasMore = url.username || url.password || url.pathname !== "/" || /[?#]/.test(address);
  return hasMore ? null : url.origin;
}

/** An unreadable stamp is an empty one: production, without a staging gate. */
function readStamp(host: GatewayHost): Readonly<Record<string, unknown>> {
  try {
    const stamp: unknown = JSON.parse(host.readStamp());
    return typeof stamp === "object" && stamp !== null ? { ...stamp } : {};
  } catch {
    return {};
  }
}
