/**
 * NAME     state: the steps of first run, and what its modules share while it runs
 * PURPOSE  The step, the user's choices and the guide's context live on one typed object.
 * SCOPE    FR_STEPS, fr, stepName, isAt
 */
import type { LoginItem } from "#bridge/types/host.ts";
import type { EmailSignIn } from "#page/lib/account/email-sign-in.ts";
import type { FirstRunGuide } from "#page/lib/first-run/guide/index.ts";
import type { GuideContext } from "#page/lib/first-run/guide/pointing.ts";
import type { PermissionFlow } from "#page/lib/first-run/permissions/flow.ts";

/** In order. The names are stored, and choose what the guide says. */
export const FR_STEPS = [
  "welcome",
  "answers",
  "about",
  "permissions",
  "keys",
  "consent",
  "done",
] as const;
export type StepName = (typeof FR_STEPS)[number];

export const fr = {
  /** An index into FR_STEPS. */
  step: 0,
  /** Finish is running. */
  busy: false,
  /** The service is not offered in this country. Nothing is painted any more. */
  held: false,
  /** A browser sign-in is waiting for the user. */
  signingIn: false,
  /** The typing box opens from the notch, where the system has one. Known once the keys were started. */
  hasNotch: true,
  updateEmails: true,
  openAtLogin: false,
  /** Null until the system has said whether it can be offered. */
  login: null as LoginItem | null,
  context: {} as GuideContext,
  guide: null as ReturnType<typeof FirstRunGuide.createGuide> | null,
  flow: null as PermissionFlow | null,
  emailForm: null as ReturnType<typeof EmailSignIn.createEmailSignIn> | null,
};

export const stepName = (): StepName => FR_STEPS[fr.step] ?? "welcome";

/** False too once the country is held. Check it after every wait. */
export const isAt = (step: StepName): boolean => !fr.held && stepName() === step;
