/**
 * NAME     index: the entry the desktop shell loads
 * PURPOSE  the only file with a value import of `electron`; hands the shell to the composition root
 * SCOPE    nothing imports it
 */
import { refuseWrongHost } from "./right-host.ts";

refuseWrongHost();

// Loaded only now: a process that was started as a plain script host has no shell to import.
const [electron, { boot }] = await Promise.all([
  import("electron"),
  import("#main/main-impl/index.ts"),
]);
await boot(electron);
