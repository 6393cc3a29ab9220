/**
 * NAME     secure-holder: which process holds secure keyboard entry
 * PURPOSE  Nothing may be typed while a password is being entered.
 * SCOPE    secureHolderPid reads what `ioreg` prints of the users on the console
 */

/** Returns null when no process holds it, or the text does not say. */
export function secureHolderPid(text: string): number | null {
  const session = consoleSessions(text).find((one) => /"kCGSSessionOnConsoleKey"=Yes\b/.test(one));
  const pid = Number(/"kCGSSessionSecureInputPID"=(\d+)/.exec(session ?? "")?.[1]);
  return Number.isSafeInteger(pid) && pid > 0 ? pid : null;
}

/**
 * Splits out the dictionaries of `"IOConsoleUsers" = ({…},{…})`. They contain quoted user names,
 * which may hold any character.
 */
function consoleSessions(text: string): string[] {
  const list = /"IOConsoleUsers" = \(/.exec(text);
  if (!list) return [];
  const sessions: string[] = [];
  let depth = 0;
  let start = 0;
  const marks = /"(?:\\.|[^"\\])*"|[{})]/gs;
  marks.lastIndex = list.index + list[0].length;
  for (let mark = marks.exec(text); mark; mark = marks.exec(text)) {
    if (mark[0] === "{") {
      if (depth === 0) start = mark.index;
      depth += 1;
    } else if (mark[0] === "}") {
      depth -= 1;
      if (depth === 0) sessions.push(text.slice(start, marks.lastIndex));
    } else if (mark[0] === ")" && depth === 0) break;
  }
  return sessions;
}
