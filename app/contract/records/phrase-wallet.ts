// What the networks have in common whose wallets are BIP39 phrases in files of the application's own.

/** A new wallet is named, or lies in a file of the user's choice. */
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
