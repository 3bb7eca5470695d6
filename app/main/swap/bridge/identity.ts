/** In quote rows, orders, provider lists and records of payments, so it never changes. */
export const BRIDGE_ID = "dazodadorozur";
export const BRIDGE_NAME = "DazodadOrozur";
