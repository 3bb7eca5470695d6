import { createListeners } from "../listeners.js";

/** Told whenever a wallet session of the page begins or ends; each chain page keeps one list. */
export const createSessionListeners = () => createListeners<[]>("session");
