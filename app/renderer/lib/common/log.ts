/**
 * NAME     log: tagged, redacted console lines for pages
 * PURPOSE  Every line names its component, and none carries a credential.
 * SCOPE    Exports createLog and noAnswerIn for pages, and the formatting that `shared/log.ts` uses in the main process.
 * NOTES    Redaction cannot recognise the user's own words: never pass them in.
 */
import { redactLogLine } from "./redact-text.ts";

export type LogLine = (message: string, ...details: unknown[]) => void;

export interface Log {
  error: LogLine;
  warn: LogLine;
  info: LogLine;
  /** For lines written on every turn or frame. Hidden unless a developer asks for them. */
  debug: LogLine;
}

const MAX_CAUSES = 3;

/** Debug lines appear at the "Verbose" level of the developer tools. */
export function createLog(tag: string): Log {
  return {
    error: (...parts) => console.error(formatLogLine(tag, parts)),
    warn: (...parts) => console.warn(formatLogLine(tag, parts)),
    info: (...parts) => console.log(formatLogLine(tag, parts)),
    debug: (...parts) => console.debug(formatLogLine(tag, parts)),
  };
}

/** For the `catch` of a request: logs the failure, and gives null for the answer. */
export function noAnswerIn(log: Pick<Log, "warn">): (error: unknown) => null {
  return (error) => {
    log.warn("no answer:", error);
    return null;
  };
}

/** Never throws: it is called from `catch` blocks, with whatever was thrown. */
function formatLogLine(tag: string, parts: readonly unknown[]): string {
  return redactLogLine(`[${tag}] ${parts.map((part) => describe(part)).join(" ")}`);
}

function describe(value: unknown, causesLeft = MAX_CAUSES): string {
  try {
    if (typeof value === "string") return value;
    if (!(value instanceof Error)) return JSON.stringify(value) ?? typeof value;
    const text = value.stack || `${value.name}: ${value.message}`;
    if (value.cause === undefined || causesLeft === 0) return text;
    return `${text}\ncaused by ${describe(value.cause, causesLeft - 1)}`;
  } catch {
    return "[unprintable]";
  }
}
