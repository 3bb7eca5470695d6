// The seed and the keys of the open wallet. The wallet program gives them to any caller, so the password that
// was confirmed a moment ago is the only protection, whatever the settings say about payments.
import type { MoneroKeys } from "../../../contract/records/monero.js";
import type { JsonRpcReply } from "../../../contract/records/wallet-program.js";
import { type CnPublicKeys, decodeCnAddress } from "../../addresses/cn-address.js";
import { assertPasswordConfirmed } from "../../wallets/password-records.js";
import { readAttribute, writeAttribute } from "../payments/attributes.js";
import { walletRpcCall } from "../rpc/calls.js";
import { pauseScan } from "../turns.js";

type Secret = "mnemonic" | "view_key" | "spend_key";

const TIMEOUT_MS = 20_000;
/** The wallet program doesn't tell the block at which a wallet begins. */
const HEIGHT_ATTRIBUTE = "zuderud_eviduv_restore_height";

export function revealMoneroSeed() {
  return reveal(async () => {
    const data = await queryKey("mnemonic");
    return { seed: readKey(data), restoreHeight: await readRestoreHeight(), data };
  });
}

export function revealMoneroKeys(): Promise<MoneroKeys> {
  return reveal(async () => {
    const seed = await readSecret("mnemonic");
    const viewSecret = await readSecret("view_key");
    const spendSecret = await readSecret("spend_key");
    const restoreHeight = await readRestoreHeight();
    const params = { account_index: 0 };
    const call = { method: "get_address", params, timeoutMs: TIMEOUT_MS };
    const { address = "" } = (await walletRpcCall(call)).result as { address?: string };
    return { seed, restoreHeight, viewSecret, spendSecret, address, ...readPublicKeys(address) };
  });
}

/** Only for a wallet that was just created. It works without this record, so errors are only logged. */
export async function recordRestoreHeight(height: number): Promise<void> {
  await writeAttribute(HEIGHT_ATTRIBUTE, String(height)).catch((error: Error) => {
    console.warn("[monero] restore height not recorded:", error.message);
  });
}

const readRestoreHeight = () => readAttribute(HEIGHT_ATTRIBUTE, TIMEOUT_MS).catch(() => "");

/** Also works in the middle of a scan, when the program wouldn't answer otherwise. */
async function reveal<T>(read: () => Promise<T>): Promise<T> {
  assertPasswordConfirmed("monero");
  return pauseScan(async () => {
    // Another wallet may have been opened before its turn came.
    assertPasswordConfirmed("monero");
    return read();
  });
}

/** Throws if the wallet has no such secret. Never pass it to a page without a confirmed password. */
export async function readSecret(kind: Secret): Promise<string> {
  return readKey(await queryKey(kind));
}

function queryKey(kind: Secret): Promise<JsonRpcReply> {
  return walletRpcCall({ method: "query_key", params: { key_type: kind }, timeoutMs: TIMEOUT_MS });
}

function readKey({ result }: JsonRpcReply): string {
  return (result as { key?: string }).key ?? "";
}

/** If the address can't be read, the secrets are shown without these keys. */
function readPublicKeys(address: string): CnPublicKeys {
  try {
    return decodeCnAddress(address);
  } catch {
    return { publicViewKey: "", publicSpendKey: "" };
  }
}
