import assert from "node:assert/strict";
import { test } from "node:test";
import { DEFAULTS } from "../../../app/main/config/defaults.js";
import * as constants from "../../../app/renderer/zano/constants.js";

test("the page's defaults match those of a new configuration", () => {
  const { daemonAddress, walletRpcBindIp, walletRpcBindPort } = DEFAULTS;
  assert.equal(constants.DEFAULT_DAEMON_ADDRESS, daemonAddress);
  assert.equal(constants.DEFAULT_RPC_BIND_IP, walletRpcBindIp);
  assert.equal(constants.DEFAULT_RPC_BIND_PORT, walletRpcBindPort);

  const addresses = constants.KNOWN_NODES.map(({ address }) => address);
  assert.equal(new Set(addresses).size, 6);
});
