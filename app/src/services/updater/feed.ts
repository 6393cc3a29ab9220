/**
 * NAME     feed: the address of this build's update feed
 * PURPOSE  The feed is named inside the signed app, so nothing else can redirect the updater.
 * SCOPE    feedAddress for the updater, updateHost for the allow-list, cleanFeed.
 * NOTES    A development run has no feed. Usable before an updater exists.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { load } from "js-yaml";
import { resourcesPath } from "#main/shared/paths.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { isRecord } from "#main/shared/values.ts";

let known: string | null | undefined;

export function feedAddress(): string | null {
  if (!isRealPackaged()) return null;
  if (known === undefined) known = readFeed(resourcesPath());
  return known;
}

export function updateHost(): string | null {
  const feed = feedAddress();
  return feed && new URL(feed).hostname;
}

/** From the configuration that the packaging step writes beside the app. */
export function readFeed(resources: string | null): string | null {
  try {
    const config = load(readFileSync(join(resources ?? "", "app-update.yml"), "utf8"));
    return isRecord(config) && config["provider"] === "generic" ? cleanFeed(config["url"]) : null;
  } catch {
    return null;
  }
}

/** Returns an https URL ending in "/", so that file names resolve inside the feed's folder, or null. */
export function cleanFeed(address: unknown): string | null {
  if (typeof address !== "string" || !URL.canParse(address.trim())) return null;
  const feed = new URL(address.trim());
  if (feed.protocol !== "https:" || feed.username || feed.password) return null;
  // The reserved name stands for "no feed".
  if (/(^|\.)invalid\.?$/i.test(feed.hostname)) return null;
  if (!feed.pathname.endsWith("/")) feed.pathname += "/";
  return feed.href;
}
