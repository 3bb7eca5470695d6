/*
 * Tests which Electrum servers a wallet is offered, which one is remembered for it, and which
 * endpoints count as reachable. The first two depend on the shared config, where servers set by
 * the user replace the built-in ones of mainnet but not those of signet or testnet4, so each test
 * starts from the default bitcoin settings. Probes run against local servers through an injected
 * createConnection.
 */
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { BITCOIN_SERVERS } from "../../../../app/contract/build-settings.js";
import {
  bitcoinElectrumServersFor,
  bitcoinLastServerFor,
  probeEndpoints,
  rememberBitcoinServer,
} from "../../../../app/main/bitcoin/electrum/servers.js";
import { DEFAULTS } from "../../../../app/main/config/defaults.js";
import { getConfig, setConfig } from "../../../../app/main/config/config.js";
import { localServers } from "../../../support/electrum-connection.js";

const OWN = { host: "own", port: 50002 };
// The build settings may leave out the servers of test networks.
Object.assign(BITCOIN_SERVERS, { signet: [{ host: "signet", port: 60602 }] });

beforeEach(() => void setConfig({ bitcoin: DEFAULTS.bitcoin }));

test("a wallet only gets servers of its own network", () => {
  const builtIn = bitcoinElectrumServersFor("mainnet");
  assert.deepEqual(
    builtIn,
    BITCOIN_SERVERS.mainnet.map(({ host, port }) => ({ host, port })),
  );
  const signet = bitcoinElectrumServersFor("signet");

  // Only the second entry survives: a slash isn't allowed in a host, and the spaces around " own "
  // are trimmed, which leaves exactly OWN.
  setConfig({
    bitcoin: {
      electrumServers: [
        { host: "a/b", port: 1 },
        { ...OWN, host: " own " },
      ],
    },
  });
  assert.deepEqual(bitcoinElectrumServersFor("mainnet"), [OWN]);
  assert.deepEqual(bitcoinElectrumServersFor("signet"), signet);
  assert.deepEqual(bitcoinElectrumServersFor("testnet4"), BITCOIN_SERVERS.testnet4);

  // A space inside the host and port 0 both disqualify an entry, and a list without a usable entry
  // counts as no list, so the built-in servers are back.
  setConfig({
    bitcoin: {
      electrumServers: [
        { host: "a b", port: 1 },
        { host: "own", port: 0 },
      ],
    },
  });
  assert.deepEqual(bitcoinElectrumServersFor("mainnet"), builtIn);
});

test("remembers the last server of each network, as long as it's on the list", () => {
  const [mainnet, signet] = (["mainnet", "signet"] as const).map((network) =>
    bitcoinElectrumServersFor(network).at(-1)!,
  );
  rememberBitcoinServer(mainnet!, "mainnet");
  rememberBitcoinServer(signet!, "signet");
  assert.deepEqual(getConfig().bitcoin.lastServers, { mainnet, signet });
  assert.deepEqual(bitcoinLastServerFor("mainnet"), mainnet);
  assert.equal(bitcoinLastServerFor("testnet"), null);

  // The remembered mainnet server is no longer returned once the list lacks it. The signet one
  // still is, as its own list hasn't changed.
  setConfig({ bitcoin: { electrumServers: [OWN] } });
  assert.equal(bitcoinLastServerFor("mainnet"), null);
  assert.deepEqual(bitcoinLastServerFor("signet"), signet);
});

test("returns the servers that answer a probe", async () => {
  setConfig({ bitcoin: { electrumServers: [OWN] } });
  const { createConnection } = localServers(undefined, {
    isUp: (host) => host !== "dead",
    networks: { strange: "signet" },
  });
  const probe = async (hosts: string[]) => {
    const servers = hosts.map((host) => ({ host, port: 1 }));
    const { servers: reached, ofOtherNetworks } = await probeEndpoints(servers, {
      createConnection,
    });
    // Sorting keeps the result independent of which server answers first.
    return [
      ...reached.map(({ host, version }) => `${host} ${version.join(" ")}`).sort(),
      ...ofOtherNetworks.map(({ host }) => `not ${host}`),
    ];
  };
  assert.deepEqual(await probe(["dead", "one", "strange", "two"]), [
    "one Local 1.0 1.4",
    "two Local 1.0 1.4",
    "not strange",
  ]);
  // No usable endpoint is given, so the configured OWN is probed instead.
  assert.deepEqual(await probe(["a/b"]), ["own Local 1.0 1.4"]);
});
