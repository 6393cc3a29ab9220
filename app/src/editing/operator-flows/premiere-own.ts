/**
 * NAME     premiere-own: the keyboard plans that run Premiere Pro's own features
 */
import { OWN, SELECT_ALL } from "#main/editing/premiere/features.ts";
import type { UnknownRecord } from "#main/shared/values.ts";
import { keyPressable } from "./helper-keys.ts";
import {
  checkPremierePlan,
  liveItem,
  plainLabel,
  PREMIERE_PRE,
  premiereReach,
  premiereReady,
} from "./premiere-reach.ts";
import { type Compiled, type FlowContext, type FlowStep, NAME_RE, press, refuse } from "./steps.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

/**
 * Makes a compiler for one feature id; index.ts registers one for each key of OWN. The id is
 * looked up when the compiler runs, so an unknown one is refused rather than thrown. After the
 * ready, name and menu checks, steps are gathered in the order they are pressed: Select All where
 * the feature needs clips, the command itself, then return where it must be confirmed. The plan
 * also discloses the feature's menu path and keys.
 */
export const premiereOwnCompiler =
  (id: string) =>
  (args: UnknownRecord, ctx: FlowContext): Compiled => {
    const feature = OWN.get(id);
    if (!feature) return refuse("unknown-recipe");
    const notReady = premiereReady(ctx);
    if (notReady) return notReady;
    const { name, menus, selection, confirm, effect, what } = feature;
    const sequence = plainLabel(args["sequence"]);
    if (!NAME_RE.test(sequence)) {
      return refuse("file", "The edit has no sequence name to work on.");
    }
    const { caps } = ctx;
    const command = liveItem(ctx, menus, id);
    if (!command) {
      const line = `This Premiere Pro doesn't show ${name} in its menus, so I can't run it.`;
      return refuse("not-in-menus", line);
    }
    // Kept apart from the missing command above, since the user can turn this one on by opening
    // the sequence.
    if (!command.enabled) {
      const line = `${name} is off in Premiere Pro right now; open the sequence in its Timeline first.`;
      return refuse("command-disabled", line);
    }
    const steps: FlowStep[] = [];
    if (selection === "clips") {
      // Select All must be enabled and have a key the helper can press; premiereReach isn't tried
      // for it. Its press comes first so that the command finds the clips selected.
      const all = liveItem(ctx, SELECT_ALL, "SelectAll");
      if (!all?.enabled || !keyPressable(all.keys, caps)) {
        return refuse(
          "select-all-unverified",
          "I need Premiere Pro's Edit > Select All key to pick the clips.",
        );
      }
      steps.push(press(all.keys, "Select every clip in the Timeline"));
    }
    // No `lands` label is given here, unlike in the exports.
    const reached = premiereReach(command, ctx, { name });
    if (!reached) return refuse("no-key", `Premiere Pro's ${name} has no key I can press.`);
    steps.push(...reached.steps);
    if (confirm) steps.push(press("return", `Start ${name}`));
    const wrong = checkPremierePlan(steps, "The plan is wrong");
    if (wrong) return wrong;
    return {
      ok: true,
      recipe: id,
      route: reached.route,
      consent: "per-run",
      task: cutText(`Run Premiere Pro's own ${name} on "${sequence}"`, 300),
      steps,
      command,
      effect,
      disclosure: {
        native: true,
        editor: "Premiere Pro",
        name,
        what,
        menu: (command.menu ?? []).join(" > "),
        keys: command.keys,
      },
      post: "premiereReadbackDiff",
      expect: { sequence, effect, project: sequence },
      preconditions: [...PREMIERE_PRE],
    };
  };
