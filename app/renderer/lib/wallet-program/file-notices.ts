import type { FileFault } from "../../../contract/records/wallet-program.js";

/** What the unlock prompt says about a wallet that has lost its file. */
export const FILE_NOTICES: Record<FileFault, string> = {
  replaced:
    "This wallet was closed because its file was replaced, for example by another computer that shares its folder. Unlock to open the file that is there now.",
  gone: "This wallet's file was moved or deleted while the wallet was open.",
};
