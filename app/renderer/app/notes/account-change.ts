/**
 * NAME     account-change: empties the Notes page when another account is signed in
 * PURPOSE  No word of one account is shown, or saved, under another.
 * SCOPE    startAccountChange
 */
import { field } from "../elements.ts";
import { forgetConversation } from "../exchanges.ts";
import { dropChanges } from "./saved/autosave.ts";
import { emptyPanes } from "./discussion.ts";
import { dropKeptPanes, readKeptPanes } from "./saved/kept-panes.ts";
import { ntSetExchanges } from "./saved/record-parts.ts";
import { replaceNtSessions } from "./saved/sessions-list.ts";
import { forgetRefused, holdDiscussion } from "./saved/saving.ts";
import { ntHideConsent } from "./screen.ts";
import { forgetDeleted } from "./saved/undo-delete.ts";
import { notes } from "./state.ts";

/** What was asked or searched for here would otherwise wait for the next user. */
const TYPED_INTO = ["meeting-qa-input", "nt-find"];

export function startAccountChange(): void {
  const { ov } = window;
  ov.on("auth:changed", ({ epoch }) => {
    if (epoch === notes.acctEpoch) return;
    notes.acctEpoch = epoch;
    ntAccountChanged();
  });
  ov.sessionEpoch().then(
    (epoch) => (notes.acctEpoch ??= epoch),
    () => {}, // the next change of account tells it
  );
}

function ntAccountChanged(): void {
  dropChanges();
  forgetRefused();
  forgetDeleted();
  dropKeptPanes();
  ntHideConsent();
  notes.held.isDropped = true;
  forgetConversation();
  ntSetExchanges([]);
  emptyPanes();
  for (const id of TYPED_INTO) field(id).value = "";
  holdDiscussion();
  replaceNtSessions();
  void readKeptPanes();
}
