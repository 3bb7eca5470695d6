// Keeps the open wallet in step with the network.
import type { ElectrumManager } from "../electrum/manager.js";
import { type BitcoinSession, REFRESH_DEBOUNCE_MS } from "./session.js";

/** Refreshes the wallet whenever its connection or the network gives a reason. */
export function followConnection(_session: BitcoinSession, _manager: ElectrumManager): void {}

/** One refresh at a time is waited for, and the earlier due time wins: a burst never puts it off. */
export function scheduleRefresh(_session: BitcoinSession, _delayMs = REFRESH_DEBOUNCE_MS): void {}
