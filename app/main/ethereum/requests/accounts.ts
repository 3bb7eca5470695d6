import { handle } from "../../handle.js";
import { recordKnownWalletAddress } from "../../wallets/known-wallets.js";
import {
  addAccount,
  getAccounts,
  getEthereumState,
  renameAccount,
  setActiveAccount,
} from "../engine/index.js";

handle("eth:accounts", () => ({ ok: true, ...getAccounts() }));

handle("eth:selectAccount", (request) => {
  const { address, index } = setActiveAccount(Number(request.index));
  // Names the open wallet's file, since the settings may already name another wallet as the last
  // one.
  const { walletFile } = getEthereumState();
  if (walletFile) recordKnownWalletAddress({ chain: "ethereum", walletFile, address });
  return { ok: true, address, index };
});

handle("eth:addAccount", (request) => ({ ok: true, account: addAccount(request?.label) }));

handle("eth:renameAccount", ({ index, label }) => ({
  ok: true,
  ...renameAccount(Number(index), label),
}));
