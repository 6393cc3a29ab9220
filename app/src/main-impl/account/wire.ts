/**
 * NAME     wire: the signed-in account and what is metered for it
 * PURPOSE  one session serves every hosted lane; its folder and its preferences follow every sign-in and sign-out
 * SCOPE    services.auth, lanes, laneSessions, agentRuns; other domains set canSignOut, deleteOffered and deleteAccount
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import type { DeleteAccountAnswer } from "#bridge/types/account.ts";
import { registerAuthIpc } from "#main/services/auth/ipc/auth.ts";
import { type AccountSession, configureManagedAuth } from "#main/services/auth/session.ts";
import { createSessionStore } from "#main/services/auth/session-store.ts";
import { createUpdateEmails, markFile } from "#main/services/auth/update-emails.ts";
import { createHostAgentRuns, type HostAgentRuns } from "#main/services/gateway/agent-runs.ts";
import type { GatewayClient } from "#main/services/gateway/client.ts";
import { gatewayConfig } from "#main/services/gateway/config.ts";
import { createLaneSessions, type LaneSessions } from "#main/services/gateway/lane-sessions.ts";
import { createMeteredLanes, type MeteredLanes } from "#main/services/gateway/lanes.ts";
import { createPendingSettles } from "#main/services/gateway/pending-settles.ts";
import { onRegionHeld, regionTeller } from "#main/services/gateway/region.ts";
import { createGuardedFetch } from "#main/services/security/guarded-fetch.ts";
import { ACCOUNT_SCOPED_KEYS, PROFILE_FILE } from "#main/services/settings/account-part.ts";
import { type CloudPrefs, createCloudPrefs } from "#main/services/settings/cloud-prefs.ts";
import { isAccountKey } from "#main/services/settings/namespaces.ts";
import {
  createPrefsBaseline,
  dropBaseline,
  dropLostBaseline,
  FILE_NAME,
  SYNCED_MARK,
} from "#main/services/settings/prefs-baseline.ts";
import { SETTINGS_FILE } from "#main/services/settings/store.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import { _adoptCloudPrefs, _leaveAccountNamespace, accountKey } from "./switch.ts";
import { _tellRefusal } from "../answer/failure-telling.ts";
import { _tellUpdateCard } from "#main/answer/refusal-payload.ts";
import type { Root } from "../root.ts";
import type {} from "../models/wire.ts";

declare module "../state.ts" {
  interface Services {
    auth: AccountSession;
    /** The metered routes; null when signed out or not on the gateway. Ask at every use. */
    lanes: () => MeteredLanes | null;
    laneSessions: LaneSessions;
    agentRuns: HostAgentRuns;
    /** Sign Out waits while notes are being taken: {ok: false, error: "notes_running"}. */
    canSignOut: () => { ok: boolean; error?: string };
    deleteOffered: () => boolean;
    deleteAccount: () => DeleteAccountAnswer | Promise<DeleteAccountAnswer>;
  }
}

const TOO_OLD = "This version of Ottervale is too old to sign in. Update it to go on.";
const SESSION_FILE = "session.bin";
const SETTLES_FILE = "agent-settles.json";
const UPDATE_EMAILS_FILE = "update-emails.json";
/** What could not be done for want of a network is tried again this often. */
const CATCH_UP_MS = 60_000;

export function onLoad({ services, dataFolder }: Root): void {
  services.settingsSetAside = dropBaseline;
  // Before anybody saves: a first save would make a lost file look like one that the user emptied.
  dropLostBaseline(join(dataFolder, SETTINGS_FILE));
}

