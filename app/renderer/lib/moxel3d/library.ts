/**
 * NAME     library: the type of the loaded 3D library
 * PURPOSE  Code that draws takes the library as a parameter and never imports it.
 * SCOPE    Types only.
 */
import type * as three from "./three.module.ts";

export type Library = typeof three;
