// Loaded into Electron before the app by `npm start`. Writes the process id, a request to restart and the exit code to a file.
// Electron's own relaunch exits with 0 and starts a copy that `npm start` knows nothing of, so the gateway would stop under it.
const { writeFileSync } = require("node:fs");
const { app } = require("electron");

const file = process.env.OTTERVALE_STATUS_FILE;
const status = {};

function report(change) {
  writeFileSync(file, JSON.stringify(Object.assign(status, change)));
}

report({ pid: process.pid });
app.relaunch = () => report({ restart: true });
process.on("exit", (code) => report({ code }));
