import { getSession } from "./session.js";

export function handleSystemResume(): void {
  void getSession()?.manager.wake();
}
