// Runs in the head of every page of the main window: a page that was reached through the veil starts
// covered, and is uncovered once it has something to show.
import { afterPaint } from "../ui/after-paint.js";
import { takeTransition } from "./page-veil.js";

const root = document.documentElement;

if (takeTransition()) {
  root.dataset.pageVeil = "1";
  root.classList.add("viaTransition");
  if (document.readyState === "loading") document.addEventListener("DOMContentLoaded", uncover);
  else uncover();
}

function uncover(): void {
  afterPaint(() => root.removeAttribute("data-page-veil"));
}
