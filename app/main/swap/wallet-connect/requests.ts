// What the pages can ask about the Ethereum wallet outside the application.
import { handle } from "../../handle.js";
import { pages } from "../../window/pages.js";
import { answerOf } from "../failure.js";
import { outsideWallet } from "./session.js";

handle("wc:status", () => answerOf(async () => outsideWallet.getSession()));
handle("wc:connect", () => answerOf(outsideWallet.connect));
handle("wc:disconnect", () => answerOf(outsideWallet.disconnect));

outsideWallet.events.on("session", (session) => {
  try {
    pages.getWindow()?.send("wc:session", session);
  } catch (error) {
    console.warn("[wc] send wc:session failed:", (error as Error).message);
  }
});
