// Sends requests to the endpoints of one wallet, any of which may be down, rate-limited or on another chain.
import { hexToBigInt } from "../amounts.js";
import type { RpcRequest } from "../model.js";
import { RpcClient, RpcError } from "./client.js";
import { agreedHeight, EndpointHeights } from "./heights.js";
import { offlineError } from "./offline-error.js";
import { type ProbeResult, probeEndpoint, raceEndpoints } from "./probes.js";

export interface RpcManagerOptions {
  endpoints: readonly string[];
  expectChainId?: number;
  /** The newest block that was known in earlier sessions. */
  knownHeight?: number;
  /** Applies to each endpoint that a request is tried with. */
  timeoutMs?: number;
  probeTimeoutMs?: number;
  /** Called when a request makes another endpoint the current one, but not after a probe. */
  onEndpointAdopted?: (url: string) => void;
  fetchImpl?: typeof fetch;
}

interface ProbeOptions {
  /** How long to wait for the others once one endpoint has answered. */
  graceMs?: number;
  onFirstAnswer?: () => void;
}

const HEIGHT_TIMEOUT_MS = 6_000;

export class RpcManager {
  readonly #options: RpcManagerOptions;
  readonly #timeoutMs: number;
  readonly #clients = new Map<string, RpcClient>();
  /** The endpoints that have shown that they serve the wallet's chain. */
  readonly #onChain = new Set<string>();
  readonly #heights: EndpointHeights;
  #endpoints: readonly string[];
  #current: string;

  constructor(options: RpcManagerOptions) {
    const [first] = options.endpoints ?? [];
    if (first === undefined) throw new Error("RpcManager needs an endpoint list");
    this.#options = options;
    this.#timeoutMs = options.timeoutMs ?? 12_000;
    this.#heights = new EndpointHeights(options.knownHeight);
    this.#endpoints = [...new Set(options.endpoints)];
    this.#current = first;
  }

  get currentEndpoint(): string {
    return this.endpointsInOrder[0] ?? this.#current;
  }

  get endpoints(): readonly string[] {
    return this.#endpoints;
  }

