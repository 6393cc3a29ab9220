/**
 * NAME     search-log: which web lookups an answer ran
 * PURPOSE  Shows a developer what was looked up. The queries go only to the development console.
 * SCOPE    cliSearches and apiSearches for the providers, routeUsage for callers, createSearchLog for the answer lane
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { isPositiveCount, isRecord } from "#main/shared/values.ts";
import type { AnswerUsage, LookupItem, UsageReport } from "./types.ts";

/** Maximum length of a logged query or URL. */
const CLIP_CHARS = 200;
const DEFAULT_MAX = 50;

/** Each tool, and the field that says what was looked up. */
const CLI_LOOKUP_FIELD = new Map([
  ["WebSearch", "query"],
  ["WebFetch", "url"],
] as const);
const API_LOOKUP_FIELD = new Map([
  ["web_search", "query"],
  ["web_fetch", "url"],
] as const);

export interface SearchEntry {
  /** Epoch milliseconds. */
  at: number;
  feature: string;
  turnId: string | null;
  /** "done", or what ended the answer. */
  outcome: string;
  count: number;
  items: LookupItem[];
}

/** Extracts lookups from one coding tool event. `seen`: blocks already reported in this turn. */
export function cliSearches(event: unknown, seen?: Set<string>): LookupItem[] {
  if (!isRecord(event) || event["type"] !== "assistant") return [];
  return lookupsIn(event["message"], "tool_use", CLI_LOOKUP_FIELD, (id) => {
    if (!seen || typeof id !== "string" || !id) return true;
    const isNew = !seen.has(id);
    seen.add(id);
    return isNew;
  });
}

/** Extracts lookups from a Messages API message, or from a record with one of its blocks. */
export function apiSearches(message: unknown): LookupItem[] {
  return lookupsIn(message, "server_tool_use", API_LOOKUP_FIELD, () => true);
}

function lookupsIn(
  message: unknown,
  type: string,
  tools: ReadonlyMap<string, "query" | "url">,
  isNew: (id: unknown) => boolean,
): LookupItem[] {
  const blocks = isRecord(message) && Array.isArray(message["content"]) ? message["content"] : [];
  return blocks.flatMap((block): LookupItem[] => {
    if (!isRecord(block) || block["type"] !== type) return [];
    const { name, id, input } = block;
    const field = typeof name === "string" ? tools.get(name) : undefined;
    if (typeof name !== "string" || !field || !isNew(id)) return [];
    const said = clip(isRecord(input) ? input[field] : "");
    return [field === "url" ? { tool: name, url: said } : { tool: name, query: said }];
  });
}

/** Hands a report to the callback of its kind. */
export function routeUsage(
  report: UsageReport,
  to: { searches?: (items: LookupItem[]) => void; usage?: (usage: AnswerUsage) => void },
): "searches" | "usage" {
  if ("searches" in report) {
    to.searches?.(report.searches);
    return "searches";
  }
  to.usage?.(report);
  return "usage";
}

export interface SearchLog {
  record(answer: {
    feature?: string;
    turnId?: string | null;
    searches?: readonly unknown[];
    outcome?: string;
    at?: number;
  }): SearchEntry;
  /** The last ones, oldest first. */
  recent(count?: number): SearchEntry[];
  readonly size: number;
}

export function createSearchLog({ max }: { max?: number } = {}): SearchLog {
  const room = isPositiveCount(max) ? max : DEFAULT_MAX;
  const entries: SearchEntry[] = [];
  return {
    record({ feature, turnId = null, searches = [], outcome, at = Date.now() }) {
      const items = searches.flatMap(clean);
      const entry = {
        at,
        feature: clip(feature) || "-",
        turnId: turnId === null ? null : clip(turnId),
        outcome: clip(outcome) || "done",
        count: items.length,
        items,
      };
      entries.push(entry);
      if (entries.length > room) entries.shift();
      return entry;
    },
    recent: (count) => entries.slice(-(isPositiveCount(count) ? count : room)),
    get size() {
      return entries.length;
    },
  };
}

export function formatSearchEntry(entry: Partial<SearchEntry>): string {
  const { feature, outcome, items = [] } = entry;
  const told = items.map((it) => ("url" in it ? it.url : JSON.stringify(it.query)));
  return [
    `feature=${feature || "-"} n=${items.length}`,
    ...(outcome && outcome !== "done" ? [`outcome=${outcome}`] : []),
    ...(told.length ? [`queries=${told.join(" | ")}`] : []),
  ].join(" ");
}

function clean(item: unknown): LookupItem[] {
  if (!isRecord(item)) return [];
  const tool = clip(item["tool"]);
  if (!tool) return [];
  const { url, query } = item;
  return [typeof url === "string" ? { tool, url: clip(url) } : { tool, query: clip(query) }];
}

function clip(value: unknown): string {
  return typeof value === "string" ? cutText(value.replace(/\s+/g, " ").trim(), CLIP_CHARS) : "";
}
