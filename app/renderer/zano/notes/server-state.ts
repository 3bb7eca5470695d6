// The notes server's state, judging by the open wallet's last exchange.
import type { NotesFailure, NotesFailureCode } from "../../../contract/records/notes.js";
import { createListeners } from "../../lib/listeners.js";
import { onSessionChange } from "../state.js";

type ServerState = "well" | "silent" | "refusing" | "emptied";

const DESCRIPTIONS: Record<ServerState, string> = {
  well: "",
  silent: "The notes server can’t be reached right now. Changes wait until it answers.",
  refusing:
    "The notes server isn't accepting changes from this wallet right now. They stay on this computer.",
  emptied: "The notes server has lost data. Yours is being sent again.",
};

/** The other codes say nothing about the server. */
const STATES: Partial<Record<NotesFailureCode, ServerState>> = {
  network: "silent",
  rate_limited: "silent",
  server_error: "silent",
  backoff: "silent",
  unavailable: "refusing",
  bucket_full: "refusing",
  bad_token: "refusing",
  bad_request: "refusing",
  records_lost: "emptied",
};

let state: ServerState = "well";
const listeners = createListeners<[]>("notes-sync");

export const onServerStateChanged = listeners.add;

/** Returns "" if there is nothing that the user should know. */
export const describeServer = () => DESCRIPTIONS[state];

/** Called once, when the page starts. */
export const initServerState = () => onSessionChange(() => setState("well"));

/** Without a failure, the exchange went well. */
export function recordExchange(failure?: NotesFailure): void {
  if (!failure) return setState("well");
  setState((failure.code && STATES[failure.code]) ?? state);
}

function setState(next: ServerState): void {
  if (next === state) return;
  state = next;
  listeners.tell();
}
