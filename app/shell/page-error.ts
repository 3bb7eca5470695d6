import type { Protocol } from "devtools-protocol";
import type { PageError } from "./desktop.js";

/**
 * Reads an exception as the browser's inspector tells it. The page's own listeners are no use: scripts from
 * `file:` addresses count as foreign, so they hear "Script error." and of rejections nothing.
 */
export function readPageError(
  details: Protocol.Runtime.ExceptionDetails,
): Omit<PageError, "frameUrl"> {
  const { text, exception, url, lineNumber, columnNumber, stackTrace } = details;
  // The text says all of what a script from a file threw. Otherwise it ends before the exception, whose
  // description has the stack behind the message.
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
