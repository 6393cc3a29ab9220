// Runs before each test file of the project "page". The files share a worker, since a process for each takes twice the time. A
// page's modules keep its state, so each file gets a new window and evaluates its modules anew.
import { vi } from "vitest";
import { builtinEnvironments, type EnvironmentReturn } from "vitest/runtime";

declare global {
  var openPage: EnvironmentReturn | undefined;
}

// The last file's page stays open until now, because code that outlives the tests may still use it.
await globalThis.openPage?.teardown(globalThis);
vi.resetModules();
globalThis.openPage = await builtinEnvironments["happy-dom"].setup(globalThis, {});
