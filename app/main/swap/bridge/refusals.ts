import { ProviderError } from "../provider.js";
import { BRIDGE_NAME } from "./identity.js";

/** Pages hide a row whose error says "not supported": another provider may carry the pair. */
export function notSupported(detail: string): ProviderError {
  return new ProviderError(`${BRIDGE_NAME}: ${detail} is not supported`, 400);
}

/** 0 for a failure that isn't the bridge's answer. */
export function statusOf(error: unknown): number {
  return error instanceof ProviderError ? error.status : 0;
}
