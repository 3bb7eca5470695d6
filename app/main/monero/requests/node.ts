// The page's requests to Monero nodes, with or without an open wallet.
import type { JsonRpcReply } from "../../../contract/records/wallet-program.js";
import { getConfig } from "../../config/config.js";
import { handle } from "../../handle.js";
import { describeForPage } from "../../request-errors.js";
import { describeWrongDate } from "../../wrong-date.js";
import { isTimeout, jsonRpcCall } from "../rpc/calls.js";
import { daemonRpcUrl, leavesTlsOpen, noteTls } from "../rpc/daemon-url.js";
import { isNodeSyncing, type NodeChain } from "../sync/node-height.js";

const NODE_TIMEOUT_MS = 6_000;
const TEST_NETWORKS = ["testnet", "stagenet"];

interface NodeInfo extends NodeChain {
  status?: string;
  nettype?: string;
}

handle("monero:getinfo", async (request) => {
  const node = [request?.daemonAddress, getConfig().monero.daemonAddress]
    .map((address) => String(address ?? "").trim())
    .find(Boolean);
  if (!node) return { ok: false, error: "No Monero daemon address" };
  try {
    const { result } = await askForInfo(node);
    const info = (result ?? {}) as NodeInfo;
    const { height = 0, status = "OK", nettype } = info;
    // The wallet program would find no blocks there, and keep a balance that looks current.
    if (nettype && TEST_NETWORKS.includes(nettype)) {
      return { ok: false, height, status, ofTestNetwork: true };
    }
    return { ok: Boolean(height), height, status, ...(isNodeSyncing(info) && { isSyncing: true }) };
  } catch (error) {
    const wrongDate = describeWrongDate([error]);
    return { ok: false, error: describeForPage(error), ...(wrongDate && { wrongDate }) };
  }
});

/** Reaches every node that the wallet program can reach, which also tries TLS. */
async function askForInfo(node: string): Promise<JsonRpcReply> {
  const url = daemonRpcUrl(node);
  const takesAnyCertificate = leavesTlsOpen(node);
  const call = { method: "get_info", params: {}, timeoutMs: NODE_TIMEOUT_MS, takesAnyCertificate };
  try {
    return await jsonRpcCall({ ...call, url });
  } catch (error) {
    if (isTimeout(error) || !takesAnyCertificate) throw error;
    const reply = await jsonRpcCall({ ...call, url: url.replace("http:", "https:") }).catch(() => {
      throw error;
    });
    noteTls(node);
    return reply;
  }
}
