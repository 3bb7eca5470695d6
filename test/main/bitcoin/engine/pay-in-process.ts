// Pays from a wallet in a process of its own, which a test ends before the payment is answered.
import { getBitcoinState, open } from "../../../../app/main/bitcoin/engine/index.js";
import { pay, PASSWORD, PAYEE, until } from "./support.js";

const [walletFile = "", port] = process.argv.slice(2);
open({
  walletFile,
  password: PASSWORD,
  serversFor: () => [{ host: "127.0.0.1", port: Number(port) }],
});
await until(() => getBitcoinState().balance);
await pay(PAYEE, 20_000);
