/**
 * NAME     agent-run: how far one of the agent's runs has come
 * PURPOSE  The main window shows it as a task.
 * SCOPE    Types only, with no imports, since both pages and the main process use them.
 */
export interface AgentRun {
  id: string;
  /** What it does, in the user's words. */
  title: string;
  /** The number of planned steps. 0 if the run decides as it goes. */
  steps: number;
  done: number;
  /** Null while it runs. */
  end: "done" | "failed" | "stopped" | null;
}
