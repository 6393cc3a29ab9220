/**
 * NAME     run-report: tells the main window of every run of the agent
 * PURPOSE  Team Moxel's office shows each run as a task, wherever the user asked for it.
 * SCOPE    Exports reportRuns.
 */
import type { AgentRun } from "#bridge/types/agent-run.ts";
import type { Send } from "#main/app/channel-registry.ts";
import type { ExecSessions } from "../exec-session/index.ts";
import type { ExecSession, SessionStatus } from "../exec-session/session.ts";

const ENDS: Readonly<Record<SessionStatus, AgentRun["end"]>> = {
  pending: null,
  running: null,
  done: "done",
  failed: "failed",
  vetoed: "stopped",
};

export function reportRuns(sessions: Pick<ExecSessions, "onStart">, send: Send): void {
  sessions.onStart((session) => {
    if (!session.title) return;
    let last = "";
    const report = () => {
      const run = runOf(session);
      const said = JSON.stringify(run);
      if (said === last) return;
      last = said;
      send("agent:run", run);
    };
    report();
    session.subscribe(report);
  });
}

function runOf({ id, title, plan, tape, status }: ExecSession): AgentRun {
  const done = tape.filter((row) => row.status === "done").length;
  return { id, title, steps: plan.length, done, end: ENDS[status] };
}
