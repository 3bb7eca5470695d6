// An indexer's history of every address, read from the node's blocks, in the format of Etherscan's API.
import type { Rpc } from "./node.js";

export type HistoryRow = Record<string, string>;

interface Transaction {
  hash: string;
  from: string;
  to: string | null;
  value: string;
  nonce: string;
  gas: string;
  input: string;
}

interface Receipt {
  transactionHash: string;
  status: string;
  gasUsed: string;
  effectiveGasPrice: string;
  contractAddress: string | null;
  logs: { address: string; topics: string[]; data: string }[];
}

interface Block {
  hash: string;
  timestamp: string;
  transactions: Transaction[];
}

interface IndexedBlock {
  hash: string;
  payments: HistoryRow[];
  transfers: HistoryRow[];
}

export interface TokenInfo {
  address: string;
  symbol: string;
  name: string;
  decimals: number;
  /** An allowance must be set to zero before it can be set to another amount. */
  needsZeroReset?: boolean;
}

const TRANSFER_TOPIC = "0xddf252ad1be2c89b69c2b068fc378daa952ba7f163c4a11628f55a4df523b3ef";
const decimal = (hex: string) => BigInt(hex).toString();
const addressOf = (topic: string) => `0x${topic.slice(-40)}`;

export function createIndexer(rpc: Rpc, tokens: TokenInfo[]) {
  // A block's index is its height, from block 0 on; `catchUp` and the confirmations rely on this.
  const blocks: IndexedBlock[] = [];
  let reading = Promise.resolve();

  async function readBlock(height: number): Promise<IndexedBlock> {
    const number = `0x${height.toString(16)}`;
    const [block, receipts] = await Promise.all([
      rpc<Block>("eth_getBlockByNumber", number, true),
      rpc<Receipt[]>("eth_getBlockReceipts", number),
    ]);
    const rows = block.transactions.map((transaction, position) => {
      const receipt = receipts.find((other) => other.transactionHash === transaction.hash)!;
      const common = {
        blockNumber: String(height),
        blockHash: block.hash,
        timeStamp: decimal(block.timestamp),
        hash: transaction.hash,
        nonce: decimal(transaction.nonce),
        transactionIndex: String(position),
        gas: decimal(transaction.gas),
        gasPrice: decimal(receipt.effectiveGasPrice),
        gasUsed: decimal(receipt.gasUsed),
      };
      // `isError` is the reverse of the receipt's status: 0x1 gives "0" here, and "1" as
      // `txreceipt_status`.
      const payment: HistoryRow = {
        ...common,
        from: transaction.from,
        to: transaction.to ?? "",
        value: decimal(transaction.value),
        input: transaction.input,
        contractAddress: receipt.contractAddress ?? "",
        isError: receipt.status === "0x1" ? "0" : "1",
        txreceipt_status: decimal(receipt.status),
      };
      const transfers = receipt.logs.flatMap(({ address, topics, data }): HistoryRow[] => {
        const [topic, from = "", to = ""] = topics;
        // Looked up while the block is read: a token that joins the list later gets no rows from
        // blocks already stored.
        const token = tokens.find((other) => other.address.toLowerCase() === address.toLowerCase());
        if (topic !== TRANSFER_TOPIC || !token) return [];
        return [
          {
            ...common,
            from: addressOf(from),
            to: addressOf(to),
            value: decimal(data),
            contractAddress: address,
            tokenName: token.name,
            tokenSymbol: token.symbol,
            tokenDecimal: String(token.decimals),
          },
        ];
      });
      return { payment, transfers };
    });
    return {
      hash: block.hash,
      payments: rows.map(({ payment }) => payment),
      transfers: rows.flatMap(({ transfers }) => transfers),
    };
  }

  /** Reads new blocks, and rereads those that a reorganisation replaced. */
  async function catchUp(): Promise<void> {
    const tip = Number(await rpc("eth_blockNumber"));
    // After a reorganisation to a shorter chain, heights above the tip no longer exist, and asking
    // for one in the loop would yield null. With tip 5, indexes 0 to 5 stay.
    blocks.splice(tip + 1);
    // Goes back from the newest stored block to the first whose hash still matches. A block's hash
    // covers its parent's, so the blocks below match too. If 9 and 10 were replaced, both are
    // popped, 8 ends the loop, and reading resumes at 9.
    while (blocks.length > 0) {
      const number = `0x${(blocks.length - 1).toString(16)}`;
      const { hash } = await rpc<Block>("eth_getBlockByNumber", number, false);
      if (hash === blocks.at(-1)!.hash) break;
      blocks.pop();
    }
    // One at a time, so that the length remains the next height. If a read fails, the blocks
    // before it stay and the next call continues there.
    while (blocks.length <= tip) blocks.push(await readBlock(blocks.length));
  }

  /** Newest first. */
  return async (kind: "payments" | "transfers", address: string): Promise<HistoryRow[]> => {
    // Queues behind earlier calls, because two runs at once could push the same height twice. An
    // earlier failure is swallowed here, but this call's own still rejects at the `await`.
    reading = reading.catch(() => {}).then(catchUp);
    await reading;
    const own = address.toLowerCase();
    // Confirmations are counted per query, as they grow with the chain: with tip 10 the length is
    // 11, so a row from block 10 has 1 and one from block 8 has 3.
    return blocks
      .flatMap((block) => block[kind])
      .filter(({ from, to }) => from === own || to === own)
      .map((row) => ({ ...row, confirmations: String(blocks.length - Number(row.blockNumber)) }))
      .reverse();
  };
}