  /** In the order in which a request tries them, without those that are behind. */
  get endpointsInOrder(): readonly string[] {
    const at = this.#endpoints.indexOf(this.#current);
    const inTurn = [...this.#endpoints.slice(at), ...this.#endpoints.slice(0, at)];
    return inTurn.filter((url) => !this.isBehind(url));
  }

  /**
   * Asks every endpoint for its newest block, but waits only until it's clear which ones are up to date.
   * Returns whether that became clear: two agree, all have answered, or one has got a new block.
   */
  async compareHeights({ waitMs = 1_000 } = {}): Promise<boolean> {
    const urls = this.#endpoints;
    if (urls.length === 1) return true;
    return new Promise((resolve) => {
      const heights: number[] = [];
      const timer = setTimeout(() => resolve(false), waitMs);
      const asked = urls.map(async (url) => {
        const options = { timeoutMs: HEIGHT_TIMEOUT_MS };
        // The balance after an unlock waits for this, so both requests go out at once.
        const [answer] = await Promise.all([
          this.#clientOf(url).request("eth_blockNumber", [], options),
          this.#checkChain(url, HEIGHT_TIMEOUT_MS),
        ]).catch((error: unknown) => {
          this.#heights.noteSilence(url);
          throw error;
        });
        const height = Number(hexToBigInt(answer));
        this.noteHeight(url, height);
        heights.push(height);
        const isTold = heights.length === urls.length || agreedHeight(heights) !== undefined;
        if (isTold) resolve(true);
      });
      void Promise.allSettled(asked).then(() => {
        clearTimeout(timer);
        resolve(urls.some((url) => this.#heights.hasMoved(url) && !this.isBehind(url)));
      });
    });
  }

  /** The newest block's number. A single endpoint can't put it far ahead of what the others agree on. */
  async readHeight(): Promise<number> {
    const claimed = Number(hexToBigInt(await this.request("eth_blockNumber")));
    return this.#heights.limit(claimed, this.#endpoints);
  }

  noteHeight(url: string, height: number): void {
    this.#heights.note(url, height);
  }

  /**
   * Whether other endpoints know blocks that this one lacks, so that its balances, nonces and payments may be
   * stale. A single endpoint is never behind.
   */
  isBehind(url: string): boolean {
    return this.#endpoints.length > 1 && this.#heights.isBehind(url, this.#endpoints);
  }

  /** Switches to a newer list. Returns whether it names other endpoints than the current one. */
  useEndpoints(endpoints: readonly string[]): boolean {
    const [first] = endpoints;
    const list = [...new Set(endpoints)];
    const isOther =
      list.length !== this.#endpoints.length || list.some((url) => !this.#endpoints.includes(url));
    if (first === undefined || !isOther) return false;
    this.#endpoints = list;
    if (!list.includes(this.#current)) this.#current = first;
    return true;
  }

  /** Moves the endpoints that answer to the front, fastest first. Requests can use the first one at once. */
  async probe({ graceMs, onFirstAnswer }: ProbeOptions = {}): Promise<ProbeResult[]> {
    const { expectChainId, probeTimeoutMs: timeoutMs, fetchImpl } = this.#options;
    const options = { expectChainId, timeoutMs, graceMs, fetchImpl };
    const answered = await raceEndpoints(this.#endpoints, {
      ...options,
      onFirstAnswer: ({ url }) => {
        this.#rank([url]);
        onFirstAnswer?.();
      },
    });
    this.#rank(answered.map(({ url }) => url));
    return answered;
  }

  /** The list may have changed since the endpoints were asked. */
  #rank(answered: readonly string[]): void {
    const urls = answered.filter((url) => this.#endpoints.includes(url));
    const [fastest] = urls;
    if (fastest === undefined) return;
    for (const url of urls) this.#onChain.add(url);
    this.#endpoints = [...new Set([...urls, ...this.#endpoints])];
    this.#current = fastest;
  }

  /**
   * Tries one endpoint after the other and returns the first answer. A transaction that fails when run fails
   * everywhere, so that error is final; any other refusal can be a matter of that endpoint alone.
   */
  request: RpcRequest = async (method, params) => {
    const tried = new Set<string>();
    let refusal: RpcError | undefined;
    let lastError: Error | undefined;
    const next = () => this.endpointsInOrder.find((endpoint) => !tried.has(endpoint));
    for (let url = next(); url !== undefined; url = next()) {
      tried.add(url);
      try {
        const result = await this.requestTo(url, method, params);
        // Its height may have come in meanwhile.
        if (this.isBehind(url)) continue;
        this.#adopt(url);
        return result;
      } catch (error) {
        if (error instanceof RpcError) {
          if (error.isRevert) throw error;
          refusal = error;
        }
        lastError = error as Error;
      }
    }
    if (refusal) throw refusal;
    throw offlineError(lastError);
  };

  /** Asks only this endpoint. An error marked `notSent` was thrown before the request itself went out. */
  async requestTo(
    url: string,
    method: string,
    params?: readonly unknown[],
    { timeoutMs = this.#timeoutMs }: { timeoutMs?: number } = {},
  ): Promise<unknown> {
    const deadline = performance.now() + timeoutMs;
    await this.#checkChain(url, timeoutMs);
    const leftMs = Math.max(1, Math.round(deadline - performance.now()));
    return this.#clientOf(url).request(method, params, { timeoutMs: leftMs });
  }

  /** An endpoint on another chain has other balances and nonces, and knows none of the wallet's payments. */
  async #checkChain(url: string, timeoutMs: number): Promise<void> {
    const { expectChainId, fetchImpl } = this.#options;
    if (expectChainId === undefined || this.#onChain.has(url)) return;
    try {
      await probeEndpoint(url, { expectChainId, timeoutMs, fetchImpl });
      this.#onChain.add(url);
    } catch (error) {
      throw Object.assign(error as Error, { notSent: true });
    }
  }

  #clientOf(url: string): RpcClient {
    let client = this.#clients.get(url);
    if (!client) {
      client = new RpcClient(url, { fetchImpl: this.#options.fetchImpl });
      this.#clients.set(url, client);
    }
    return client;
  }

  #adopt(url: string): void {
    if (url === this.#current || !this.#endpoints.includes(url)) return;
    this.#current = url;
    try {
      this.#options.onEndpointAdopted?.(url);
    } catch {
      // An error in the listener must not cost the caller the answer.
    }
  }
}
