// What the program prints, word for word. The application reads some of it.
import type { Node } from "./node.js";
import { build } from "./settings.js";
import type { WalletState } from "./wallet-file.js";

const RULE = `${"*".repeat(70)}\n`;

export const BANNER =
  build < 600
    ? `Zano_testnet simplewallet v2.2.1.${build}[testnet-dca271f]\n`
    : `Zano simplewallet v2.2.3.${build}[98bbd72]\n`;

export const INTERRUPTED = "\nWallet initialization interrupted, exiting...\n";
export const OFFLINE = "WARNING: the wallet is running in OFFLINE MODE!\n";
export const CLEAR_LINE = `\r${" ".repeat(64)}\r`;
export const RESYNC_STARTS = "NOTE: resync and exit requested; proceeding...\n";
export const RESYNCED = "resync completed, terminating as requested...\n";
export const RESYNC_FAILED = "Error: resync wasn't successfull, try again\n";
export const SEED_PROTECTION =
  "Please enter a password to secure this seed. Securing your seed is HIGHLY recommended. Leave password blank to stay unsecured.\n" +
  "Remember, restoring a wallet from Secured Seed can only be done if you know its password.\n";

export const created = (address: string, viewKey: string) =>
  `Generated new  wallet: ${address}\nview key: ${viewKey}\n${RULE}Your wallet has been generated.\n${RULE}`;

export const restored = (address: string, viewKey: string) =>
  `Wallet restored: ${address}\nview key: ${viewKey}\n${RULE}Your wallet has been restored.\n` +
  'To start synchronizing with the daemon use "refresh" command.\n' +
  'Use "help" command to see the list of available commands.\n' +
  'Always use "exit" command when closing simplewallet to save\n' +
  "current session's state. Otherwise, you will possibly need to synchronize \n" +
  `your wallet again. Your wallet keys is NOT under risk anyway.\n${RULE}`;

export const opened = (address: string) =>
  `Opened wallet: ${address}\n${RULE}Use "help" command to see the list of available commands.\n${RULE}`;

export const NO_SEED =
  "Error: watch-only wallet doesn't have the full set of keys, hence no seed phrase can be generated\n";

export const secretKey = (power: string, secret: string, publicKey: string) =>
  `WARNING! Anyone who knows the following secret key can ${power}.\nsecret: ${secret}\npublic: ${publicKey}\n`;

const thrown = (type: string, place: string, details: string, folder = "src") =>
  `[N5tools5error${type.length}${type}E] ${folder}/wallet/wallet2.cpp:${place}\n  ${details}`;

export const failures = {
  badCharacters:
    "Provided password contains invalid characters. Only letters, numbers and ~!?@#$%^&*_+|{}[]()<>:;\"'-=/., symbols are allowed.\n",
  weakPassword: (option: string) => `Provided password is too weak. Use --${option} to allow it.\n`,
  badPhrase: "failed to parse seed phrase",
  wrongPassword: thrown("invalid_password", "3256", "invalid password"),
  wrongSeed: (file: string) =>
    `failed to restore wallet, check your seed phrase!\n${thrown("wallet_wrong_seed_error", "3309", file)}`,
  restoreOverFile: (file: string) => `file ${file} already exists`,
  createOverFile: (file: string) =>
    `[N5tools5error15file_error_baseILi0EEE] src/wallet/wallet2.cpp:3282\n  file already exists "${file}"`,
  noFile: (file: string) =>
    `[N5tools5error15file_error_baseILi1EEE] src/wallet/wallet2.cpp:3364\n  file not found "${file}"`,
  damagedFile: (file: string) =>
    `[N5tools5error15file_error_baseILi2EEE] src/wallet/wallet2.cpp:3372\n  failed to read file "${file}"`,
  noLocale: "boost::filesystem::path codecvt to string: error [codecvt:2]",
  noFolder: (folder: string) =>
    `boost::filesystem::create_directories: File exists [system:17]: "${folder}", "${folder}"`,
  cannotSave: (file: string, name: string) =>
    thrown(
      "wallet_common_error",
      "3501",
      `[W:${name}] failed to open binary wallet file for saving: ${file}`,
    ),
  noKeyImages: (name: string, file: string) =>
    thrown(
      "wallet_internal_error",
      "3186",
      `[W:${name}] UNRECOVERABLE ERROR, wallet stops: m_pending_key_images > m_pending_key_images_file_container\nMissing/wrong ${file} file?`,
    ),
  noNode: (node: string) =>
    `wallet failed to connect to daemon (${node}). Daemon either is not started or passed wrong port. Please, make sure that daemon is running or restart the wallet with correct daemon address.`,
  noSecret:
    "Running wallet RPC server without --jwt-secret is INSECURE: every endpoint would be reachable without authentication.\n" +
    "Use --jwt-secret <secret> to enable JWT auth, --deaf to disable all handlers, or --unsecure-no-auth to acknowledge the risk.",
};

