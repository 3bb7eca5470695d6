// `npm run sandbox`: starts the application on a fresh profile with funded wallets. It only uses stand-ins for
// the outside programs and services, and a private Monero network.
import { spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { setup } from "./setup.mjs";

/**
 * The notes print this beside the wallet files, so that the user can open them.
 */
const PASSWORD = "sandbox-1";
/**
 * All four networks get the same pace; the notes divide it by 1000 and show 10 s.
 */
const BLOCK_MS = 10_000;

/**
 * Each of these functions returns a stand-in's network, the settings and environment variables by which the
 * application finds it, notes for the user, and a function that stops it.
 * @param {{ walletsDir: string }} paths
 */
async function provideZano({ walletsDir }) {
  // Imported here and not at the top, because static imports load before register() below has run.
  const { startZanoNetwork } = await import("../peers/zano-network.ts");
  const { freePort } = await import("../test/support/free-port.ts");
  const network = await startZanoNetwork({ blockMs: BLOCK_MS });
  const wallets = ["alice", "bob"].map((name) =>
    network.createWallet(path.join(walletsDir, `${name}.zan`), PASSWORD),
  );
  for (const { address } of wallets) {
    // Several coins of each, because a payment and its fee lock the coins that they use.
    for (let coin = 0; coin < 4; coin++) {
      // Amounts are in the smallest unit: 25n * 10n ** 12n is 25 coins with 12 decimals, so four
      // rounds give each wallet 100.
      network.fund(address, 25n * 10n ** 12n);
      for (const { id, decimals } of network.assets) {
        // BigInt() is needed because a bigint can't be raised to a number. Four rounds make 400
        // whole units of each asset, whatever its decimals.
        network.fund(address, 100n * 10n ** BigInt(decimals), id);
      }
    }
  }
  // Comes after both wallets are funded, so that these blocks follow all of their coins. Waiting
  // for the timer instead would take 100 s.
  network.mine(10);
  return {
    network,
    settings: {
      selectedChain: "zano",
      _networkSelectionSeen: true,
      daemonAddress: network.nodeAddress,
      autoSelectNode: false,
      lastWalletPath: wallets[0]?.file,
      simplewalletExePath: network.program,
      // Another sandbox may be running its wallet program at the same time.
      walletRpcBindPort: await freePort(),
    },
    env: network.env,
    notes: [
      `Zano node ${network.nodeAddress}, a block every ${BLOCK_MS / 1000} s`,
      ...wallets.map(({ file, address }) => `${file}, password ${PASSWORD}\n  ${address}`),
    ],
    stop: network.stop,
  };
}

/** @param {{ bitcoinWalletsDir: string }} paths */
async function provideBitcoin({ bitcoinWalletsDir }) {
  const { startElectrum } = await import("../peers/electrum/index.ts");
  const electrum = await startElectrum({ network: "mainnet", blockMs: BLOCK_MS });
  // These wallets ask for their transactions on creation, so no funding step follows as it does
  // for Zano.
  const wallets = ["alice", "bob"].map((name) =>
    electrum.createWallet(path.join(bitcoinWalletsDir, `${name}.btcw`), PASSWORD, {
      transactions: 12,
    }),
  );
  const { host, port } = electrum.server;
  return {
    network: electrum,
    settings: {
      bitcoin: {
        network: "mainnet",
        electrumServers: [electrum.server],
        lastWalletPath: wallets[0]?.file,
      },
    },
    env: {},
    notes: [
      `Electrum server ${host}:${port}, a block every ${BLOCK_MS / 1000} s`,
      ...wallets.map(({ file, address }) => `${file}, password ${PASSWORD}\n  ${address}`),
    ],
    stop: electrum.stop,
  };
}

/** @param {{ ethereumWalletsDir: string }} paths */
async function provideEthereum({ ethereumWalletsDir }) {
  const { startEthereum } = await import("../peers/ethereum/index.ts");
  const { providePriceBrowser } = await import("../peers/ethereum/price-browser.ts");
  const ethereum = await startEthereum({ endpoints: 3, blockMs: BLOCK_MS });
  const { USDT, USDC, DAI } = ethereum.tokens;
  const ether = 10n ** 18n;
  const wallets = ["alice", "bob"].map((name) =>
    ethereum.createWallet(path.join(ethereumWalletsDir, `${name}.ethw`), PASSWORD, { accounts: 2 }),
  );
  for (const { addresses } of wallets) {
    for (const address of addresses) {
      // Ether and DAI are counted with 18 decimals, USDT and USDC with 6: 2_500n * 10n ** 6n is
      // 2,500 USDT, while the same factor for DAI would be a tiny fraction of one.
      await ethereum.fund(address, 3n * ether);
      await ethereum.fund(address, 2_500n * 10n ** 6n, USDT.address);
      await ethereum.fund(address, 1_500n * 10n ** 6n, USDC.address);
      await ethereum.fund(address, 200n * ether, DAI.address);
      await ethereum.mine();
    }
  }
  const [alice, bob] = wallets;
  // Both exist with the two names above; the condition rules out undefined for the type checker.
  if (alice && bob) {
    // Alice pays 0.25 ether and Bob returns 0.1, each in a block of its own, so both wallets show
    // a payment in either direction.
    await ethereum.send(alice.address, bob.address, ether / 4n);
    await ethereum.mine();
    await ethereum.send(bob.address, alice.address, ether / 10n);
    await ethereum.mine();
  }
  // The inner spread keeps the network's own Ethereum settings; a plain object with lastWalletPath
  // would replace them all.
  return {
    network: ethereum,
    settings: {
      ...ethereum.settings,
      ethereum: { ...ethereum.settings.ethereum, lastWalletPath: alice?.file },
    },
    env: providePriceBrowser(ethereum.services),
    notes: [
      `Operator's proxy ${ethereum.services.url}: start another copy with it as QW_PROXY_BASE to share notes`,
      `Ethereum endpoints ${ethereum.endpoints.map(({ url }) => url).join(" ")}, a block every ${BLOCK_MS / 1000} s`,
      ...wallets.map(({ file, address }) => `${file}, password ${PASSWORD}\n  ${address}`),
    ],
    stop: ethereum.stop,
  };
}

/** @param {{ moneroWalletsDir: string }} paths */
async function provideMonero({ moneroWalletsDir }) {
  const { moneroIsMissing, startMonero } = await import("../peers/monero/index.ts");
  // The reason itself becomes the note. The empty settings and the idle stop() let the merging and
  // the shutdown below treat Monero like the others.
  if (moneroIsMissing) return { settings: {}, env: {}, notes: [moneroIsMissing], stop() {} };
  const monero = await startMonero({ blockMs: BLOCK_MS });
  // The const assertion keeps the names as literal types instead of string.
  const wallets = /** @type {const} */ (["alice", "bob"]).map((name) =>
    monero.addWallet(name, path.join(moneroWalletsDir, name)),
  );
  return {
    settings: { monero: { ...monero.settings, lastWalletPath: wallets[0]?.file } },
    env: {},
    notes: [
      `Monero node ${monero.settings.daemonAddress}, a block every ${BLOCK_MS / 1000} s`,
      ...wallets.map(({ file, address }) => `${file}, password ${PASSWORD}\n  ${address}`),
    ],
    stop: monero.stop,
  };
}

/** @param {import("../peers/swap-services/index.ts").Networks} networks */
async function provideSwaps(networks) {
  const { startSwapServices } = await import("../peers/swap-services/index.ts");
  const { settings, env, url, stop } = await startSwapServices(networks);
  return {
    settings,
    env,
    notes: [
      "Swaps go on by themselves once a wallet here has paid. As if from elsewhere:",
      `  curl ${url} -d ORDER pays the deposit of the order with this id`,
      `  curl ${url} -d 'wc:…' pairs a phone, by the link that the application shows`,
    ],
    stop,
  };
}

await setup();
const profile = mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-sandbox-"));
// Has to be set before the application's modules are imported below. The spawned application
// inherits it through env, so both processes use the same profile.
process.env.ZUDERUD_EVIDUV_DATA = profile;
const { register } = await import("tsx/esm/api");
// From here on, imports of TypeScript files work, including those inside the provide functions.
register();
const { desktop } = await import("../app/shell/index.ts");
const { useDevelopmentProfile } = await import("../app/main/application/development-profile.ts");
const { setConfig } = await import("../app/main/config/config.ts");
const { getUserDataPaths } = await import("../app/main/config/folders.ts");
useDevelopmentProfile(desktop);

const paths = getUserDataPaths();
/**
 * The four don't depend on each other, so they start side by side. Results keep the order of the
 * calls, whichever is ready first.
 */
const [zano, bitcoin, ethereum, monero] = await Promise.all([
  provideZano(paths),
  provideBitcoin(paths),
  provideEthereum(paths),
  provideMonero(paths),
]);
/**
 * Needs the running networks, so it can't join the calls above. Monero isn't handed over.
 */
const swaps = await provideSwaps({
  zano: zano.network,
  bitcoin: bitcoin.network,
  ethereum: ethereum.network,
});
const standIns = [swaps, zano, bitcoin, ethereum, monero];
const settings = { whatsNewSeenVersion: desktop.appVersion };
setConfig(Object.assign(settings, ...standIns.map((standIn) => standIn.settings)));
console.log(standIns.flatMap((standIn) => standIn.notes).join("\n"));

const env = Object.assign({}, process.env, ...standIns.map((standIn) => standIn.env));
const start = path.join(import.meta.dirname, "start.mjs");
/**
 * A URL, because --import would take the drive letter of an absolute Windows path for a scheme.
 * Node.js loads this module before start.mjs.
 */
const reachStandIns = new URL("../peers/reach-stand-ins.mjs", import.meta.url).href;
const args = ["--import", reachStandIns, start];
const application = spawn(process.execPath, args, { env, stdio: "inherit" });
// These signals end the application too, and then everything else.
for (const signal of /** @type {const} */ (["SIGINT", "SIGTERM"]))
  process.on(signal, () => application.kill(signal));
application.on("exit", async (code) => {
  await Promise.all(standIns.map((standIn) => standIn.stop()));
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  process.exit(code ?? 1);
});
