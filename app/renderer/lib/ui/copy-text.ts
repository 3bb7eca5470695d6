import { flashButtonText } from "./button-flash.js";

/** Copies text to the clipboard, and shows on the button whether that worked. */
export async function copyText(text: string, button: HTMLElement | null): Promise<void> {
  if (!text) return;
  try {
    await navigator.clipboard.writeText(text);
    flashButtonText(button, "Copied!", { variant: "success" });
  } catch {
    flashButtonText(button, "Failed");
  }
}
