import { handle } from "../../handle.js";
import { revealMoneroKeys, revealMoneroSeed } from "../wallets/secrets.js";

handle("monero:showSeed", async () => ({ ok: true, ...(await revealMoneroSeed()) }));
handle("monero:showKeys", async () => ({ ok: true, ...(await revealMoneroKeys()) }));
