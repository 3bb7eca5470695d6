export function simplewalletBinaryName(): string {
  return process.platform === "win32" ? "simplewallet.exe" : "simplewallet";
}

export function moneroWalletRpcBinaryName(): string {
  return process.platform === "win32" ? "monero-wallet-rpc.exe" : "monero-wallet-rpc";
}
