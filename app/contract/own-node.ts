export interface NodeSettings {
  daemonAddress: string;
  autoSelectNode: boolean;
}

/**
 * Whether the user has typed this node's address: it isn't one of the `listed` ones. Only the user replaces such a node,
 * because they may not want any other to see their payments.
 */
export function isOwnNode(
  listed: readonly string[],
  { daemonAddress, autoSelectNode }: NodeSettings,
): boolean {
  const address = daemonAddress.trim();
  return !autoSelectNode && address !== "" && !listed.includes(address);
}
