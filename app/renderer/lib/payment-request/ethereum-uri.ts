import { atomicToDisplayString } from "../amounts/currency.js";
import { makeRequest, type ParsedPaymentRequest } from "./record.js";
import { getValue, readQuery, splitAt, stripAuthority } from "./uri-text.js";

const ETH_DECIMALS = 18;
/** More than any amount needs, and little enough to be computed. */
const MAX_EXPONENT = 59;
export const EVM_ADDRESS = /^0x[0-9a-f]{40}$/i;

/** Reads what follows `ethereum:` in an EIP-681 code. */
export function parseEthereumUri(rest: string): ParsedPaymentRequest {
  const coin = "ethereum";
  const [target, query] = splitAt(stripAuthority(rest), "?");
  const parameters = readQuery(query);

  if (!target.includes("/")) {
    const value = parseWeiValue(getValue(parameters, "value"));
    const amount =
      value === null ? getValue(parameters, "amount") : atomicToDisplayString(value, ETH_DECIMALS);
    return makeRequest({ coin, address: cleanAddress(target), amount });
  }

  const [contractText, functionText] = splitAt(target, "/");
  const contract = cleanAddress(contractText);
  const action = functionText.trim().toLowerCase() || "call";
  const recipient = getValue(parameters, "address");
  if (action !== "transfer" || !EVM_ADDRESS.test(contract) || !recipient) {
    return makeRequest({ coin, action });
  }
  return makeRequest({
    coin,
    address: recipient,
    atomicAmount: parseWeiValue(getValue(parameters, "uint256"))?.toString() ?? null,
    assetId: `ethereum:${contract.toLowerCase()}`,
  });
}

/** An EIP-681 number: digits, or digits with an exponent that leaves no fraction. */
function parseWeiValue(text: string | null): bigint | null {
  if (text === null) return null;
  if (/^\d+$/.test(text)) return BigInt(text);
  const [, whole, fraction = "", exponentText] = /^(\d+)(?:\.(\d+))?e\+?(\d+)$/i.exec(text) ?? [];
  if (whole === undefined) return null;
  const exponent = Number(exponentText);
  if (exponent > MAX_EXPONENT || exponent < fraction.length) return null;
  return BigInt(whole + fraction) * 10n ** BigInt(exponent - fraction.length);
}

/** Leaves out the "pay-" before an address and the chain's id behind it. */
function cleanAddress(text: string): string {
  return splitAt(text.trim().replace(/^pay-/, ""), "@")[0].trim();
}
