// Chooses the endpoint that the open wallet asks first.
import { redactEndpoint } from "../../redact-endpoint.js";
import { type EthereumSession, getSession, isOpen, updateState } from "../session.js";
import { scheduleRefresh } from "./refresh.js";

/** Never throws. If no endpoint answers, every refresh tries them all again. */
export async function findEndpoint(session: EthereumSession): Promise<void> {
  // The balance needn't wait for the slower endpoints.
  const onFirstAnswer = () => scheduleRefresh(session, 0);
  const answered = await session.manager.probe({ onFirstAnswer });
  if (!isOpen(session)) return;
  updateState({ endpoint: redactEndpoint(session.manager.currentEndpoint) });
  if (answered.length === 0) scheduleRefresh(session, 0);
}

/** The endpoint that was fastest before a long sleep may be gone after it. */
export function handleSystemResume(): void {
  const session = getSession();
  if (session) void findEndpoint(session);
}
