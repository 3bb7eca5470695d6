import { atomicToDisplayString } from "../amounts/currency.js";
import { makeRequest, type ParsedPaymentRequest } from "./record.js";
import { getValue, readQuery, splitAt, stripAuthority } from "./uri-text.js";

const ETH_DECIMALS = 18;
/** More than any amount needs, but small enough to compute. */
const MAX_EXPONENT = 59;
export const EVM_ADDRESS = /^0x[0-9a-f]{40}$/i;

/** Reads what follows `ethereum:` in an EIP-681 code. */
export function parseEthereumUri(rest: string): ParsedPaymentRequest {
  const coin = "ethereum";
  const [target, query] = splitAt(stripAuthority(rest), "?");
  const [payeeText, functionText] = splitAt(target, "/");
  const [payee, chainText] = splitAt(payeeText.trim().replace(/^pay-/, ""), "@");
  const address = payee.trim();
  const chainId = chainText ? Number(chainText) : null;
  if (Number.isNaN(chainId)) return makeRequest({ coin, problem: "malformed" });
  const parameters = readQuery(query);

  if (!target.includes("/")) {
    const value = readWeiValue(parameters, "value");
    const amount = value ? atomicToDisplayString(value, ETH_DECIMALS) : null;
    const otherAmount = getValue(parameters, "amount");
    if (value === undefined && !otherAmount) return makeRequest({ coin, problem: "invalidAmount" });
    return makeRequest({ coin, chainId, address, amount: amount ?? otherAmount });
  }

  const action = functionText.trim().toLowerCase() || "call";
  const recipient = getValue(parameters, "address");
  if (action !== "transfer" || !EVM_ADDRESS.test(address) || !recipient) {
    return makeRequest({ coin, action });
  }
  const value = readWeiValue(parameters, "uint256");
  if (value === undefined) return makeRequest({ coin, problem: "invalidAmount" });
  return makeRequest({
    coin,
    chainId,
    address: recipient,
    atomicAmount: value?.toString() ?? null,
    assetId: `ethereum:${address.toLowerCase()}`,
  });
}

/**
 * Reads an EIP-681 number: digits, or digits with an exponent that leaves no fraction. Returns null if the code
 * has no such number, and undefined if it can't be read: ignoring it would make the code ask for less than it
 * says.
 */
function readWeiValue(parameters: Map<string, string>, name: string): bigint | null | undefined {
  const text = getValue(parameters, name);
  if (text === null) return null;
  if (/^\d+$/.test(text)) return BigInt(text);
  const [, whole, fraction = "", exponentText] = /^(\d+)(?:\.(\d+))?e\+?(\d+)$/i.exec(text) ?? [];
  if (whole === undefined) return undefined;
  const exponent = Number(exponentText);
  if (exponent > MAX_EXPONENT || exponent < fraction.length) return undefined;
  return BigInt(whole + fraction) * 10n ** BigInt(exponent - fraction.length);
}
