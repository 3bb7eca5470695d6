// The pages' requests about payments of swap orders, answered by the application's real handlers.
import "../../app/main/swap/requests.js";
import { request } from "./request.js";

globalThis.zano ??= {} as typeof zano;
Object.assign(zano, {
  swapPayBegin: (order) => request("swap:payBegin", order),
  swapPayEnd: (end) => request("swap:payEnd", end),
  swapPayRecords: () => request("swap:payRecords"),
  swapPayFindDeposit: (run) => request("swap:payFindDeposit", run),
} satisfies Partial<typeof zano>);
