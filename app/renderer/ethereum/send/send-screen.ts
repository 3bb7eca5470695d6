// The Send view: what the form's controls do, and what the form comes to.
import { $ } from "../../lib/ui/dom.js";
import { switchView } from "../views.js";

export function initSend(): void {
  $("btnOpenSend").addEventListener("click", () => switchView("send"));
}
