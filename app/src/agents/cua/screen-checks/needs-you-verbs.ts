/**
 * NAME     needs-you-verbs: checks clicks, typing and key presses once more at the moment they act
 * PURPOSE  The screen can change between a plan's approval and its step. What only the user may do is then refused.
 * SCOPE    needsYouVerbs, for every run of the accessibility lane
 * NOTES    Only adds refusals. A read that fails leaves the earlier checks as they stand.
 */
import { CONTROL_ROLES } from "#main/agents/gates/element-roles.ts";
import {
  actingNeedsYou,
  activatesFocus,
  type NeedsYouWhy,
  typingNeedsYou,
} from "#main/agents/gates/needs-you/index.ts";
import { contentSecret, fieldSecret } from "#main/agents/gates/step-effect/index.ts";
import {
  axSheetsOf,
  coveredFront,
  filePanelOwner,
  pointSurface,
  sheetRolesFromScene,
  simpleAlertSheet,
  type SurfaceVerdict,
  systemApp,
  systemOwner,
  typingOnly,
} from "#main/agents/gates/system-surface/index.ts";
import type { Secrets } from "#main/moxel/question/secrets.ts";
import type { AxReader, AxScene } from "#main/screen/ax/reader/index.ts";
import type { AxFrontmostRead, AxFrontTarget } from "#main/screen/ax/reader/types.ts";
import { attempt } from "#main/shared/errors.ts";
import { isPositiveCount } from "#main/shared/values.ts";
import type { InputHelper, ListedWindow, Posted, VerbRefusal } from "../input-helper/types.ts";
import { changed } from "../plan-runner/verify-step.ts";

type Refused = Extract<SurfaceVerdict, { refuse: true }>;

export interface NeedsYouRefusal extends VerbRefusal {
  reason: "needs-you";
  detail: NeedsYouWhy | "cross-app";
  /** The window that refused, for the log. */
  surface?: NonNullable<Refused["window"]>;
}

/** `slow`: the app answered the press late, and its window changed. */
export type CheckedResult = ({ ok: true; slow?: true } & Posted) | VerbRefusal | NeedsYouRefusal;

type Checked = "click" | "type" | "press";
export type CheckedVerbs<Verbs extends Pick<InputHelper, Checked>> = Omit<Verbs, Checked> & {
  readonly [Verb in Checked]: (...args: Parameters<InputHelper[Verb]>) => Promise<CheckedResult>;
};

interface Options {
  ax: Pick<AxReader, "readFrontmost" | "readFrontmostScene">;
  secrets: Pick<Secrets, "isIn">;
  /** Ottervale's own processes. Their windows are looked through. */
  ownPids: () => readonly number[];
  /** Whether the app in front takes a password. */
  holdsSecureInput: (frontPid: number) => Promise<boolean>;
}

