/*
 * Compares quotes for contract calls with the base fee and normal tier that estimateFeeTiers
 * reports, then makes the endpoints report an extreme base fee.
 */
import { ethereum, openFunded } from "./support.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { estimateFeeTiers, quoteCallFees } from "../../../../app/main/ethereum/engine/index.js";

const GWEI = 10n ** 9n;

test("quotes calls at the price of the next block, and at the most that they can cost", async () => {
  await openFunded();
  const { baseFeeWei, normal, gasLimitEthTransfer } = await estimateFeeTiers();
  assert.deepEqual([baseFeeWei, gasLimitEthTransfer], [GWEI.toString(), "21000"]);
  const tip = BigInt(normal.maxPriorityFeePerGas);

  const quote = await quoteCallFees(["60000", 200_000n]);
  // The ceiling allows for twice the base fee plus the tip, so 60,000 gas costs at most 60,000 ×
  // (2 gwei + tip); the expected cost counts the base fee once.
  assert.deepEqual(quote, {
    ...normal,
    maxCostWei: [60_000n, 200_000n].map((gas) => String(gas * (2n * GWEI + tip))),
    expectedFeePerGas: String(GWEI + tip),
    expectedCostWei: [60_000n, 200_000n].map((gas) => String(gas * (GWEI + tip))),
  });

  // This base fee is 2,560 gwei, at which even a call of 1 gas is refused.
  const dear = { baseFeePerGas: ["0x2540be40000"], reward: [["0x1", "0x1", "0x1"]] };
  for (const { behaviour } of ethereum.endpoints) behaviour.lies = { eth_feeHistory: () => dear };
  await estimateFeeTiers();
  await assert.rejects(quoteCallFees([1n]), { code: "fee-refused" });
});
