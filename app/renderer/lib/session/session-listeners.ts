import { createListeners } from "../listeners.js";

/** Called whenever one of the page's wallet sessions begins or ends; each network's page has one list. */
export const createSessionListeners = () => createListeners<[]>("session");
