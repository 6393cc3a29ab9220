/**
 * NAME     transcript.bench: what one more line costs in the transcript of a long meeting
 * PURPOSE  Two hours of conversation are 6,000 lines. A new one must not cost a frame.
 * SCOPE    npx vitest bench --project chromium dev/bench/transcript
 * NOTES    The times include the page's layout.
 */
import { bench, describe } from "vitest";
import type { TranscriptTurn } from "#bridge/types/notes.ts";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "#page/app/settings.css";
import "#page/app/notes/notes.css";
import { byId, field } from "#page/app/elements.ts";
import { notes } from "#page/app/notes/state.ts";
import { ntAppendTurn, renderNtTranscript } from "#page/app/notes/transcript.ts";
import { pageState } from "#page/app/page-state.ts";

const TURNS = 6_000;
const WORDS = "We could keep last year’s paper and still be back under twelve thousand. ";

function turnAt(ts: number): TranscriptTurn {
  const isOwn = ts % 3 === 0;
  return {
    channel: isOwn ? "you" : "them",
    speaker: isOwn ? "You" : `Speaker ${1 + (ts % 5)}`,
    ts,
    startedAt: ts,
    text: WORDS.repeat(1 + (ts % 4)),
  };
}

document.body.className = "ot";
const heard = Array.from({ length: TURNS }, (_, ts) => turnAt(ts));
openMainWindow({ ov: { ntTranscriptGet: async () => heard } });
pageState.windowOpen = true;
byId("settings").style.height = "640px";
byId("set-body").parentElement?.setAttribute("data-shown", "notes");
notes.sessionTurns = heard;
for (const id of ["page-notes", "nt-transcript"]) byId(id).hidden = false;
await renderNtTranscript();

let next = TURNS;
function addLine(): void {
  ntAppendTurn(turnAt(next++));
  byId("nt-transcript").lastElementChild?.getBoundingClientRect();
}

describe("one more line after 6,000, within 16 ms", () => {
  bench("the reader follows", addLine);
  bench("the reader is further up", () => {
    byId("nt-transcript").scrollTop = 0;
    addLine();
  });
  bench("with a find", () => {
    field("nt-find").value = "paper twelve";
    addLine();
  });
});

describe("the whole conversation", () => {
  bench("shown at once, within 1 s", async () => {
    await renderNtTranscript();
    byId("nt-transcript").lastElementChild?.getBoundingClientRect();
  });
});
