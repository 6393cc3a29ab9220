/**
 * NAME     join-link: accepts a calendar event's link only if it plainly leads where it says
 * PURPOSE  Anyone who can send an invite writes that link.
 * SCOPE    safeJoinUrl, extractMeetingUrl and hostsMatch; pure
 */
export interface JoinLink {
  url: string;
  host: string;
}

const MAX_JOIN_URL = 2048;
const NOT_IN_LINK = /[\p{Cc}\s]/u;
/** Without the mark that ends a sentence, or the bracket around the link. */
const LINK_IN_TEXT = /https:\/\/[^\s,;<>"'“”]*[^\s,;<>"'“”.)\]]/i;

export function safeJoinUrl(raw: unknown): JoinLink | null {
  const text = typeof raw === "string" ? raw.trim() : "";
  // The raw text: a parser drops tabs and line breaks.
  if (!text || text.length > MAX_JOIN_URL || NOT_IN_LINK.test(text)) return null;
  const url = URL.parse(text);
  if (url?.protocol !== "https:" || url.username || url.password || url.port) return null;
  const host = url.hostname.toLowerCase();
  const isNamed = host.includes(".") && !host.endsWith(".") && !/^(?:[\d.]+$|\[)/.test(host);
  // Punycode can look like another name.
  const isPlain = !host.split(".").some((label) => label.startsWith("xn--"));
  return isNamed && isPlain ? { url: url.href, host } : null;
}

/** The event's own link, else the first one in its location. */
export function extractMeetingUrl(event: { url?: unknown; location?: unknown }): JoinLink | null {
  const location = typeof event.location === "string" ? event.location : "";
  return safeJoinUrl(event.url) ?? safeJoinUrl(LINK_IN_TEXT.exec(location)?.[0]);
}

/** Whether the hosts are the same site, or one is a subdomain of the other. */
export function hostsMatch(a: string, b: string): boolean {
  const [one, other] = [a.toLowerCase(), b.toLowerCase()];
  if (!one || !other) return false;
  return one === other || one.endsWith(`.${other}`) || other.endsWith(`.${one}`);
}
