/**
 * NAME     brief-run: shows an unprompted answer in the main window while it is written
 * PURPOSE  Nothing opens before the reply has proved to be an answer, so a model that passes leaves no trace.
 * SCOPE    createBriefPane, and isRealReply for every reply of the live cues.
 */
import { passUndecided } from "#main/answer/gates/pass-hold.ts";
import type { Send } from "#main/app/channel-registry.ts";

const PASS_RE = /^\W*PASS\W*$/i;
/** Some models answer with a tool call or its JSON when they have nothing to say. */
const TOOL_CALL_RE = /^\s*(?:[{[]|```)/;

export function isRealReply(text: string): boolean {
  return text.trim() !== "" && !PASS_RE.test(text) && !TOOL_CALL_RE.test(text);
}

export interface BriefPane {
  readonly push: (token: string) => void;
  /** Ends the answer, if it was ever shown. A second call does nothing. */
  readonly end: (how?: { aborted: true }) => void;
}

/** `question`: what the far side asked; "" shows a label instead. */
export function createBriefPane(question: string, send: Send): BriefPane {
  let text = "";
  let state: "held" | "open" | "ended" = "held";
  return {
    push(token) {
      if (state === "ended") return;
      text += token;
      if (state === "open") return send("answer:token", { text: token });
      if (passUndecided(text) || !isRealReply(text)) return;
      state = "open";
      send("answer:start", { feature: "brief", userMoxel: question || null, unprompted: true });
      send("answer:token", { text });
    },
    end(how) {
      if (state === "open") send("answer:done", { text, ...how });
      state = "ended";
    },
  };
}
