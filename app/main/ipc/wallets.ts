import { handle } from "../handle.js";
import { createQrImage } from "../qr-image.js";
import { isWalletDeleted, isWalletMissing } from "../wallet-path.js";
import {
  findZanoWallet,
  isOwnAddress,
  listKnownWalletAddresses,
} from "../wallets/known-wallets.js";

handle("wallet:fileExists", (file) => typeof file === "string" && !isWalletMissing(file));

handle("wallet:qr", ({ text }) => {
  const content = String(text ?? "").trim();
  if (!content) return { ok: false, error: "Missing text" };
  try {
    return { ok: true, dataUrl: createQrImage(content) };
  } catch (error) {
    return { ok: false, error: (error as Error).message };
  }
});

// The user deletes wallets in their folder, and money sent to one of those would be lost.
handle("wallets:knownAddresses", () =>
  listKnownWalletAddresses().filter(({ walletFile }) => !isWalletDeleted(walletFile)),
);

handle("wallets:isOwnAddress", isOwnAddress);

handle("wallets:findZanoWallet", findZanoWallet);
