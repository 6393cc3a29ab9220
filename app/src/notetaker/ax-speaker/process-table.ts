/**
 * NAME     process-table: finds the app that a process belongs to
 * PURPOSE  Call apps use the microphone from a helper process, which has no windows to read.
 * SCOPE    parseProcessTable and owningAppPid; pure
 */
export interface ProcessRow {
  pid: number;
  ppid: number;
  /** Path of its program. */
  path: string;
}

const ROW_RE = /^\s*(\d+)\s+(\d+)\s+(\S.*?)\s*$/;
const OUTER_APP_RE = /^.*?\.app(?=\/)/;
const STEPS_MAX = 12;

export function parseProcessTable(text: string): ProcessRow[] {
  return text.split("\n").flatMap((line) => {
    const [, pid, ppid, path = ""] = ROW_RE.exec(line) ?? [];
    return path ? [{ pid: Number(pid), ppid: Number(ppid), path }] : [];
  });
}

export function owningAppPid(pid: number, table: readonly ProcessRow[]): number {
  const rows = new Map(table.map((row) => [row.pid, row]));
  const own = rows.get(pid);
  const root = own && OUTER_APP_RE.exec(own.path)?.[0];
  if (!root) return pid;
  const isAppItself = ({ path }: ProcessRow) => path.startsWith(`${root}/Contents/MacOS/`);
  let at: ProcessRow | undefined = own;
  for (let steps = 0; steps <= STEPS_MAX && at?.path.startsWith(`${root}/`); steps += 1) {
    if (isAppItself(at)) return at.pid;
    at = at.ppid === at.pid ? undefined : rows.get(at.ppid);
  }
  const [only, ...others] = table.filter(isAppItself);
  return only && others.length === 0 ? only.pid : pid;
}
