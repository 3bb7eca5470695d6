// Requests from pages for Zano's nodes, with or without an open wallet.
import type { NodeInfoAnswer } from "../../../contract/records/zano.js";
import { getConfig } from "../../config/config.js";
import { handle } from "../../handle.js";
import { getAliasesByAddress, getAliasReward, resolveAlias } from "../aliases.js";
import { probeZanoNode } from "../install/compatibility.js";

handle("daemon:getinfo", async (request) => {
  const node = String(request?.daemonAddress ?? getConfig().daemonAddress).trim();
  if (!node) return { ok: false, error: "No daemon address" };
  // Never a cached probe: the page measures the response time.
  const probe = (await probeZanoNode(node)) as NodeInfoAnswer;
  const { ok, isSyncing, outdated, height, status, version, error } = probe;
  // The page shows it, and a node could send any text instead.
  const shownHeight = typeof height === "number" ? height : undefined;
  return { ok, isSyncing, outdated, height: shownHeight, status, version, error };
});

handle("daemon:resolveAlias", resolveAlias);
handle("daemon:getAliasReward", getAliasReward);
handle("daemon:getAliasByAddress", getAliasesByAddress);
