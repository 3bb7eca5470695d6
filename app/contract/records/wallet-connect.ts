/** What pages may know about the outside Ethereum wallet that is paired with the application. */
export interface WcSessionSummary {
  connected: boolean;
  /** An address in lower case or checksummed; "" without one. */
  account: string;
  chainId: 1;
  /** Whether the wallet accepts requests for transactions on Ethereum's main network. */
  onMainnet: boolean;
  /** Whether this build can pair a wallet at all. */
  configured: boolean;
  /** Why a pairing failed. */
  error?: string;
}

export interface WcPairing {
  /** To be scanned or pasted into the wallet; "" when one is connected already. */
  uri: string;
  alreadyConnected: boolean;
}
