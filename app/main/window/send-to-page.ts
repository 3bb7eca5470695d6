import type { PushChannel, PushChannels } from "../../contract/channels.js";
import { pages } from "./pages.js";

/** For events that nothing may depend on: there may be no window, or a page that doesn't listen. Never throws. */
export function sendToPage<C extends PushChannel>(channel: C, payload: PushChannels[C]): void {
  try {
    pages.getWindow()?.send(channel, payload);
  } catch (error) {
    console.warn(`[window] send ${channel} failed:`, error);
  }
}
