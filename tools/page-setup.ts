// Runs before each test file of the project "page". The files share a worker, since a process for each takes twice the time. A
// page's modules keep its state, so each file gets a new window and evaluates its modules anew.
import { vi } from "vitest";
import { builtinEnvironments, type EnvironmentReturn } from "vitest/runtime";

declare global {
  var openPage: (EnvironmentReturn & { globals: ReadonlySet<string> }) | undefined;
}

// The last file's page stays open until now, because code that outlives the tests may still use it.
if (globalThis.openPage) {
  const { globals, teardown } = globalThis.openPage;
  // The window is the worker's global object, which would keep what the file added to it, such as a read-only bridge.
  for (const name of Object.getOwnPropertyNames(globalThis))
    if (!globals.has(name)) Reflect.deleteProperty(globalThis, name);
  await teardown(globalThis);
}
vi.resetModules();
const page = await builtinEnvironments["happy-dom"].setup(globalThis, {});
const globals = new Set([...Object.getOwnPropertyNames(globalThis), "openPage"]);
globalThis.openPage = { ...page, globals };
