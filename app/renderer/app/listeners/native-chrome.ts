/**
 * NAME     native-chrome: the page makes room for native controls, in a macOS development run
 * PURPOSE  Hides the elements that a native panel replaces, and restores them when it closes.
 * SCOPE    startNativeChrome
 */
import { invokeMoxel } from "../team-moxel/character-button.ts";

type Chrome = "buttons" | "compose" | "settings";

export function startNativeChrome(): void {
  const { ov } = window;
  const stands = (chrome: Chrome, isNative: boolean) => () =>
    void document.body.classList.toggle(`native-${chrome}`, isNative);
  ov.on("nativedrawer:buttons-mounted", stands("buttons", true));
  ov.on("nativedrawer:buttons-unmounted", stands("buttons", false));
  ov.on("nativecompose:mounted", stands("compose", true));
  ov.on("nativecompose:unmounted", stands("compose", false));
  ov.on("nativesettings:mounted", stands("settings", true));
  ov.on("nativesettings:unmounted", stands("settings", false));

  const field = () => document.querySelector<HTMLTextAreaElement>("#ask");
  const mirror = (text: string) => {
    const ask = field();
    if (ask) ask.value = text;
  };
  ov.on("nativeCompose:userTyped", ({ text }) => mirror(text));
  ov.on("nativeCompose:submit", () => mirror(""));
  ov.on("nativeDrawer:send", () => field()?.form?.requestSubmit());
  ov.on("nativeDrawer:run", invokeMoxel);
  ov.on("nativeDrawer:cancel", () => ov.cancel());
}
