/**
 * NAME     child-env: the environment passed to the coding tool
 * PURPOSE  The tool can run and find its own sign-in, but receives none of the app's keys or
 *          switches.
 * SCOPE    createCliEnv
 */
import type { Posture } from "./flags.ts";

type Env = Readonly<Record<string, string | undefined>>;

const CLI_ENV_ALLOW = `
  PATH HOME USER LOGNAME SHELL TERM LANG LC_ALL LC_CTYPE TZ
  TMPDIR TEMP TMP XDG_CONFIG_HOME XDG_DATA_HOME XDG_CACHE_HOME
  SystemRoot windir ComSpec PATHEXT USERPROFILE HOMEDRIVE HOMEPATH
  APPDATA LOCALAPPDATA ProgramData ProgramFiles
  CLAUDE_CONFIG_DIR ANTHROPIC_BASE_URL NODE_EXTRA_CA_CERTS
`
  .trim()
  .split(/\s+/);
const QUIET = {
  CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: "1",
  DISABLE_TELEMETRY: "1",
  DISABLE_ERROR_REPORTING: "1",
  DISABLE_AUTOUPDATER: "1",
  DISABLE_BUG_COMMAND: "1",
};

interface Deps {
  env: Env;
  /**
   * Variables that route a child's requests through the app's allow-list; empty when there is no
   * proxy.
   */
  envForChild: () => Readonly<Record<string, string>>;
  log: (line: string) => void;
}

export function createCliEnv({ env, envForChild, log }: Deps) {
  let told = false;

  function proxy(): Readonly<Record<string, string>> {
    if (env["QRX_DISABLE_CLI_PROXY"] !== "1") return envForChild();
    if (!told) {
      log(
        "[claude-session] QRX_DISABLE_CLI_PROXY=1 — CLI bypasses child-proxy (egress allow-list bypassed, diagnostic mode)",
      );
    }
    told = true;
    return {};
  }

  function buildCliEnv(): Record<string, string> {
    const passed = CLI_ENV_ALLOW.flatMap((name) => {
      const value = env[name];
      return value === undefined ? [] : [[name, value] as const];
    });
    return { ...Object.fromEntries(passed), ...QUIET, ...proxy() };
  }

  return function cliEnvFor({ thinkingOff }: Posture): Record<string, string> {
    return { ...buildCliEnv(), ...(thinkingOff && { MAX_THINKING_TOKENS: "0" }) };
  };
}
