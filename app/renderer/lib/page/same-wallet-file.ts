import { walletFileIdentity } from "../../../contract/wallet-file-identity.js";

export function isSameWalletFile(one: string, other: string): boolean {
  return walletFileIdentity(one) === walletFileIdentity(other);
}
