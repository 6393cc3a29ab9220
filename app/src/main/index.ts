/**
 * NAME     index: the entry the desktop shell loads
 * PURPOSE  the only file with a value import of `electron`; hands the shell to the composition root
 * SCOPE    nothing imports it
 */
import * as electron from "electron";
import { boot } from "#main/main-impl/index.ts";

await boot(electron);