export function needsYouVerbs<Verbs extends Pick<InputHelper, Checked | "windows">>(
  verbs: Verbs,
  { ax, secrets, ownPids, holdsSecureInput }: Options,
): CheckedVerbs<Verbs> {
  async function readFront(): Promise<AxFrontmostRead | null> {
    const front = await ax.readFrontmost().catch(() => null);
    return front?.available && front.granted ? front : null;
  }

  async function listWindows(): Promise<readonly ListedWindow[] | null> {
    const listed = await verbs.windows({}).catch(() => null);
    return listed?.ok ? listed.windows : null;
  }

  async function readScene(pid: number): Promise<AxScene | null> {
    const options = { menus: false, allRoles: true };
    const scene = await ax.readFrontmostScene(options).catch(() => null);
    return scene?.available && scene.pid === pid ? scene : null;
  }

  /** What `look` refuses is refused, unless accessibility shows that it is no sheet, or a simple one that may be answered. */
  async function surfaceRefusal(
    front: AxFrontmostRead | null,
    look: (around: Parameters<typeof coveredFront>[1]) => SurfaceVerdict,
    { mayAnswerSheet, isCompiled }: { mayAnswerSheet: boolean; isCompiled?: boolean | undefined },
  ): Promise<NeedsYouRefusal | null> {
    if (!front) return null;
    if (systemApp(front.app)) return refuse("system-surface");
    const { pid } = front;
    const windows = isPositiveCount(pid) ? await listWindows() : null;
    if (!pid || !windows) return null;
    const around = {
      windows,
      targetPid: pid,
      ownPids: attempt(ownPids) ?? [process.pid],
      explain: true,
    };
    const first = look(around);
    if (!first.refuse) return null;
    // Steps that the app itself wrote lead through the editor's own dialogs, and its file panels.
    const isOwnWindow = first.why === "system-surface" && !systemOwner(first.owner);
    if (isCompiled && (isOwnWindow || filePanelOwner(first.owner))) return null;
    if (systemOwner(first.owner) || first.why !== "system-surface") return refuse(first.why, first);

    // The app's own window over its window was refused by its place alone.
    const scene = await readScene(pid);
    const verdict = scene ? look({ ...around, ax: axSheetsOf(scene, pid) }) : first;
    if (!verdict.refuse) return null;
    const isSimple =
      mayAnswerSheet &&
      verdict.sheet !== undefined &&
      simpleAlertSheet(sheetRolesFromScene(scene, verdict.sheet));
    return isSimple ? null : refuse(verdict.why, verdict);
  }

  return {
    ...verbs,

    async click(args) {
      const front = await readFront();
      const refused = await surfaceRefusal(
        front,
        (around) => pointSurface(args, { ...around, frontBounds: front?.windowBounds }),
        { mayAnswerSheet: true },
      );
      if (refused) return refused;
      const done = await verbs.click(args);
      if (done.ok || done.reason !== "ax-press-failed" || !front) return done;
      // The app did not answer in time, but the button may have saved, sent or closed something.
      const after = await readFront();
      return after && changed(front.targets, after.targets)
        ? { ok: true, tier: "ax-press", slow: true }
        : done;
    },

    async type(args) {
      const { text, isCompiled } = args;
      const front = await readFront();
      if (isElsewhere(front, args)) return { ok: false, reason: "key-needs-front-app" };
      const focused = focusOf(front);
      const said = isCompiled ? "" : text;
      const typing = typingNeedsYou({
        text: said,
        field: focused ?? null,
        fromScreen: secrets.isIn(said),
      });
      if (typing.needsYou) return refuse(typing.why);
      const field = fieldSecret(focused);
      if (field.secret) return refuse(field.why);
      const context = [focused?.label, focused?.help].filter(Boolean);
      const content = contentSecret(said, context);
      if (content.secret) return refuse(content.why);
      // A space typed there would press it.
      if (focused && CONTROL_ROLES.has(focused.role))
        return { ok: false, reason: "ax-focus-failed" };
      if (await holdsSecureInput(front?.pid ?? 0)) return refuse("secure-input");
      const isTyping = typingOnly({ member: "type", text });
      return (
        (await surfaceRefusal(
          front,
          (around) => coveredFront(front?.windowBounds, { ...around, typing: isTyping }),
          { mayAnswerSheet: false, isCompiled },
        )) ?? verbs.type(args)
      );
    },

    async press(args) {
      const { keys, isCompiled } = args;
      const front = await readFront();
      if (isElsewhere(front, args)) return { ok: false, reason: "key-needs-front-app" };
      if (activatesFocus(keys)) {
        const acting = actingNeedsYou(focusOf(front)?.label);
        if (acting.needsYou) return refuse(acting.why);
      }
      // Escape stays the way out of every panel.
      if (/^\s*esc(?:ape)?\s*$/i.test(keys)) return verbs.press(args);
      const isTyping = typingOnly({ member: "key", keys });
      return (
        (await surfaceRefusal(
          front,
          (around) => coveredFront(front?.windowBounds, { ...around, typing: isTyping }),
          { mayAnswerSheet: true, isCompiled },
        )) ?? verbs.press(args)
      );
    },
  };
}

/** The checks below would look at the focus of another app than the one that gets the keys. */
const isElsewhere = (front: AxFrontmostRead | null, { pid }: { pid?: number | undefined }) =>
  pid !== undefined && isPositiveCount(front?.pid) && front?.pid !== pid;

const focusOf = (front: AxFrontmostRead | null): AxFrontTarget | undefined =>
  front?.targets.find(({ focused }) => focused);

function refuse(detail: NeedsYouRefusal["detail"], { window }: Partial<Refused> = {}) {
  return { ok: false, reason: "needs-you", detail, ...(window && { surface: window }) } as const;
}
