import type { Protocol } from "devtools-protocol";
import type { PageError } from "./desktop.js";

/**
 * Reads an exception as the browser's inspector reports it. The page's own listeners are no use: scripts from
 * `file:` URLs count as cross-origin, so listeners only get "Script error." and no rejections at all.
 */
export function readPageError(
  details: Protocol.Runtime.ExceptionDetails,
): Omit<PageError, "frameUrl"> {
  const { text, exception, url, lineNumber, columnNumber, stackTrace } = details;
  // For a script from a file, `text` is the whole message. Otherwise it ends before the exception, whose
  // description is the message followed by the stack.
  const [thrown] = (exception?.description ?? String(exception?.value)).split(/\n\s+at /);
  const message = exception ? `${text} ${thrown}` : text;
  const frames = stackTrace?.callFrames.map(
    (frame) =>
      `    at ${frame.functionName || "<anonymous>"} (${frame.url}:${frame.lineNumber + 1}:${frame.columnNumber + 1})`,
  );
  return {
    kind: text.startsWith("Uncaught (in promise)") ? "unhandledrejection" : "window.error",
    message,
    stack: frames ? [message, ...frames].join("\n") : null,
    filename: url ?? "",
    lineno: lineNumber + 1,
    colno: columnNumber + 1,
  };
}
