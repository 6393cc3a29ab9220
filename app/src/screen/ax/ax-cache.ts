/**
 * NAME     ax-cache: briefly caches the last successful read of the frontmost app
 * PURPOSE  The first traversal of a large browser window takes seconds, and the user should not
 *          wait for it after speaking.
 * SCOPE    AxCache; screen/wire.ts keeps one over the frontmost read and one over the scene
 * NOTES    Results are shared between callers. Only one read runs at a time; concurrent callers get
 *          that one, whatever its options.
 */
import { type Clock, systemClock } from "#main/shared/clock.ts";
import { errorMessage } from "#main/shared/errors.ts";

export const DEFAULT_TTL_MS = 1500;

interface AxCacheDeps<Read, Options> {
  read: (options: Options | undefined) => Promise<Read>;
  /** What callers get when `read` fails. */
  failed: (why: { error: string }) => Read;
  ttlMs?: number;
  clock?: Pick<Clock, "monotonic">;
}

export interface Freshness {
  /** Overrides the cache's lifetime; 0 always reads. */
  maxAgeMs?: number | undefined;
}

export class AxCache<Read extends { available: boolean; granted: boolean }, Options = undefined> {
  readonly #deps: AxCacheDeps<Read, Options>;
  readonly #ttlMs: number;
  readonly #clock: Pick<Clock, "monotonic">;
  #held: { read: Read; at: number } | null = null;
  #live: Promise<Read> | null = null;
  #hits = 0;
  #misses = 0;

  constructor(deps: AxCacheDeps<Read, Options>) {
    this.#deps = deps;
    this.#ttlMs = deps.ttlMs ?? DEFAULT_TTL_MS;
    this.#clock = deps.clock ?? systemClock;
  }

  /** `force` starts a new read, or joins a pending one. Never rejects. */
  read({
    maxAgeMs = this.#ttlMs,
    force = false,
    options,
  }: Freshness & { force?: boolean; options?: Options } = {}): Promise<Read> {
    if (!force && this.#held && this.#age(this.#held) < maxAgeMs) {
      this.#hits++;
      return Promise.resolve(this.#held.read);
    }
    this.#misses++;
    return this.#readLive(options);
  }

  /** Returns the cached read without reading. Any age is accepted unless `maxAgeMs` is given. */
  peek({ maxAgeMs = Infinity }: Freshness = {}): Read | null {
    return this.#held && this.#age(this.#held) < maxAgeMs ? this.#held.read : null;
  }

  prewarm(): void {
    void this.#readLive();
  }

  /** Empties the cache. A pending read is still cached when it succeeds. */
  invalidate(): void {
    this.#held = null;
  }

  stats(): { hits: number; misses: number; warm: boolean } {
    const warm = this.#held !== null && this.#age(this.#held) < this.#ttlMs;
    return { hits: this.#hits, misses: this.#misses, warm };
  }

  #age({ at }: { at: number }): number {
    return this.#clock.monotonic() - at;
  }

  #readLive(options?: Options): Promise<Read> {
    return (this.#live ??= this.#readNow(options).finally(() => {
      this.#live = null;
    }));
  }

  async #readNow(options?: Options): Promise<Read> {
    try {
      const read = await this.#deps.read(options);
      if (read.available && read.granted) this.#held = { read, at: this.#clock.monotonic() };
      return read;
    } catch (error) {
      return this.#deps.failed({ error: errorMessage(error) });
    }
  }
}
