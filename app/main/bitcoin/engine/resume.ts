import { getSession } from "./session.js";

/** A sleep ends most connections silently, and the next regular ping may be a minute away. */
export function handleSystemResume(): void {
  const manager = getSession()?.manager;
  manager?.request("server.ping").catch(() => {
    if (manager.connected) manager.dropConnection(new Error("Resume check failed"));
  });
}
