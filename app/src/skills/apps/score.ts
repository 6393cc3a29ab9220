/**
 * NAME     score: how well an app skill fits what is in front
 * PURPOSE  A site is stronger evidence than an app, since a browser shows every site.
 * SCOPE    scoreSkill, isSiteSkill
 */
import type { AppSkillMeta } from "./front-matter.ts";

export interface AppContext {
  /** The front app's identifier. */
  bundle: string;
  /** The front tab's address; "" outside a browser. */
  url: string;
}

export const SITE_SCORE = 100;
export const APP_SCORE = 30;

export function scoreSkill({ matches }: AppSkillMeta, { bundle, url }: AppContext): number {
  if (!matches) return 0;
  const host = hostOf(url);
  const onSite = host !== "" && matches.urls.some((pattern) => isHostOf(hostOf(pattern), host));
  const app = bundle.toLowerCase();
  const inApp =
    app !== "" &&
    (matches.bundles.some((id) => id.toLowerCase() === app) ||
      matches.bundlePrefixes.some((prefix) => app.startsWith(prefix.toLowerCase())));
  return (onSite ? SITE_SCORE : 0) + (inApp ? APP_SCORE : 0);
}

/** Such a skill never attaches to the browser's other tabs. */
export function isSiteSkill({ matches }: AppSkillMeta): boolean {
  return matches !== undefined && matches.urls.length > 0;
}

function isHostOf(site: string, host: string): boolean {
  return site !== "" && (host === site || host.endsWith(`.${site}`));
}

/** Takes an address with or without its scheme, or "*.example.com". Returns "" if it has no host. */
function hostOf(address: string): string {
  const text = address.trim().replace(/^\*\./, "");
  const whole = text.includes("://") ? text : `https://${text}`;
  return URL.canParse(whole) ? new URL(whole).hostname.replace(/^www\./, "") : "";
}
