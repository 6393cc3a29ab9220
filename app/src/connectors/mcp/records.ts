/**
 * NAME     records: the file of the tool servers that the user added
 * PURPOSE  A damaged file is moved aside and an unreadable one is never saved over, so no connector is lost.
 * SCOPE    createRecordsFile, toTool, cleanApps, for registry.ts
 */
import { renameSync } from "node:fs";
import type { ToolEffect } from "#bridge/types/connectors.ts";
import { readTextIfExists, writeFileAtomicSync } from "#main/shared/files.ts";
import { createLog } from "#main/shared/log.ts";
import {
  isNumber,
  isRecord,
  parseRecord,
  toText,
  type UnknownRecord,
} from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { type MarkedTool, toolEffect } from "./tool-effect.ts";

const log = createLog("connectors");

export interface ConnectorRecord {
  readonly id: string;
  name: string;
  readonly url: string;
  /** Bundle ids and web hosts, in lower case. */
  apps: readonly string[];
  readonly addedAt: number;
  tools: readonly ToolRecord[];
  listedAt: number | null;
  server: { readonly name: string; readonly version: string } | null;
  disconnectedAt?: number;
}

export interface ToolRecord extends MarkedTool {
  readonly title: string;
  readonly inputSchema: UnknownRecord;
  readonly effect: ToolEffect;
}

export const ID = /^c_[0-9a-f]{12}$/;
export const NAME_MAX = 80;
const VERSION = 1;
const [APPS_MAX, TOOLS_MAX] = [20, 200];
const [TITLE_MAX, DESCRIPTION_MAX, SERVER_VERSION_MAX] = [120, 2000, 40];
const APP_KEY = /^[a-z0-9._-]{1,200}$/;

export interface RecordsFile {
  /** Throws if the file cannot be read now. */
  read(): ConnectorRecord[];
  write(records: readonly ConnectorRecord[]): void;
}

export function createRecordsFile(path: string): RecordsFile {
  return {
    read() {
      const text = readTextIfExists(path);
      if (text === null) return [];
      const saved = parseRecord(text);
      const list: unknown = saved?.["v"] === VERSION ? saved["connectors"] : null;
      if (Array.isArray(list)) return list.flatMap(toRecord);
      renameSync(path, `${path}.damaged-${Date.now()}`);
      log.warn("the list of connectors is damaged and was moved aside");
      return [];
    },
    write: (records) =>
      writeFileAtomicSync(path, JSON.stringify({ v: VERSION, connectors: records })),
  };
}

function toRecord(value: unknown): ConnectorRecord[] {
  if (!isRecord(value) || !ID.test(toText(value["id"]))) return [];
  const { addedAt, listedAt, disconnectedAt } = value;
  return [
    {
      id: toText(value["id"]),
      name: toText(value["name"]),
      url: toText(value["url"]),
      apps: cleanApps(value["apps"]),
      addedAt: isNumber(addedAt) ? addedAt : 0,
      tools: toTools(value["tools"]),
      listedAt: isNumber(listedAt) ? listedAt : null,
      server: toServer(value["server"]),
      // Any mark keeps it disconnected.
      ...(disconnectedAt !== undefined && {
        disconnectedAt: isNumber(disconnectedAt) ? disconnectedAt : 0,
      }),
    },
  ];
}

export function cleanApps(value: unknown): string[] {
  const keys = (Array.isArray(value) ? value : []).map((key) => toText(key).trim().toLowerCase());
  return [...new Set(keys.filter((key) => APP_KEY.test(key)))].slice(0, APPS_MAX);
}

/** Reads what the gateway or the file says of a server's tools. A tool reads only if this side agrees. */
export function toTools(value: unknown): ToolRecord[] {
  return (Array.isArray(value) ? value : []).filter(isRecord).slice(0, TOOLS_MAX).map(toTool);
}

function toTool(value: UnknownRecord): ToolRecord {
  const { inputSchema } = value;
  const marked = {
    name: toText(value["name"]),
    description: cutText(toText(value["description"]), DESCRIPTION_MAX),
    readOnly: value["readOnly"] === true,
    destructive: value["destructive"] === true,
  };
  const isRead = value["effect"] === "read" && toolEffect(marked).effect === "read";
  return {
    ...marked,
    title: cutText(toText(value["title"]), TITLE_MAX),
    inputSchema: isRecord(inputSchema) ? inputSchema : { type: "object" },
    effect: isRead ? "read" : "write",
  };
}

export function toServer(value: unknown): ConnectorRecord["server"] {
  if (!isRecord(value)) return null;
  return {
    name: cutText(toText(value["name"]), NAME_MAX),
    version: cutText(toText(value["version"]), SERVER_VERSION_MAX),
  };
}