export async function onReady(root: Root): Promise<void> {
  const { shell, clock, services, dataFolder, send, state } = root;
  const dropLostProfile = () => {
    const folder = services.settings?.currentAccountDir();
    if (folder) dropLostBaseline(join(folder, PROFILE_FILE));
  };
  dropLostProfile(); // likewise: without a network it can take hours until the account is entered
  const auth = configureManagedAuth({
    config: gatewayConfig(),
    store: createSessionStore(join(dataFolder, SESSION_FILE), shell.safeStorage),
    fetch: createGuardedFetch(),
    openExternal: (address) => shell.shell.openExternal(address),
    clock,
    onEnded() {
      prefs.reset();
      _leaveAccountNamespace(root);
    },
    onUpdateRequired: (minClient) =>
      services.noteUpdateRequired?.({ code: "client_update_required", minClient }),
  });
  services.auth = auth;
  services.modelAccount = auth;
  services.accountId = () => auth.accountId();
  wireLanes(root, auth);

  const prefs = wirePrefs(root, auth);
  const updateEmails = createUpdateEmails({
    send: (on) => auth.setUpdateEmails(on),
    accountKey: () => accountKey(root),
    mark: markFile(join(dataFolder, UPDATE_EMAILS_FILE)),
    signedIn: () => auth.status().signedIn,
    clock,
  });

  /** Into the account's own folder, then its preferences; what it still owes goes out behind. */
  async function enter(): Promise<void> {
    if (!(await services.accountFolder?.sync())) return;
    dropLostProfile();
    void updateEmails.resume();
    void services.agentRuns?.flushPending();
    await prefs.pull();
  }

  registerAuthIpc({
    channels: root.channels,
    fromTrustedFrame: root.fromTrustedFrame,
    auth,
    profile: () => services.settings?.getSettings() ?? null,
    onSignedIn() {
      prefs.reset();
      return enter();
    },
    onRefused({ error }) {
      if (error !== "client_update_required") return; // the page says why
      _tellUpdateCard(TOO_OLD, { notchMode: state.notchMode, showCard: services.showCard });
    },
    onSignedOut: () => Promise.all([prefs.signOut(), services.laneSessions?.stopAll()]),
    canSignOut: () => services.canSignOut?.() ?? { ok: true },
    deleteOffered: () => services.deleteOffered?.() ?? false,
    deleteAccount: () => services.deleteAccount?.() ?? { ok: false, reason: "not-offered" },
    updateEmails,
  });

  const tellRegion = regionTeller({
    firstRun: () => state.firstRunPending,
    showHeldPage: () => send("auth:region-held"),
    say: (message) => send("notice", { message, kind: "info" }),
    now: () => clock.now(),
  });
  onRegionHeld(tellRegion);

  const mayPass = () => services.accountFolder?.paused() === "folder-refused";
  auth.onUsage(({ ok }) => void (ok && mayPass() && enter()));
  clock.every(CATCH_UP_MS, () => {
    if (!auth.status().signedIn) return;
    if (mayPass()) void enter();
    else void services.agentRuns?.flushPending();
  });

  if (auth.status().signedIn) return void enter();
  if (isAccountKey(services.settings?.currentAccountNamespace())) _leaveAccountNamespace(root);
  if (await signInAlone(auth)) void enter();
}

/** A development run may bring an address and the code that was mailed there, so that nobody has to sign in. */
async function signInAlone(auth: AccountSession): Promise<boolean> {
  const given = isRealPackaged() ? undefined : process.env["OTTERVALE_SIGN_IN"];
  const [address, code] = given?.split(" ") ?? [];
  if (!address || !code) return false;
  const answer = await auth.emailVerify(address, code);
  if (!answer.ok) console.warn(`[account] nobody is signed in: ${answer.error}`);
  return answer.ok;
}

function wirePrefs(root: Root, auth: AccountSession): CloudPrefs {
  const { services, clock, dataFolder } = root;
  const inAccountFolder = (name: string): string | null => {
    const folder = accountKey(root) && services.settings?.currentAccountDir();
    return folder ? join(folder, name) : null;
  };
  const accountScoped = (key: string) => ACCOUNT_SCOPED_KEYS.some((scoped) => scoped === key);
  const prefs = createCloudPrefs({
    client: () => auth.gateway(),
    signedIn: () => auth.status().signedIn && accountKey(root) !== null,
    read() {
      const settings = services.settings?.getSettings() ?? null;
      return services.settings?.keyPending() ? null : settings;
    },
    adopt: (clean) => _adoptCloudPrefs(root, clean),
    wasSynced() {
      const mark = inAccountFolder(SYNCED_MARK);
      return mark !== null && existsSync(mark);
    },
    markSynced() {
      const mark = inAccountFolder(SYNCED_MARK);
      if (mark) writeFileAtomicSync(mark, "");
    },
    baseline: createPrefsBaseline({
      deviceFile: () => join(dataFolder, FILE_NAME),
      accountFile: () => inAccountFolder(FILE_NAME),
      accountScoped,
      account: () => accountKey(root),
    }),
    accountScoped,
    clock,
  });
  services.liveSettings?.onSaved(
    ({ changed, from }) => from === "user" && prefs.noteChange(changed),
  );
  services.settingsSetAside = (file) => {
    dropBaseline(file);
    prefs.reset();
    void prefs.pull(); // the account still has them
  };
  return prefs;
}

function wireLanes(root: Root, auth: AccountSession): void {
  const { services, clock, dataFolder } = root;
  const gateway = () =>
    services.settings?.getSettings().provider === "managed" ? auth.gateway() : null;
  let made: { client: GatewayClient; lanes: MeteredLanes } | null = null;
  const lanes = () => {
    const client = gateway();
    if (!client) return null;
    if (made?.client !== client) made = { client, lanes: createMeteredLanes(client) };
    return made.lanes;
  };
  services.lanes = lanes;
  const laneSessions = createLaneSessions({
    lanes,
    report: (_kind, error) => _tellRefusal(error, root),
    clock,
  });
  services.laneSessions = laneSessions;
  const agentRuns = createHostAgentRuns({
    gateway,
    accountId: () => auth.accountId(),
    pending: createPendingSettles({
      file: join(dataFolder, SETTLES_FILE),
      now: () => clock.now(),
    }),
  });
  services.agentRuns = agentRuns;
  root.onQuit("metered-work", () => Promise.all([laneSessions.stopAll(), agentRuns.settleAll()]));
}
