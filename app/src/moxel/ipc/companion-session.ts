/**
 * NAME     companion-session: channels of guided walkthroughs and of workflows across apps
 * PURPOSE  The main window starts, steers and ends them.
 * SCOPE    registerCompanionSessionIpc
 * NOTES    A call without a session id means the active session. An invalid observation is treated
 *          as none.
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import type { CompanionSession, SessionRegistry } from "../walkthrough/index.ts";
import type {
  CrossAppWorkflow,
  Directive,
  WorkflowObservation,
  Workflows,
} from "../walkthrough/cross-app-workflow.ts";
import { field, refused } from "./requests.ts";

const GOAL_MAX = 2000;

interface Deps extends Pick<SessionRegistry, "getSession" | "listSessions"> {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  start: (goal: string) => Promise<CompanionSession>;
  /** Returns the active session. */
  live: () => CompanionSession | null;
  workflows: Workflows;
  observe: () => Promise<WorkflowObservation | null>;
  paint: (workflow: CrossAppWorkflow, directive: Directive) => void;
  /** Removes the workflow's row if it is the one showing. */
  hide: (workflow: CrossAppWorkflow) => void;
}

export function registerCompanionSessionIpc(deps: Deps): void {
  const { channels, fromTrustedFrame: check, workflows } = deps;

  channels.handle("moxel:session:start", check, async (_event, asked) => {
    // Trimmed before cutting, so leading blanks do not use up the limit, and a goal of blanks
    // alone is refused before a session is started.
    const goal = cutText(field(asked, "goal").trim(), GOAL_MAX);
    if (!goal) return refused("no-goal");
    return { ok: true, session: (await deps.start(goal)).toJSON() };
  });
  channels.handle("moxel:session:list", check, () => ({
    ok: true,
    sessions: deps.listSessions().map((session) => session.toJSON()),
  }));

  // Wraps one action on a session as a handler. The action is awaited before the session is
  // serialized, so the reply shows the state after it. An id that is given but unknown is refused
  // and does not fall back to the active session, which would steer the wrong one.
  const steer =
    (act: (session: CompanionSession) => unknown) => async (_event: unknown, asked?: unknown) => {
      const id = field(asked, "sessionId");
      const session = id ? deps.getSession(id) : deps.live();
      if (!session) return refused("no-session");
      await act(session);
      return { ok: true, session: session.toJSON() };
    };
  channels.handle(
    "moxel:session:undo",
    check,
    steer((session) => session.goBack()),
  );
  channels.handle(
    "moxel:session:end",
    check,
    steer((session) => session.end("user-ended")),
  );
  channels.handle(
    "moxel:session:pause",
    check,
    steer((session) => session.pause()),
  );
  channels.handle(
    "moxel:session:resume",
    check,
    steer((session) => session.resume()),
  );

  // ---- workflows ------------------------------------------------------------------------------------------------------

  channels.handle("moxel:workflow-start", check, (_event, definition) => {
    const workflow = workflows.startWorkflow(definition);
    return { ok: true, workflow: workflow.toJSON() };
  });
  // Accepts the id bare or as a field of an object. Without one it takes the last workflow listed;
  // an unknown id is refused.
  const withWorkflow =
    (act: (workflow: CrossAppWorkflow) => object | Promise<object>) =>
    (_event: unknown, asked?: unknown) => {
      const id = toText(isRecord(asked) ? asked["id"] : asked);
      const workflow = id ? workflows.getWorkflow(id) : (workflows.listWorkflows().at(-1) ?? null);
      return workflow ? act(workflow) : refused("no-workflow");
    };
  // Callers compute the directive in the argument list, so the workflow has already advanced when
  // it is painted and serialized here.
  const show = (workflow: CrossAppWorkflow, directive: Directive) => {
    deps.paint(workflow, directive);
    return { ok: true, directive, workflow: workflow.toJSON() };
  };
  channels.handle(
    "moxel:workflow-observe",
    check,
    withWorkflow(async (workflow) => {
      const seen = await deps.observe();
      // Reading the screen takes time, and the workflow may have been ended meanwhile. Comparing
      // the object, not just the id, also catches another workflow registered under the same id.
      // Without this check, the row of an ended workflow would be painted again.
      const wasEnded = workflows.getWorkflow(workflow.id) !== workflow;
      if (wasEnded) return refused("no-workflow");
      // A failed reading is not passed to the workflow, so it stays at its step and the page can
      // ask again.
      return seen ? show(workflow, workflow.observe(seen)) : refused("unreadable");
    }),
  );
  channels.handle(
    "moxel:workflow-confirm",
    check,
    withWorkflow((workflow) => show(workflow, workflow.confirm())),
  );
  channels.handle(
    "moxel:workflow-state",
    check,
    withWorkflow((workflow) => ({ ok: true, workflow: workflow.toJSON() })),
  );
  channels.handle(
    "moxel:workflow-end",
    check,
    withWorkflow((workflow) => {
      // The row is taken down while the workflow is still registered; `ok` then tells whether
      // ending it succeeded.
      deps.hide(workflow);
      return { ok: workflows.endWorkflow(workflow.id) };
    }),
  );
}
