/**
 * NAME     actions: carries out what the user does on the viewer page
 * PURPOSE  Pointer, keys, the tray, dialogs and the strip's buttons all reach the app through one queue.
 * SCOPE    createActions
 */
import type { System } from "#dev/desktop/scene.ts";
import { isSceneName, sceneLabels, type SceneName, scenesOn } from "#dev/desktop/scenes.ts";
import { createInputRouter } from "../input-router.ts";
import { createAsker, type ShownApp } from "./ask.ts";
import { chordKeycaps, createKeyboard } from "./keyboard.ts";
import type { Action, ShownMail, StripContent } from "./messages.ts";
import { FIRST_STEPS, REQUESTS } from "./requests.ts";
import { forgetQuestion } from "./voice.ts";

export interface ViewerDeps extends ShownApp {
  /** The newest sign-in code that is still to be typed. No e-mail is really sent. */
  readMail(): Promise<ShownMail | null>;
  /** The line that Moxel is saying or has said last. */
  said(): string;
  /** Restarts the app on another scene or system. */
  restart(choice: { scene: SceneName; system: System }): void;
}

export interface Actions {
  readonly strip: StripContent;
  /** The strip's status line, and the index of the request that is being put to the app. */
  status(): { text: string; busyWith: number | null };
  /** The page waits for each action before it posts the next, so keys typed meanwhile are not lost. */
  perform(action: Action): Promise<void>;
}

const SETUP_FIRST = "Set Moxel up in his window first. After that, click a request below.";
const BUTTONS = ["left", "middle", "right"] as const;

export function createActions(deps: ViewerDeps): Actions {
  const { dev, desktop } = deps;
  const { system, scene } = desktop.state;
  const hands = createInputRouter(dev.host);
  const keyboard = createKeyboard(dev, hands, system);
  const asker = createAsker({ ...deps, hands, keyboard });
  const requests = REQUESTS.filter((request) => request.scene === scene.name);
  const video = process.env["OTTERVALE_VIDEO_EDITING"] === "1";
  const offered = scenesOn(system, { video });
  if (isSceneName(scene.name) && !offered.includes(scene.name)) offered.push(scene.name);
  let status: ReturnType<Actions["status"]> = { text: "", busyWith: null };

  /** The other system may not have the editor of the present scene. */
  function sceneFor({ scene: wanted, system: on }: { scene: string; system: System }): SceneName {
    return (
      scenesOn(on, { video }).find((name) => name === wanted) ?? (video ? "recording" : "charts")
    );
  }

  async function reporting(task: () => Promise<void>, busyWith: number | null): Promise<void> {
    status = { text: "", busyWith };
    try {
      await task();
      status = { text: "", busyWith: null };
    } catch (error) {
      status = { text: error instanceof Error ? error.message : String(error), busyWith: null };
    }
  }

  async function perform(action: Action): Promise<void> {
    switch (action.is) {
      case "move":
        return hands.move(action.at);
      case "down":
        return hands.down(action.at, BUTTONS[action.button], action.clicks);
      case "up":
        return hands.up(action.at, BUTTONS[action.button], action.clicks);
      case "scroll":
        return hands.scroll(action.at, action.dx, action.dy);
      case "key":
        return keyboard.key(action);
      case "paste":
        return keyboard.paste(action.text);
      case "chord":
        status = { text: "", busyWith: null };
        if (action.phase === "down") await forgetQuestion();
        return keyboard.chord(action.chord, action.phase);
      case "release-keys":
        return keyboard.releaseAll();
      case "open-box":
        return reporting(() => asker.openBox(), null);
      case "request": {
        const request = requests[action.index];
        return request && reporting(() => asker.ask(request), action.index);
      }
      case "switch":
        return deps.restart({ scene: sceneFor(action), system: action.system });
      case "tray":
        if (action.event === "click") return reporting(() => asker.clickTray(), null);
        return void dev.controls.trays[0]?.emit(action.event);
      case "tray-item":
        return dev.controls.trays[0]?.menu?.click(action.label);
      case "dialog":
        return dev.controls.panels[0]?.answer(action.choice);
      case "allow":
        if (/accessibility/i.test(action.pane)) dev.controls.setTrusted(true);
        if (/microphone/i.test(action.pane)) dev.controls.setAccess("microphone", "granted");
        if (!/screen/i.test(action.pane)) return;
        if (dev.shell.systemPreferences.getMediaAccessStatus("screen") === "granted") return;
        dev.controls.setAccess("screen", "granted");
        // macOS offers to quit and reopen the app, which learns of it only then.
        return deps.restart({ scene: sceneFor({ scene: scene.name, system }), system });
    }
  }

  return {
    perform,
    status: () =>
      status.text === "" && deps.isSettingUp() ? { ...status, text: SETUP_FIRST } : status,
    strip: {
      system,
      scene: scene.name,
      scenes: offered.map((name) => ({ name, label: sceneLabels[name] })),
      chords: chordKeycaps(system),
      requests: requests.map(({ words, isDictated }) => ({ words, isDictated: !!isDictated })),
      firstStep: isSceneName(scene.name) ? FIRST_STEPS[scene.name] : undefined,
    },
  };
}
