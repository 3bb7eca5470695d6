// Looks up the address behind a name of the Ethereum Name Service.
import { ens_normalize } from "@adraffy/ens-normalize";
import { keccak_256 } from "@noble/hashes/sha3.js";
import { checksumAddress } from "../../contract/ethereum-address.js";
import type { EnsResolution } from "../../contract/records/ethereum.js";
import type { RpcRequest } from "../ethereum-rpc/client.js";
import { askHosts, type Endpoints, hasOneHost } from "../ethereum-rpc/quorum.js";

/** At the same address on every network. */
export const ENS_REGISTRY = "0x00000000000C2E074eC69A0dFb2997BA6C7d2e1e";
/** resolver(bytes32) of the registry */
export const ENS_SEL_RESOLVER = "0x0178b8bf";
/** addr(bytes32) of a resolver */
export const ENS_SEL_ADDR = "0x3b3b57de";

/** Throws if the endpoints lead to different addresses. */
export async function resolveEns(endpoints: Endpoints, typed: string): Promise<EnsResolution> {
  const name = typed.trim();
  const node = hashName(name);
  const { agreed, answers } = await askHosts(endpoints, (request) => lookUp(request, node));
  if (agreed === undefined && answers.length > 1) {
    throw new Error(
      `Ethereum endpoints disagree about which address "${name}" belongs to. Enter the address itself instead.`,
    );
  }
  const answer = agreed ?? answers[0]!;
  if (answer === "unregistered") throw new Error(`"${name}" is not registered`);
  if (answer === "no address") throw new Error(`"${name}" has no address record`);
  const isUnconfirmed = agreed === undefined && !hasOneHost(endpoints);
  return { name, address: checksumAddress(answer), ...(isUnconfirmed && { unconfirmed: true }) };
}

/** One endpoint's answer: an address, or why there is none. */
async function lookUp(request: RpcRequest, node: string): Promise<string> {
  const ask = async (to: string, selector: string) =>
    addressFromWord(await request("eth_call", [{ to, data: selector + node }, "latest"]));
  const resolver = await ask(ENS_REGISTRY, ENS_SEL_RESOLVER);
  if (!resolver) return "unregistered";
  return (await ask(resolver, ENS_SEL_ADDR)) ?? "no address";
}

/** The EIP-137 hash of the name in its ENSIP-15 form, which is the same for all spellings. */
function hashName(name: string): string {
  const labels = normalize(name).split(".").reverse();
  let node = new Uint8Array(32);
  for (const label of labels) {
    node = keccak_256(Buffer.concat([node, keccak_256(Buffer.from(label))]));
  }
  return Buffer.from(node).toString("hex");
}

function normalize(name: string): string {
  try {
    const normalized = ens_normalize(name);
    if (normalized) return normalized;
  } catch {
    // The library's reasons are written for people who register names.
  }
  throw new Error("Not a valid ENS name");
}

/** Null for the zero address and for a malformed answer. */
function addressFromWord(answer: unknown): string | null {
  const [, address] = /^0x[0-9a-fA-F]{24}([0-9a-fA-F]{40})$/.exec(String(answer)) ?? [];
  return address && Number(`0x${address}`) ? `0x${address.toLowerCase()}` : null;
}
