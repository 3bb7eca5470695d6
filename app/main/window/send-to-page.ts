import type { PushChannel, PushChannels } from "../../contract/channels.js";
import { pages } from "./pages.js";

/** Nothing may depend on these events: there may be no window, or a page that doesn't listen. Never throws. */
export function sendToPage<C extends PushChannel>(channel: C, payload: PushChannels[C]): void {
  try {
    pages.getWindow()?.send(channel, payload);
  } catch (error) {
    console.warn(`[window] send ${channel} failed:`, error);
  }
}
