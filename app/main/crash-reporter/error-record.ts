/*
 * Turns any reported value into a record of bounded text for the log, without ever throwing. The
 * kind of value decides which function reads it, and message, stack and code then pass through
 * `clip`, which scrubs and shortens them.
 */
import { scrubText, toScrubbedJson } from "./scrub.js";

const MAX_MESSAGE_CHARS = 4000;
const MAX_STACK_CHARS = 16000;

/** What the log keeps of a failure; the fields depend on what was reported. */
export interface ErrorRecord {
  message: string;
  stack: string | null;
  [field: string]: unknown;
}

export function describeError(error: unknown): ErrorRecord {
  try {
    // Must come before the object test, which an Error passes too.
    if (error instanceof Error) return describeException(error);
    if (typeof error === "object" && error) return describeRecord(error as Record<string, unknown>);
    return { message: toText(error) ?? "(null)", stack: null };
  } catch {
    // Reached when JSON.stringify throws or yields no text, as for a BigInt, a symbol or a
    // circular object without a message.
    return { message: "(unserializable)", stack: null };
  }
}

function describeException(error: Error & { code?: unknown }): ErrorRecord {
  return {
    name: error.name || "Error",
    message: clip(error.message || error.name || "Error", MAX_MESSAGE_CHARS),
    stack: toText(error.stack, MAX_STACK_CHARS),
    code: toText(error.code),
  };
}

// Scrubbed before it is cut: half a key would no longer be recognised.
function clip(text: string, maxChars: number): string {
  const scrubbed = scrubText(text);
  // The ellipsis comes on top of the limit: 5000 characters become 4001.
  return scrubbed.length > maxChars ? `${scrubbed.slice(0, maxChars)}…` : scrubbed;
}

function toText(value: unknown, maxChars = MAX_MESSAGE_CHARS): string | null {
  if (value === undefined || value === null) return null;
  return clip(typeof value === "string" ? value : toScrubbedJson(value), maxChars);
}

/**
 * An empty or absent message falls back to the whole object, so `{ reason: "x" }` gives
 * `{"reason":"x"}`. A line or column of 0 becomes null.
 */
function describeRecord(record: Record<string, unknown>): ErrorRecord {
  return {
    name: toText(record.name),
    message: toText(record.message) || clip(toScrubbedJson(record), MAX_MESSAGE_CHARS),
    stack: toText(record.stack, MAX_STACK_CHARS),
    code: toText(record.code),
    kind: toText(record.kind),
    filename: toText(record.filename),
    lineno: record.lineno || null,
    colno: record.colno || null,
  };
}
