import type { Engine } from "../../app/main/wallets/engines.js";

/** A network's engine with a wallet that is open for as long as `isOpen` says. */
export function fakeEngine(
  close: Engine["close"] = () => {},
  isOpen: Engine["isOpen"] = () => true,
): Engine {
  return {
    label: "fake",
    init() {},
    handleSystemResume() {},
    close,
    isOpen,
    checkPassword: async () => ({ status: "unverified" }),
  };
}
