// Asks before a wallet is opened on a node that lacks much of what the wallet has read.
import { askYesOrNo } from "../ui/question.js";

interface ShortChain {
  /** The node's name as the user knows it. */
  node: string;
  nodeHeight: number;
  readHeight: number;
}

/** Returns whether the user wants the node anyway. */
export async function confirmShortChain(chain: ShortChain): Promise<boolean> {
  const [nodeHeight, readHeight] = [chain.nodeHeight, chain.readHeight].map((height) =>
    height.toLocaleString("en-US"),
  );
  return askYesOrNo({
    id: "shortChainDialog",
    title: "This node is far behind",
    text: `${chain.node} is at block ${nodeHeight}, but your wallet has read the chain up to block ${readHeight}. The node is on a different chain, or hasn't caught up.`,
    consequence: "On this node, your wallet would show no new payments.",
    yes: "Use it anyway",
    // The Enter key that has sent the password must not answer.
    isDangerous: true,
  });
}
