/**
 * NAME     auth: the account channels of the main window
 * PURPOSE  Pages can sign in and out and read usage without ever seeing a token.
 * SCOPE    registerAuthIpc (once at start), profileName.
 * NOTES    Any other frame gets the signed-out response. A hook that throws does not fail the channel.
 */
import type { DeleteAccountAnswer, SignInAnswer } from "#bridge/types/account.ts";
import type { ChannelRegistry, PageEvent, SenderCheck } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { AccountSession } from "../session.ts";
import type { UpdateEmails } from "../update-emails.ts";

const log = createLog("auth");

const MAX_ADDRESS = 320;
const MAX_CODE = 16;

/** Part of the settings. */
interface Profile {
  account?: { firstName?: string; lastName?: string };
  userName?: string;
}

export interface AuthIpcDeps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  auth: AccountSession;
  profile: () => Profile | null;
  /** Awaited before sign-in responds, so that the page reads the account's own settings. */
  onSignedIn: (answer: { ok: true; email: string | null }) => unknown;
  onRefused: (answer: { ok: false; error: string }) => unknown;
  /** Awaited while the session is still valid. Must bound its own wait. */
  onSignedOut: () => unknown;
  canSignOut: () => { ok: boolean; error?: string };
  deleteOffered: () => boolean;
  /** Starts Delete account's cards. */
  deleteAccount: () => DeleteAccountAnswer | Promise<DeleteAccountAnswer>;
  updateEmails: Pick<UpdateEmails, "choose">;
}

export function registerAuthIpc(deps: AuthIpcDeps): void {
  const { channels, fromTrustedFrame, auth } = deps;

  const isDeleteOffered = () => attempt(deps.deleteOffered) === true;

  async function settle(answer: SignInAnswer): Promise<SignInAnswer> {
    try {
      await (answer.ok ? deps.onSignedIn(answer) : deps.onRefused(answer));
    } catch (error) {
      log.error("the sign-in hook failed:", error);
    }
    return answer;
  }

  channels.handle(
    "auth:status",
    fromTrustedFrame,
    () => {
      const status = auth.status();
      if (!status.signedIn) return status;
      const name = attempt(() => profileName(deps.profile() ?? {}));
      return { ...status, ...(name && { name }), ...(isDeleteOffered() && { canDelete: true }) };
    },
    { signedIn: false },
  );

  channels.handle(
    "auth:availability",
    fromTrustedFrame,
    () => auth.availability().catch(() => ({ available: null })),
    { available: null },
  );

  channels.handle("auth:sign-in", fromTrustedFrame, async (event) =>
    settle(await auth.signIn((pending) => tellPage(event, pending))),
  );
  channels.handle("auth:cancel-sign-in", fromTrustedFrame, () => auth.cancelSignIn());

  channels.handle("auth:email-start", fromTrustedFrame, (_event, address) =>
    auth.emailStart(textOf(address, MAX_ADDRESS)),
  );
  channels.handle("auth:email-verify", fromTrustedFrame, async (_event, address, code) =>
    settle(await auth.emailVerify(textOf(address, MAX_ADDRESS), textOf(code, MAX_CODE))),
  );

  channels.handle("auth:sign-out", fromTrustedFrame, async () => {
    const may = attempt(deps.canSignOut) ?? { ok: true }; // If the check throws, allow the sign-out.
    if (!may.ok) return { ok: false, error: may.error || "refused" };
    try {
      await deps.onSignedOut();
    } catch (error) {
      log.error("the sign-out hook failed:", error);
    }
    return auth.signOut();
  });

  channels.handle("auth:update-emails", fromTrustedFrame, async (_event, on) => {
    const refused = (error: string) => ({ ok: false, sent: false, error }) as const;
    if (!auth.status().signedIn) return refused("signed_out");
    return deps.updateEmails.choose(on !== false).catch(() => refused("failed"));
  });

  channels.handle("auth:delete-account", fromTrustedFrame, async () => {
    const refused = (reason: string) => ({ ok: false, reason }) as const;
    if (!isDeleteOffered()) return refused("not-offered");
    if (!auth.status().signedIn) return refused("signed-out");
    try {
      return await deps.deleteAccount();
    } catch {
      return refused("failed");
    }
  });

  channels.handle("auth:usage", fromTrustedFrame, () => auth.getUsage(), { ok: false });
}

/** Returns the name as the user entered it, or an empty string. */
export function profileName({ account = {}, userName = "" }: Profile): string {
  const full = [account.firstName, account.lastName].map((part) => part?.trim()).filter(Boolean);
  return full.join(" ") || userName.trim();
}

/** Sent only to the requesting page. The code lets the user verify that the browser page belongs to this sign-in. */
function tellPage({ sender }: PageEvent, pending: { confirmCode: string }): void {
  if (!sender.isDestroyed()) sender.send("auth:pending", pending);
}

function textOf(value: unknown, max: number): string {
  return typeof value === "string" ? value.slice(0, max) : "";
}
