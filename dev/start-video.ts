/**
 * NAME     start-video: prepares a development run for trying video editing
 * PURPOSE  `npm start -- --video` finds a talk to edit, whose words the gateway knows.
 * SCOPE    node dist/dev/start-video.js GATEWAY FOLDER. Prints what to ask for.
 */
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { makeTalk, type Talk, tellGateway } from "./test-kit/footage.ts";

const [origin = "", folder = ""] = process.argv.slice(2);
const file = join(folder, "Boat talk.mov");
const told = `${file}.json`;
if (!existsSync(told)) writeFileSync(told, JSON.stringify(makeTalk(file)));
const talk: Talk = JSON.parse(readFileSync(told, "utf8"));
await tellGateway(origin, talk);
console.log(`A recording to edit: ${file}`);
console.log('Ask for it by voice, or type: "Edit my video and cut the pauses out"');
