// Shared by the networks whose wallets are BIP39 phrases in files that the application writes itself.

/** A new wallet gets either a name or a file of the user's choice. */
type NewWallet = { password: string; passphrase?: string } & (
  { name: string; walletFile?: undefined } | { name?: undefined; walletFile: string }
);
export type GenerateWallet = NewWallet & { words?: number };
export type RestoreWallet = NewWallet & { mnemonic: string };

export interface SeedForDisplay {
  mnemonic: string;
  wordCount: number;
  passphraseProtected: boolean;
}
