/**
 * NAME     corporate-proxy: detects a corporate proxy between this computer and the gateway
 * PURPOSE  Tells the user once why some features may not work.
 * SCOPE    detectCorporateProxy and warnCorporateProxy, called on every proxy login request. Neither throws.
 */
import { isEnabled, type ReliabilitySettings } from "#page/lib/capture/mic-fallback.ts";
import { bestEffort } from "./best-effort.ts";

const NOTICE = "Corporate proxy detected — some features may be unavailable";

export type ProxyFinding =
  | { detected: false; reason?: "disabled" }
  | { detected: true; kind: "pac"; pacUrl: string }
  | { detected: true; kind: "ntlm"; scheme: string };

/** Accepts the system's proxy settings, a login request's details or a resolved proxy rule. */
export function detectCorporateProxy(
  proxy: unknown,
  settings?: ReliabilitySettings | null,
): ProxyFinding {
  if (!isEnabled("pacDetect", settings)) return { detected: false, reason: "disabled" };
  if (typeof proxy === "string") return fromRule(proxy.trim());
  if (typeof proxy !== "object" || proxy === null) return { detected: false };
  const field = (name: string): string => {
    const value: unknown = Reflect.get(proxy, name);
    return typeof value === "string" ? value : "";
  };
  if (field("pacScript") || field("mode") === "pac_script") {
    return { detected: true, kind: "pac", pacUrl: field("pacScript") || field("pacUrl") };
  }
  const scheme = field("scheme").toLowerCase();
  const signsOn = scheme === "ntlm" || scheme === "negotiate";
  return signsOn ? { detected: true, kind: "ntlm", scheme } : { detected: false };
}

function fromRule(rule: string): ProxyFinding {
  const isScript =
    /\.pac(?:\?|$)/i.test(rule) || (/\bpac\b/i.test(rule) && /https?:\/\//i.test(rule));
  return isScript ? { detected: true, kind: "pac", pacUrl: rule } : { detected: false };
}

export interface ProxyWarningDeps {
  sendNotice: (text: string) => void;
  telemetry: {
    breadcrumb(category: string, message: string, data: Record<string, unknown>): void;
  };
  /** Proxy kinds already warned about. The caller decides how long to keep this state. */
  state: { warned: Set<string> };
}

export type ProxyWarning =
  | { warned: false; reason?: "already-warned" }
  | { warned: true; message: string; kind: string };

export function warnCorporateProxy(
  finding: ProxyFinding | null | undefined,
  { sendNotice, telemetry, state }: ProxyWarningDeps,
): ProxyWarning {
  if (!finding?.detected) return { warned: false };
  const { kind } = finding;
  if (state.warned.has(kind)) return { warned: false, reason: "already-warned" };
  bestEffort(() => sendNotice(NOTICE));
  bestEffort(() => telemetry?.breadcrumb("reliability", "corporate-proxy", { kind }));
  state.warned.add(kind);
  return { warned: true, message: NOTICE, kind };
}
