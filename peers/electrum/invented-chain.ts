import { type Chain, type KnownTransaction, nameOf } from "./chain.js";

/** The chain as a dishonest server shows it: with payments that were never made, and without what contradicts them. */
export function chainWith(chain: Chain, invented: readonly KnownTransaction[]): Chain {
  const find = (txid: string) =>
    invented.find((known) => known.txid === txid) ?? chain.transaction(txid);
  const isContradicted = ({ inputs }: KnownTransaction) => {
    const spent = new Set(invented.flatMap((known) => known.inputs.map(nameOf)));
    return inputs.some((input) => spent.has(nameOf(input)));
  };
  return {
    ...chain,
    transaction: find,
    history(scriptHash) {
      const concerns = ({ inputs, scriptHashes }: KnownTransaction) =>
        scriptHashes.includes(scriptHash) ||
        inputs.some(({ txid, vout }) => find(txid)?.scriptHashes[vout] === scriptHash);
      const real = chain.history(scriptHash).filter((known) => !isContradicted(known));
      return [...invented.filter(concerns), ...real];
    },
  };
}
