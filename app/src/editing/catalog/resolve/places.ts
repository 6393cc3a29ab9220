/**
 * NAME     places: where DaVinci Resolve keeps what its catalog reads, and the ruling on its scripting
 * NOTES    Folders are relative: the same ones stand below the system's root and below the user's home.
 */
import { join } from "node:path";

export type Ruling = "pending" | "no" | "yes";
/** "yes": Resolve's scripting may be used, each time behind the consent of the card that names what it does. */
export const OWNER_RULING: Ruling = "yes";

export const SUPPORT = "Library/Application Support/Blackmagic Design/DaVinci Resolve";
/** Inside the support folder. */
export const SCRIPTING = "Developer/Scripting";
export const LUT_DIR = "LUT";
export const TEMPLATES = "Fusion/Templates";
export const EDIT_TEMPLATES = "Fusion/Templates/Edit";
/** Inside the scripting folder. */
export const MODULES = "Modules";
export const MODULE_FILE = "DaVinciResolveScript.py";
/** Inside the app. */
export const SCRIPT_LIB = "Contents/Libraries/Fusion/fusionscript.so";
export const OFX_DIR = "Library/OFX/Plugins";

export const scriptingFolder = (root: string): string => join(root, SUPPORT, SCRIPTING);
