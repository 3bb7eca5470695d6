/*
 * Leaves the welcome page on a click or on Enter pressed elsewhere. Both paths end in
 * showNetworkSelector, whose lock is the button's disabled state: it opens again only if leaving
 * didn't succeed.
 */
import { leaveStartPage } from "../lib/page/page-veil.js";

const button = document.getElementById("getStartedContinue") as HTMLButtonElement;

button.addEventListener("click", () => void showNetworkSelector());
document.addEventListener("keydown", (event) => {
  // On the button itself, Enter is already a click.
  if (event.key === "Enter" && document.activeElement !== button) void showNetworkSelector();
});

async function showNetworkSelector(): Promise<void> {
  if (button.disabled) return;
  button.disabled = true;
  if (await leaveStartPage("get-started", () => zano.showNetworkSelector())) return;
  button.disabled = false;
  button.focus();
}
