/**
 * NAME     entry: decides when the Edit Studio's window opens, and on which edit
 * PURPOSE  Opening starts nothing. A new delivery never takes the place of another edit in the open window.
 * SCOPE    createStudioEntry
 */
import type { EditingLane } from "#main/editing/lane/index.ts";
import { attempt } from "#main/shared/errors.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import type { StudioSession } from "./session/index.ts";
import type { StudioWindow } from "./window.ts";

type Opened = { ok: true } | { ok: false; why: string };

export interface StudioEntry {
  /** Opens a plan that waits for its yes. */
  open(runId: string): Promise<Opened>;
  /** Opens an edit that was made. */
  openEditor(runId: string): Promise<Opened>;
  /** Resolves to null when the event opens nothing. */
  onLaneEvent(event: { type: string; runId: string } & UnknownRecord): Promise<Opened | null>;
  /** Takes the taps on the lane's cards. */
  cardAction(id: string): Promise<boolean>;
}

export function createStudioEntry(deps: {
  lane: Pick<EditingLane, "frontCard" | "cardAction" | "status" | "editShown">;
  session: Pick<StudioSession, "open" | "openEditor" | "runId" | "mode" | "concerns" | "following">;
  window: Pick<StudioWindow, "open" | "isOpen" | "reload" | "changed">;
  /** The user's settings allow the Studio now. */
  enabled: () => boolean;
}): StudioEntry {
  const { lane, session, window, enabled } = deps;
  const OFF = { ok: false, why: "off" } as const;
  const isOn = () => attempt(enabled) === true;

  /** The edits that are being opened. A second tap joins the first: opening anew would reload the page under the user. */
  const opening = new Map<string, Promise<Opened>>();

  function once(what: string, start: () => Promise<Opened>): Promise<Opened> {
    const running = opening.get(what) ?? start().finally(() => opening.delete(what));
    opening.set(what, running);
    return running;
  }

  /** A page that shows another edit reads the new one afresh. */
  function show(isAsked = true): Opened {
    if (window.isOpen()) window.reload();
    window.open({ isAsked });
    return { ok: true };
  }

  async function open(runId: string): Promise<Opened> {
    if (!isOn()) return OFF;
    if (window.isOpen() && session.mode() === "plan" && session.runId() === runId) {
      window.open(); // reading it again would lose choices that aren't priced yet
      return { ok: true };
    }
    return once(`plan ${runId}`, async () => {
      const answer = await session.open(runId);
      return answer.ok ? show() : { ok: false, why: answer.why };
    });
  }

  /** `isAsked`: by a click or a word of the user's. They may be writing elsewhere when an edit is finished. */
  async function openEditor(runId: string, isAsked = true): Promise<Opened> {
    if (!isOn()) return OFF;
    return once(`edit ${runId}`, async () => {
      const isVersion = session.mode() === "editor" && !showsAnother(runId);
      const answer = await session.openEditor(runId);
      if (!answer.ok) return { ok: false, why: answer.why };
      lane.editShown(runId);
      if (!isVersion || !window.isOpen()) return show(isAsked);
      window.changed(); // a new load would take the page, and what is being typed, from under the user
      window.open({ isAsked });
      return { ok: true };
    });
  }

  function showsAnother(runId: string): boolean {
    const shown = session.runId();
    if (shown === null || shown === runId) return false;
    const job = lane.status(shown)?.["jobId"];
    return !job || job !== lane.status(runId)?.["jobId"];
  }

  return {
    open,
    openEditor: (runId) => openEditor(runId),
    async onLaneEvent({ type, runId, editor }) {
      if (type === "state" && session.concerns(runId)) window.changed();
      const isDelivery = type === "delivered" && editor === true;
      const isAsked = type === "open-editor";
      if (!isDelivery && !isAsked) return null;
      if (isAsked && session.following()) return null; // an Undo opens its version itself
      if (isDelivery && (session.mode() === "plan" || showsAnother(runId))) return null;
      return openEditor(runId, isAsked);
    },
    async cardAction(id) {
      const card = id === "video-change" ? lane.frontCard() : null;
      if (card?.kind === "plan" && (await open(card.runId)).ok) {
        return true; // the plan still waits for its yes, and its card comes back when the window closes
      }
      const answer = lane.cardAction(id);
      window.changed(); // a yes counts before the job has started
      return answer;
    },
  };
}
