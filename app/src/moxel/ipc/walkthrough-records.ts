/**
 * NAME     walkthrough-records: channels for stored walkthrough data
 * PURPOSE  The main window reads and saves walkthrough logs, recordings and pacing.
 * SCOPE    registerWalkthroughRecordsIpc
 */
import { join } from "node:path";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { errorMessage } from "#main/shared/errors.ts";
import type { CompanionSession, SessionRegistry } from "../walkthrough/index.ts";
import type { PacingProfile } from "../walkthrough/pacing.ts";
import { fileName, recordingFromSession, WalkthroughRecording } from "../walkthrough/recording.ts";
import { field, refused } from "./requests.ts";

/**
 * Takes just the two lookups it needs from the session registry, so a caller can spread the whole
 * registry in.
 */
interface Deps extends Pick<SessionRegistry, "getSession" | "listSessions"> {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  userDataPath: string;
  getPacingProfile: () => PacingProfile;
  listLearnedSkills: (userDataPath: string) => readonly { slug: string; path: string }[];
}

export function registerWalkthroughRecordsIpc(deps: Deps): void {
  const { channels, fromTrustedFrame, userDataPath } = deps;
  // Fails at registration, so a wiring mistake shows at start-up and not at the first request.
  if (!channels || !fromTrustedFrame)
    throw new TypeError("registerWalkthroughRecordsIpc needs channels and fromTrustedFrame");
  const folder = join(userDataPath, "recordings");
  const sessionOf = (asked: unknown): CompanionSession | null => {
    const id = field(asked, "sessionId");
    // Only a missing, empty or non-string id falls back to the first listed session. An id that
    // was given is looked up as it is and never replaced by another walk.
    return id ? deps.getSession(id) : (deps.listSessions()[0] ?? null);
  };

  channels.handle("moxel:session:replay-log", fromTrustedFrame, (_event, asked) => {
    const session = sessionOf(asked);
    if (!session) return refused("no-session");
    // A session can exist without a log, so the two refusals are kept apart.
    const { replayLog: log } = session;
    return log ? { ok: true, log: log.serialize() } : refused("no-replay-log");
  });

  channels.handle("moxel:session:export-recording", fromTrustedFrame, (_event, asked) => {
    const session = sessionOf(asked);
    if (!session) return refused("no-session");
    const recording = recordingFromSession(session);
    if (!recording) return refused("recording-failed");
    // Markdown is returned in the answer and nothing is written. Any other format, or none, saves
    // a file.
    if (field(asked, "format") === "markdown") {
      return { ok: true, markdown: recording.toMarkdown(), recording: recording.toJSON() };
    }
    // Saving creates the file under the recordings folder, and the page gets its path along with
    // the same content.
    return { ok: true, path: recording.save(folder), recording: recording.toJSON() };
  });

  channels.handle("moxel:recordings:list", fromTrustedFrame, () => ({
    ok: true,
    recordings: WalkthroughRecording.listRecordings(folder),
  }));

  channels.handle("moxel:recordings:load", fromTrustedFrame, (_event, asked) => {
    // Reduces the page's value to a bare file name, which keeps the read inside the recordings
    // folder: "../../a.json" becomes "a.json", and ".." leaves nothing.
    const file = fileName(field(asked, "file"));
    if (!file) return refused("no-file");
    try {
      const recording = WalkthroughRecording.load(join(folder, file));
      // An empty result means that the file was read but is not a valid recording. A file that
      // cannot be read throws instead and is answered below, with the error's message after
      // "load-failed: ".
      return recording ? { ok: true, recording: recording.toJSON() } : refused("invalid-recording");
    } catch (error) {
      return refused(`load-failed: ${errorMessage(error)}`);
    }
  });

  channels.handle("moxel:pacing-profile", fromTrustedFrame, () => {
    // Fetched for each request, so the answer comes from whichever profile is current.
    const profile = deps.getPacingProfile();
    return { ok: true, stats: profile.stats, profile: profile.toJSON() };
  });

  channels.handle("moxel:pacing-context", fromTrustedFrame, (_event, asked) => {
    // Missing or mistyped values become empty strings. The pace depends on the app alone, the
    // context on both.
    const [goal, app] = [field(asked, "goal"), field(asked, "app")];
    const profile = deps.getPacingProfile();
    return {
      ok: true,
      paceMs: profile.getPaceMs(app),
      context: profile.getContextForGoal(goal, app),
    };
  });

  // Hands over the user data folder itself, not the recordings folder used above.
  channels.handle("moxel:learned-skills", fromTrustedFrame, () => ({
    ok: true,
    skills: deps.listLearnedSkills(userDataPath),
  }));
}