const TRANSFER_ERROR = "WALLET_RPC_ERROR_CODE_GENERIC_TRANSFER_ERROR: ";

/** The messages of refused calls. */
export const refusals = {
  notEnoughMoney: `WALLET_RPC_ERROR_CODE_NOT_ENOUGH_MONEY: ${thrown("not_enough_money", "7857", "", "src/src")}`,
  transfer: (type: string, place: string, details: string) =>
    `${TRANSFER_ERROR}${thrown(type, place, details, "src/src")}`,
  /** The same message, except for `place`, whether the node took the payment or not. */
  noNode: (place: string) =>
    `${TRANSFER_ERROR}${thrown("no_connection_to_daemon", place, "no connection to daemon")}`,
  freeze: `WALLET_RPC_ERROR_CODE_TX_FREEZE_PERIOD: ${thrown("tx_freeze_period", "7573", "sending transactions is temporarily not allowed because a hardfork activation is coming")}`,
  tooBig: `${TRANSFER_ERROR}TX_IS_TOO_BIG`,
  shortAlias:
    "WALLET_RPC_ERROR_CODE_GENERIC_ERROR: Short aliases is not allowed without authority key: 37947f7b6a5268c5d0a48bde73d7a426f0b5f24648f74024279540207dc70031",
};

const PLACES = {
  main: "src/simplewallet/simplewallet.cpp:3977",
  init: "contrib/epee/include/net/http_server_impl_base.h:68",
  auth_http_request: "src/wallet/wallet_rpc_server.cpp:307",
};

/** How the program logs an unexpected error. */
export const errorReport = (place: keyof typeof PLACES, message: string) =>
  `[ERROR] Location: \n[${place}] @ ${PLACES[place]}\nSTACK\n 0# epee::misc_utils::print_trace_default[abi:cxx11]() in simplewallet\n` +
  ` 1# main in simplewallet\n 2# _start in simplewallet\n\n Message:\n${message}`;

/** The program keeps only the last byte of each letter's code. */
const narrow = (file: string) =>
  Buffer.from(Array.from(file, (letter) => letter.codePointAt(0)!)).toString();

export const loaded = (name: string, file: string, size: number, wallet: WalletState) => [
  `[W:${name}] Detected format: WALLET_FILE_BINARY_HEADER_VERSION_5 (need_to_resync=0)`,
  `[W:${name}] Loaded wallet file ${narrow(file)} with public address ${wallet.address}, file_size: ${size}, blockchain_size: ${wallet.height}`,
  `[W:${name}] [LOADING]Blockchain shortener state: \nm_local_bc_size = ${wallet.height}\n`,
  `[W:${name}] (after loading: pending_key_images: 0, pki file elements: 0, tx_keys: ${Object.keys(wallet.recipients).length})`,
  "concise mode: on",
  "Initializing wallet...",
  `[ASSET_WHITELISTING_MODE]: ${Number(wallet.usesFetchedList)}`,
  `[W:${name}] SOCKS5 tx relay disabled`,
  `[W:${name}] SOCKS5 block submit disabled`,
];

export const connected = (name: string, { address, timeout, isThere }: Node) => [
  `Connecting to ${address}, cn_timeout: ${timeout}, rv_timeout: ${timeout}`,
  ...(isThere ? [`Connected OK: ${address}`] : []),
  `[W:${name}] daemon address: ${address}`,
  `[W:${name}] ${isThere ? "connected" : "not connected"} to daemon`,
  "Loaded ok",
];

export const stored = (name: string, file: string, size: number, height: number) => [
  `[W:${name}] Stored successfully to temporary file ${file}.newtmp, file size=${size}`,
  `[W:${name}] Renamed: ${file} -> ${file}.oldtmp`,
  `[W:${name}] Renamed: ${file}.newtmp -> ${file}`,
  `[W:${name}] Removed temporary file: ${file}.oldtmp`,
  `[W:${name}] Wallet was successfully stored to ${file}, file size=${size} blockchain_size: ${height}`,
];
