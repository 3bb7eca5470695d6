import type { PushChannel, PushChannels } from "../../contract/channels.js";
import { pages } from "./pages.js";

/** For news that nothing may depend on: there may be no window, or a page that doesn't listen. Never fails. */
export function sendToPage<C extends PushChannel>(channel: C, payload: PushChannels[C]): void {
  try {
    pages.getWindow()?.send(channel, payload);
  } catch (error) {
    console.warn(`[window] send ${channel} failed:`, error);
  }
}
