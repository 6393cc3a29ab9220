/**
 * NAME     require-ready: makes the shell's modules fail before the app is ready
 * PURPOSE  Code that uses them too early must fail here as it does in Electron.
 * SCOPE    Exports requireReady.
 */
import type { Shell } from "#main/shell/contract.ts";

export function requireReady(shell: Shell): Shell {
  const { app, safeStorage, Tray } = shell;
  const check = (name: string) => {
    if (!app.isReady()) throw new Error(`${name} cannot be used before the app is ready`);
  };
  const guarded = <T extends object>(name: string, module: T): T =>
    new Proxy(module, {
      get(target, key) {
        check(name);
        const value: unknown = Reflect.get(target, key);
        // Methods of a class need their own object for its private fields.
        const isInherited = typeof value === "function" && !Object.hasOwn(target, key);
        return isInherited ? value.bind(target) : value;
      },
    });
  const store = guarded("safeStorage", safeStorage);
  return {
    ...shell,
    screen: guarded("screen", shell.screen),
    session: guarded("session", shell.session),
    globalShortcut: guarded("globalShortcut", shell.globalShortcut),
    dialog: guarded("dialog", shell.dialog),
    safeStorage: {
      isEncryptionAvailable: () => app.isReady() && safeStorage.isEncryptionAvailable(),
      encryptString: (text) => store.encryptString(text),
      decryptString: (bytes) => store.decryptString(bytes),
    },
    Tray: new Proxy(Tray, {
      construct(target, args, newTarget) {
        check("Tray");
        return Reflect.construct(target, args, newTarget);
      },
    }),
  };
}
