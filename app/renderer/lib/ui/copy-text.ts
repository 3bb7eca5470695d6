import { flashButtonText } from "./button-flash.js";

/** Copies for the user, and shows on the button what became of it. */
export async function copyText(text: string, button: HTMLElement | null): Promise<void> {
  if (!text) return;
  try {
    await navigator.clipboard.writeText(text);
    flashButtonText(button, "Copied!", { variant: "success" });
  } catch {
    flashButtonText(button, "Failed");
  }
}
