/**
 * NAME     native-panels: the settings of the native panels that replace the page's own controls on macOS
 * PURPOSE  Settings, the store and the panels themselves read one list.
 * SCOPE    NATIVE_PANELS
 */
export const NATIVE_PANELS = [
  "nativeBar",
  "nativeDrawerShell",
  "nativeDrawerContent",
  "nativeDrawerButtons",
  "nativeComposeInput",
  "nativeSettings",
] as const;
