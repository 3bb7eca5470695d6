// What the page asks of Monero's nodes, with or without an open wallet.
import { getConfig } from "../../config/config.js";
import { handle } from "../../handle.js";
import { jsonRpcCall } from "../rpc/calls.js";
import { daemonRpcUrl } from "../rpc/daemon-url.js";

const NODE_TIMEOUT_MS = 6_000;

handle("monero:getinfo", async (request) => {
  const node = [request?.daemonAddress, getConfig().monero.daemonAddress]
    .map((address) => String(address ?? "").trim())
    .find(Boolean);
  if (!node) return { ok: false, error: "No Monero daemon address" };
  try {
    const call = { method: "get_info", params: {}, timeoutMs: NODE_TIMEOUT_MS };
    const { result } = await jsonRpcCall({ ...call, url: daemonRpcUrl(node) });
    const { height = 0, status = "OK" } = (result ?? {}) as { height?: number; status?: string };
    return { ok: Boolean(height), height, status };
  } catch (error) {
    return { ok: false, error: (error as Error).message };
  }
});
