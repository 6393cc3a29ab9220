/**
 * NAME     delete: connects the Delete account flow to the running app
 * PURPOSE  Asks for confirmation on a card, and deletes only the account that confirmed.
 * SCOPE    createDeleteDesk, for account/wire-delete.ts.
 */
import type { AccountAnswer, DeleteAccountAnswer } from "#bridge/types/account.ts";
import type { ShownCard } from "#main/overlay/card-desk/contract.ts";
import { wordPlatform } from "#main/platform/word-platform.ts";
import {
  createAccountDelete,
  type DeletableAccount,
  type QuestionCard,
} from "#main/services/auth/account-delete/index.ts";
import {
  clearMark,
  type DeleteMark,
  readMark,
  writeMark,
} from "#main/services/auth/account-delete/mark.ts";
import { createCloseGate, deleteOffered } from "#main/services/auth/account-delete/offer.ts";
import { RESULT_CARDS } from "#main/services/auth/account-delete/words.ts";
import { gatewayConfig } from "#main/services/gateway/config.ts";
import { createConnectorRelay } from "#main/services/gateway/connector-relay.ts";
import { keyFor } from "#main/services/settings/namespaces.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import type { RootWith } from "../core/contract.ts";

export interface DeleteDesk {
  deleteOffered(): boolean;
  startAccountDelete(): DeleteAccountAnswer;
  /** Completes a deletion that a quit interrupted, once its cards can be seen. */
  resume(mark: DeleteMark): Promise<void>;
  /** The user has signed in. That account is not deleted without a new yes, so tells of one that was not finished. */
  dropUnfinished(): void;
  noteUsage(usage: AccountAnswer): void;
  /** Answers a pending confirmation with no. */
  dropAsk(): void;
}

const OWNER = "account-delete";
/** An unanswered confirmation expires after this long. */
const ASK_MS = 180_000;
/** An error card stays long enough to copy the support address from it. */
const RESULT_MS = 60_000;
const ICONS = {
  progress: "hourglass",
  done: "checkmark.circle",
  error: "exclamationmark.triangle",
} as const;

export type DeleteDeps = RootWith<"settings" | "cards" | "account">;

export function createDeleteDesk(root: DeleteDeps): DeleteDesk {
  const { clock, cards, account, dataFolder, send } = root;
  const closeGate = createCloseGate();
  let dropAsk = () => {};
  let told: ShownCard | null = null;
  const home = new Promise<void>((shown) => root.onStartup("home", shown));

  function _askDeleteCard(card: QuestionCard): Promise<string | null> {
    dropAsk();
    if (!cards.canAnswer()) {
      const message = "I couldn’t show the card, so nothing was deleted.";
      send("notice", { message, kind: "error" });
      return Promise.resolve(null);
    }
    return new Promise((answer) => {
      const shown = cards.ask({
        owner: OWNER,
        rank: "question",
        card: { ...card, icon: "questionmark.circle" },
      });
      const endWait = clock.after(ASK_MS, shown.close);
      dropAsk = shown.close;
      shown
        .onCovered(shown.close) // a yes is not asked for twice
        .onAnswered(({ id }) => answer(id))
        .onGone(() => {
          endWait();
          answer(null);
        });
    });
  }

  function tell(text: string, kind: keyof typeof ICONS): void {
    const timeoutMs = kind === "error" ? RESULT_MS : 0;
    told?.close();
    const card = { text, icon: ICONS[kind], kind, timeoutMs };
    told = cards.ask({ owner: OWNER, rank: "notice", card });
  }

  const flow = createAccountDelete({
    clock,
    platform: wordPlatform(),
    ask: _askDeleteCard,
    tell,
    mark: {
      write: (key) => void writeMark(dataFolder, key, clock.now()),
      clear: () => clearMark(dataFolder),
    },
    restart: () => root.restart(),
  });

  return {
    deleteOffered() {
      // The mark names the account's folder. Without a folder, a deletion could not be resumed after a quit.
      if (account.folder.paused()) return false;
      const { channel } = gatewayConfig();
      return deleteOffered({ packaged: isRealPackaged(), channel, closes: closeGate.yes() });
    },
    startAccountDelete() {
      if (flow.busy()) return { ok: false, reason: "busy" };
      if (root.status.inMeeting()) return { ok: false, reason: "notes_running" };
      void flow.start(async () => {
        await account.folder.sync();
        const key = account.key();
        return key ? deletable(root, key) : null;
      });
      return { ok: true, started: true };
    },
    async resume({ ns }) {
      await home;
      await flow.resume(deletable(root, ns));
    },
    dropUnfinished() {
      if (flow.busy() || !readMark(dataFolder)) return;
      clearMark(dataFolder);
      tell(RESULT_CARDS.failed, "error");
    },
    noteUsage: (usage) => void closeGate.hear(usage),
    dropAsk: () => dropAsk(),
  };
}

/** The account that owns this folder, bound to the current session. */
function deletable({ account }: DeleteDeps, key: string): DeletableAccount {
  const { auth } = account;
  const session = auth.epoch();
  const stands = () => auth.epoch() === session;
  const isTheOne = (id: string) => {
    const named = account.folder.secret();
    return named.ok && keyFor(named.secret, id) === key;
  };
  return {
    key,
    stands,
    requestDeletion: () => auth.deleteAccount(isTheOne),
    async disconnect() {
      const { connectors } = account.parts;
      // Not by the account's folder: if the gateway ended the session, that has been left already.
      if (!connectors || !stands()) return async () => {};
      const ids = connectors.disconnectAll();
      const relay = createConnectorRelay(await auth.gatewayHeld());
      return () => connectors.revokeAll(ids, relay);
    },
    signOut: () => auth.signOut(),
  };
}
