// What pages can request about the Ethereum wallet outside the application.
import { handle } from "../../handle.js";
import { pages } from "../../window/pages.js";
import { sendToPage } from "../../window/send-to-page.js";
import { answerOf } from "../failure.js";
import { outsideWallet } from "./session.js";

handle("wc:status", () => answerOf(async () => outsideWallet.getSession()));
handle("wc:connect", () => answerOf(outsideWallet.connect));
handle("wc:disconnect", () => answerOf(outsideWallet.disconnect));
handle("wc:endPairing", () => answerOf(outsideWallet.endPairing));

pages.events.on("leave", () => void answerOf(outsideWallet.endPairing));
outsideWallet.events.on("session", (session) => sendToPage("wc:session", session));
